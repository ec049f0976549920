-- The library: documents, their files, earlier versions and passages.

create table documents_lots (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  ouvert_le timestamptz not null,
  ouvert_par uuid,
  canal text not null check (canal in ('app', 'mcp')),
  libelle text,
  taille_annoncee integer,
  annule_le timestamptz,
  annule_par uuid,
  created_at timestamptz not null default now(),
  unique (company_id, id)
);
create index on documents_lots (company_id, ouvert_le desc);

-- `content_raw` is null for a document made from text: that alone makes it editable. `content_hash` is the
-- fingerprint of the bytes received, `text_hash` that of the text. `date_source` "llm" means detected, whatever by.
create table documents (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  title text not null,
  termes_du_titre tsvector generated always as (termes(title)) stored,
  status text not null default 'pending' check (status in ('pending', 'processing', 'processed', 'degraded', 'failed')),
  content_markdown text,
  content_raw text,
  content_hash text,
  text_hash text,
  characters integer not null default 0,
  -- For a PDF, the offset in `content_markdown` at which each page begins.
  page_starts integer[] not null default '{}',
  -- The pages of a PDF whose text is missing, because they are scanned or damaged.
  unread_pages integer[] not null default '{}',
  structure_hn jsonb not null default '[]',
  description text,
  themes text[] not null default '{}',
  document_date date,
  document_date_precision text check (document_date_precision in ('jour', 'mois', 'annee')),
  date_source text check (date_source in ('user', 'llm')),
  metadata jsonb not null default '{}',
  semantic_extract jsonb not null default '{}',
  ingestion_origin text not null default 'app' check (ingestion_origin in ('app', 'mcp', 'site')),
  ingestion_actor text,
  lot_id uuid,
  modules text[] not null default '{documentation}',
  locator text,
  plan_confidence numeric,
  last_run_id uuid,
  processed_at timestamptz,
  deleted_at timestamptz,
  deleted_by uuid,
  annulation_lot boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id),
  foreign key (company_id, lot_id) references documents_lots (company_id, id) on delete set null (lot_id)
);
create unique index on documents (company_id, content_hash) where deleted_at is null;
create index on documents (company_id, text_hash);
create index on documents (company_id, created_at desc, id) where deleted_at is null;
create index on documents (company_id, created_at desc, id) where deleted_at is not null;
create index on documents (company_id, document_date) where deleted_at is null;
create index on documents (company_id, lot_id);
create index on documents (company_id, title);
create index on documents (company_id, status) where status in ('pending', 'processing');

create table documents_versions (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  document_id uuid not null,
  numero integer not null,
  title text not null,
  content_markdown text not null,
  content_hash text,
  remplacee_par uuid,
  created_at timestamptz not null default now(),
  unique (company_id, document_id, numero),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);

-- Fingerprints of the beginning of a text: nearly equal documents share some of their `bandes`.
create table documents_empreintes (
  company_id uuid not null references companies on delete cascade,
  document_id uuid primary key,
  prefixe text not null,
  bandes integer[] not null,
  created_at timestamptz not null default now(),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
create index on documents_empreintes using gin (bandes) with (fastupdate = off);

create table fichiers (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  document_id uuid not null,
  bucket text not null default 'fichiers',
  object_key text not null,
  mime_type text not null,
  size_bytes integer not null,
  sha256 text not null,
  backend_id text not null default 'local_dev',
  streaming_only boolean not null default false,
  nom_origine text,
  created_at timestamptz not null default now(),
  unique (company_id, document_id),
  unique (object_key),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
create index on fichiers (company_id, sha256);

-- Vectors have length 1 and are compared with `proximite`. They have no index: comparing them all takes
-- microseconds each, keeping an index milliseconds.
create table documents_chunks (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  document_id uuid not null,
  index_chunk integer not null,
  content text not null,
  longueur integer generated always as (length(content)) stored,
  heading_path text[] not null default '{}',
  page integer,
  tokens integer not null,
  themes text[] not null default '{}',
  validity_date date,
  embedding real[] check (cardinality(embedding) = 1024),
  embedding_version text,
  run_id uuid,
  -- The document's title and the headings, as they are searched. Written by triggers only.
  entete text not null default '',
  recherche tsvector generated always as (termes(entete || ' ' || content)) stored,
  created_at timestamptz not null default now(),
  unique (company_id, document_id, index_chunk),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
-- A list of pending entries would make writing faster, and every search twice as slow.
create index on documents_chunks using gin (recherche) with (fastupdate = off);
create index on documents_chunks (company_id, embedding_version);

-- How many of a firm's passages hold each term; the empty term counts them all. Written by triggers only.
create table frequences (
  company_id uuid not null references companies on delete cascade,
  terme text not null,
  passages integer not null,
  primary key (company_id, terme)
) with (fillfactor = 70);

-- Files announced by a batch that haven't arrived yet.
create table envois_reserves (
  company_id uuid not null references companies on delete cascade,
  document_id uuid primary key,
  cle uuid not null,
  size_bytes integer not null,
  file_mime text not null,
  etat text not null default 'ouvert' check (etat in ('ouvert', 'consomme', 'echec')),
  code text,
  doublon jsonb,
  vu_le timestamptz not null,
  created_at timestamptz not null default now(),
  unique (company_id, cle),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
create index on envois_reserves (company_id, vu_le) where etat = 'ouvert';

-- Vectors don't compress: trying would only cost time.
alter table documents_chunks alter embedding set storage external;
-- A search reads the terms of thousands of passages: they are the last thing to be moved out of the row.
alter table documents_chunks alter recherche set storage main;

-- Long values say nothing to the planner, and reading samples of them takes time.
alter table documents alter content_markdown set statistics 0, alter content_raw set statistics 0;
alter table documents alter termes_du_titre set statistics 0;
alter table documents_chunks
  alter content set statistics 0, alter embedding set statistics 0, alter recherche set statistics 0;
