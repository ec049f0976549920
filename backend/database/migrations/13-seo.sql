-- The firm's websites: articles, search data, the map of subjects, and texts in the making.

create table seo_sites (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  url text not null,
  name text not null,
  serie integer not null,
  wp_username text,
  wp_password_chiffre text,
  gsc_token_chiffre text,
  gsc_property text,
  gsc_baseline_frozen_at timestamptz,
  -- When a reading of its articles, and of its search data, was last queued; and why the last one failed, if it did.
  refreshed_at timestamptz,
  refresh_error text,
  gsc_requested_at timestamptz,
  gsc_error text,
  -- The last day for which a whole fetch has brought search data.
  gsc_complete_until date,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id),
  unique (company_id, url)
);

create table seo_site_articles (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  document_id uuid not null,
  source text not null default 'wordpress',
  source_ref text not null,
  page_url text,
  language text,
  fetched_at timestamptz not null,
  wp_modified_at timestamptz,
  created_at timestamptz not null default now(),
  unique (company_id, site_id, source_ref),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
create index on seo_site_articles (company_id, document_id);

create table seo_observations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  date date not null,
  page text,
  query text,
  clicks integer not null,
  impressions integer not null,
  position numeric not null,
  source text not null default 'gsc',
  baseline boolean not null default false,
  fetched_at timestamptz not null,
  created_at timestamptz not null default now(),
  unique nulls not distinct (company_id, site_id, date, page, query),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);
create index on seo_observations (company_id, site_id, query);

create table seo_keyword_metrics (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  keyword text not null,
  mesures jsonb not null default '{}',
  source text not null default 'haloscan',
  fetched_at timestamptz not null,
  created_at timestamptz not null default now(),
  unique (company_id, site_id, keyword),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);

-- Which nodes of the graph are subjects of a site's map.
create table seo_carte_noeuds (
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid primary key,
  site_id uuid not null,
  domaine_id uuid,
  created_at timestamptz not null default now(),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade,
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, domaine_id) references noeuds (company_id, id) on delete set null (domaine_id)
);
create index on seo_carte_noeuds (company_id, site_id);

create table seo_memberships (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  cluster_id uuid not null,
  entite_id uuid not null,
  role text not null check (role in ('primary', 'secondary')),
  created_at timestamptz not null default now(),
  unique (company_id, cluster_id, entite_id),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, cluster_id) references noeuds (company_id, id) on delete cascade,
  foreign key (company_id, entite_id) references noeuds (company_id, id) on delete cascade
);
create unique index on seo_memberships (company_id, entite_id) where role = 'primary';
create unique index on seo_memberships (company_id, cluster_id) where role = 'primary';
create index on seo_memberships (company_id, entite_id);

create table seo_verdicts (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  cible text not null,
  verdict text not null check (verdict in ('enrichir', 'creer', 'conflit')),
  etage_decisionnaire text not null check (etage_decisionnaire in ('ontologie', 'serp_similaire', 'embeddings')),
  pages jsonb not null default '[]',
  preuves jsonb not null default '[]',
  signaux jsonb not null default '{}',
  cross_site jsonb not null default '[]',
  latence_ms integer not null,
  created_at timestamptz not null default now(),
  unique (company_id, id),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);
create index on seo_verdicts (company_id, site_id, created_at desc);

create table seo_coverage_runs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  source_document_id uuid not null,
  created_at timestamptz not null default now(),
  unique (company_id, id),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, source_document_id) references documents (company_id, id) on delete cascade
);
create index on seo_coverage_runs (company_id, source_document_id, site_id, created_at desc);

create table seo_intentions (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  source_entree text not null check (source_entree in ('mot_cle', 'idee', 'document', 'ontologie')),
  cible text not null,
  statut text not null default 'idee'
    check (statut in ('idee', 'briefe', 'en_redaction', 'qa', 'deploye', 're_check', 'abandonne')),
  verdict_id uuid,
  noeud_id uuid,
  document_id uuid,
  coverage_run_id uuid,
  theme text,
  raison text,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, verdict_id) references seo_verdicts (company_id, id) on delete set null (verdict_id),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete set null (noeud_id),
  foreign key (company_id, document_id) references documents (company_id, id) on delete set null (document_id),
  foreign key (company_id, coverage_run_id) references seo_coverage_runs (company_id, id) on delete set null (coverage_run_id)
);
create index on seo_intentions (company_id, site_id, created_at desc);
create index on seo_intentions (company_id, coverage_run_id);
create unique index on seo_intentions (company_id, noeud_id) where statut <> 'abandonne';

