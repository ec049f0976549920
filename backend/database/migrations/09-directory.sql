-- The graph: persons, companies, places, matters and documents, and what links them.

-- A document's node has the document's id. `cle` is filled where a label must be unique, such as matters.
create table noeuds (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  type_id uuid not null references types_entites,
  statut text not null default 'validee' check (statut in ('candidate', 'validee', 'archivee')),
  provenance text not null default 'manuelle'
    check (provenance in ('manuelle', 'extraite', 'inferee', 'importee', 'enrichie')),
  label text not null,
  label_norm text not null,
  cle text,
  payload jsonb not null default '{}',
  legal_system text,
  created_by uuid,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id),
  unique (company_id, type_id, cle)
);
create index on noeuds (company_id, type_id, updated_at, id) where deleted_at is null;
create index on noeuds using gin (label_norm gin_trgm_ops);

create table noeuds_coordonnees (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid not null,
  canal text not null check (canal in ('email', 'telephone', 'web')),
  valeur text not null,
  valeur_norm text not null,
  usage_code text,
  rang integer not null default 0,
  created_at timestamptz not null default now(),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade
);
create index on noeuds_coordonnees (company_id, noeud_id);
create index on noeuds_coordonnees (company_id, canal, valeur_norm);

create table noeuds_identifiants (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid not null,
  type_code text not null,
  valeur text not null,
  valeur_norm text not null,
  pays text,
  date_debut date,
  date_fin date,
  created_at timestamptz not null default now(),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade
);
create index on noeuds_identifiants (company_id, noeud_id);
create index on noeuds_identifiants (company_id, type_code, valeur_norm);

create table noeuds_noms (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid not null,
  variant text not null,
  variant_norm text not null,
  kind text not null,
  language text,
  script text,
  provenance text not null default 'manual',
  status text not null default 'approved' check (status in ('proposed', 'approved')),
  source text not null default 'manual',
  valid_from date,
  valid_to date,
  created_at timestamptz not null default now(),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade
);
create index on noeuds_noms (company_id, noeud_id);
create index on noeuds_noms using gin (variant_norm gin_trgm_ops);

-- Values that are shown one by one, each time with a line in the journal.
create table noeuds_sensibles (
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid not null,
  attribut_code text not null,
  valeur_chiffree text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  primary key (noeud_id, attribut_code),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade
);

create table relations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  type_id uuid not null references types_relations,
  source_id uuid not null,
  target_id uuid not null,
  status text not null check (status in ('proposed', 'approved')),
  provenance text not null check (provenance in ('manuelle', 'extraite', 'inferee', 'importee', 'enrichie')),
  verbalisation text,
  date_debut date,
  date_fin date,
  run_id uuid,
  created_by uuid,
  approved_by uuid,
  approved_at timestamptz,
  recu_id uuid,
  created_at timestamptz not null default now(),
  foreign key (company_id, source_id) references noeuds (company_id, id) on delete cascade,
  foreign key (company_id, target_id) references noeuds (company_id, id) on delete cascade
);
create unique index on relations (company_id, source_id, type_id, target_id) where date_fin is null;
create index on relations (company_id, target_id, type_id);
create index on relations (company_id, created_at desc) where status = 'proposed' and recu_id is null;
create index on relations (company_id, source_id, type_id);
