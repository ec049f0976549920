-- The words of the graph. A row without company_id belongs to the platform: every firm reads it, none writes it.
-- `labels` holds the platform's labels by language; `concept_labels` what a firm says instead.

create table systemes_juridiques (
  code text primary key,
  parent_code text,
  labels jsonb not null,
  created_at timestamptz not null default now()
);

create table types_entites (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  code text not null,
  module_id text,
  labels jsonb not null,
  description text,
  is_system boolean not null default true,
  created_at timestamptz not null default now(),
  unique nulls not distinct (company_id, code)
);

create table lists_referentiels (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  code text not null,
  label text not null,
  labels jsonb not null default '{}',
  description text,
  created_via text,
  created_credential text,
  source_kind text,
  source_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (company_id, code)
);

create table lists_valeurs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  referentiel_id uuid not null references lists_referentiels,
  code text not null,
  label text not null,
  labels jsonb not null default '{}',
  description text,
  pack text,
  ordre integer not null default 0,
  actif boolean not null default true,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (company_id, referentiel_id, code)
);

-- `miroir`: the value also stands among the entity's identifiers, contacts or names, where it is searched and compared.
create table types_attributs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  code text not null,
  label text not null,
  labels jsonb not null default '{}',
  description text,
  type_champ text not null,
  cardinalite text not null default 'unique' check (cardinalite in ('unique', 'multiple')),
  sensible boolean not null default false,
  stockage text not null default 'payload'
    check (stockage in ('payload', 'coordonnee', 'identifiant', 'name_variant', 'ligne')),
  referentiel_id uuid references lists_referentiels,
  contraintes jsonb not null default '{}',
  miroir text check (miroir in ('identifiant', 'email', 'telephone', 'web', 'nom')),
  created_via text,
  created_credential text,
  source_kind text,
  source_id uuid,
  created_at timestamptz not null default now()
);
create unique index on types_attributs (company_id, code) nulls not distinct where stockage <> 'ligne';

-- Which attributes a nature has, in which legal system, in which order.
create table profils_attributs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  nature_id uuid not null references types_entites,
  attribut_id uuid not null references types_attributs,
  pack text not null default 'universel',
  obligatoire boolean not null default false,
  ordre integer not null,
  condition_attribut_id uuid references types_attributs,
  condition_valeur text,
  contraintes jsonb not null default '{}',
  origine text,
  created_at timestamptz not null default now(),
  unique nulls not distinct (company_id, nature_id, pack, attribut_id)
);

create table categories_relations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  code text not null,
  labels jsonb not null,
  description text,
  parent_id uuid references categories_relations,
  created_at timestamptz not null default now(),
  unique nulls not distinct (company_id, code)
);

create table types_relations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  code text not null,
  label_forward text not null,
  label_reverse text not null,
  labels jsonb not null default '{}',
  description text,
  categorie_id uuid references categories_relations,
  module_id text,
  created_at timestamptz not null default now(),
  unique nulls not distinct (company_id, code)
);

create table applicabilite_relations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  type_id uuid not null references types_relations,
  nature_source_id uuid not null references types_entites,
  nature_cible_id uuid not null references types_entites,
  created_at timestamptz not null default now(),
  unique nulls not distinct (company_id, type_id, nature_source_id, nature_cible_id)
);

create table concept_labels (
  id uuid primary key default gen_random_uuid(),
  company_id uuid references companies on delete cascade,
  concept_kind text not null,
  source_id text not null,
  language text not null,
  legal_system text,
  label text not null,
  gloss text,
  review_status text not null check (review_status in ('proposed', 'approved', 'rejected')),
  origin text not null check (origin in ('human', 'agent', 'process', 'pack')),
  machine_translated boolean not null default false,
  revision integer not null default 1,
  proposed_by uuid,
  proposed_credential text,
  approved_by uuid,
  approved_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (company_id, concept_kind, source_id, language, legal_system)
);