create table seo_briefs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  intention_id uuid not null,
  site_id uuid not null,
  primary_keyword text not null,
  secondary text[] not null default '{}',
  pages_en_cause jsonb not null default '[]',
  volumetrie jsonb not null default '{}',
  verdict_ref jsonb not null default '{}',
  relations jsonb not null default '[]',
  profondeur_cible text,
  positionnement text,
  priorite text,
  notes text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, intention_id),
  foreign key (company_id, intention_id) references seo_intentions (company_id, id) on delete cascade,
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);

create table seo_publications (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  intention_id uuid not null,
  site_id uuid not null,
  wp_post_id text,
  wp_link text,
  wp_status text not null,
  dry_run boolean not null,
  content_hash text,
  published_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, intention_id),
  foreign key (company_id, intention_id) references seo_intentions (company_id, id) on delete cascade,
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);

-- Keeps an article from becoming two posts. `locked_until`: a sending is under way. `unanswered_at`: a request to
-- create the post got no answer, so the site may still be working on it.
create table seo_sendings (
  company_id uuid not null references companies on delete cascade,
  intention_id uuid primary key,
  locked_until timestamptz,
  unanswered_at timestamptz,
  created_at timestamptz not null default now(),
  foreign key (company_id, intention_id) references seo_intentions (company_id, id) on delete cascade
);

create table seo_rin_findings (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  document_id uuid not null,
  scan_run_id uuid not null,
  content_hash text not null,
  interdit_type text not null,
  detecteur text not null check (detecteur in ('regle', 'llm')),
  extrait text not null,
  localisation jsonb not null,
  regle_ref text,
  created_at timestamptz not null default now(),
  unique (company_id, document_id, content_hash, interdit_type, extrait),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
create index on seo_rin_findings (company_id, site_id, created_at desc);

create table seo_pair_reviews (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  pair_kind text not null check (pair_kind in ('gsc_conflit', 'fantome')),
  pair_key text not null,
  disposition text not null check (disposition in ('ecarte', 'confirme')),
  note text,
  reviewed_by uuid,
  expires_at timestamptz,
  created_at timestamptz not null default now(),
  unique (company_id, site_id, pair_kind, pair_key),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);

create index on seo_intentions (company_id, document_id);

-- The different queries among a site's observations, found by their words in any order. Written by a trigger only.
create table seo_requetes (
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  query text not null,
  cle text,
  primary key (company_id, site_id, query),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade
);
create index on seo_requetes (company_id, site_id, cle);

-- The mean of the vectors of an article's passages, of length 1.
create table seo_page_vectors (
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  document_id uuid not null,
  embedding real[] not null,
  embedding_version text not null,
  primary key (company_id, site_id, document_id),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
alter table seo_page_vectors alter embedding set storage external, alter embedding set statistics 0;

-- Each article with its nearest neighbours, found when it is processed. The smaller id comes first.
create table seo_page_pairs (
  company_id uuid not null references companies on delete cascade,
  site_id uuid not null,
  document_id_a uuid not null,
  document_id_b uuid not null,
  similarity numeric not null,
  embedding_version text not null,
  primary key (company_id, document_id_a, document_id_b, site_id),
  foreign key (company_id, site_id) references seo_sites (company_id, id) on delete cascade,
  foreign key (company_id, document_id_a) references documents (company_id, id) on delete cascade,
  foreign key (company_id, document_id_b) references documents (company_id, id) on delete cascade
);
create index on seo_page_pairs (company_id, document_id_b);

-- Which texts were audited, and whether a model has read them too.
create table seo_rin_audits (
  company_id uuid not null references companies on delete cascade,
  document_id uuid not null,
  content_hash text not null,
  par_modele boolean not null,
  created_at timestamptz not null default now(),
  primary key (company_id, document_id, content_hash),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
