-- The firm's plan of categories, its tags, and what they classify.

create table taxonomie_categories (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  label text not null,
  description text,
  source text not null default 'custom' check (source in ('cnb', 'custom')),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id)
);
create unique index on taxonomie_categories (company_id, lower(label));

create table taxonomie_categories_relations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  parent_id uuid not null,
  child_id uuid not null,
  created_at timestamptz not null default now(),
  unique (company_id, parent_id, child_id),
  foreign key (company_id, parent_id) references taxonomie_categories (company_id, id) on delete cascade,
  foreign key (company_id, child_id) references taxonomie_categories (company_id, id) on delete cascade
);

-- `forme` is the tag without accents, case, punctuation and plural endings: tags that share it collide.
create table etiquettes (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  label text not null,
  label_norm text not null,
  forme text not null,
  origine text not null default 'manuelle' check (origine in ('manuelle', 'automatique')),
  created_at timestamptz not null default now(),
  unique (company_id, id),
  unique (company_id, label_norm)
);
create index on etiquettes (company_id, forme);

-- `libelle` is the label at the time of the assignment: renaming a category leaves what it classified as it was.
create table classement_categories (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid,
  ligne_id uuid,
  categorie_id uuid not null,
  libelle text not null,
  provenance text not null,
  approbation text,
  approuvee_par uuid,
  approuvee_le timestamptz,
  run_id uuid,
  recu_id uuid,
  created_at timestamptz not null default now(),
  check (num_nonnulls(noeud_id, ligne_id) = 1),
  unique (company_id, noeud_id, categorie_id),
  unique (company_id, ligne_id, categorie_id),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade,
  foreign key (company_id, ligne_id) references table_rows (company_id, id) on delete cascade,
  foreign key (company_id, categorie_id) references taxonomie_categories (company_id, id) on delete cascade
);
create index on classement_categories (company_id, categorie_id);
create index on classement_categories (company_id, created_at desc)
  where recu_id is null and approbation is null and provenance <> 'manuelle';

create table classement_etiquettes (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  noeud_id uuid,
  ligne_id uuid,
  etiquette_id uuid not null,
  libelle text not null,
  provenance text not null,
  approbation text,
  approuvee_par uuid,
  approuvee_le timestamptz,
  run_id uuid,
  recu_id uuid,
  created_at timestamptz not null default now(),
  check (num_nonnulls(noeud_id, ligne_id) = 1),
  unique (company_id, noeud_id, etiquette_id),
  unique (company_id, ligne_id, etiquette_id),
  foreign key (company_id, noeud_id) references noeuds (company_id, id) on delete cascade,
  foreign key (company_id, ligne_id) references table_rows (company_id, id) on delete cascade,
  foreign key (company_id, etiquette_id) references etiquettes (company_id, id) on delete cascade
);
create index on classement_etiquettes (company_id, etiquette_id);
create index on classement_etiquettes (company_id, created_at desc)
  where recu_id is null and approbation is null and provenance <> 'manuelle';

create table classement_plafonds (
  company_id uuid not null references companies on delete cascade,
  table_code text not null,
  vocabulaire text not null check (vocabulaire in ('categories', 'etiquettes')),
  valeur integer not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  primary key (company_id, table_code, vocabulaire)
);

create table etiquettes_equivalences (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  etiquette_id uuid not null,
  alias text not null,
  alias_norm text not null,
  justification text not null,
  origine text not null check (origine in ('ia', 'personne')),
  statut text not null default 'proposee' check (statut in ('proposee', 'approuvee', 'rejetee', 'revoquee')),
  document_id uuid,
  run_id uuid,
  process_version text,
  decidee_par uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (company_id, etiquette_id) references etiquettes (company_id, id) on delete cascade
);
create unique index on etiquettes_equivalences (company_id, alias_norm) where statut = 'approuvee';
create index on etiquettes_equivalences (company_id, statut, created_at desc);
create index on etiquettes_equivalences (company_id, etiquette_id);

create table etiquettes_fusions (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  source_label text not null,
  cible_label text not null,
  cible_id uuid not null,
  motif text not null,
  acteur_id uuid not null,
  assignations_transferees integer not null,
  assignations_absorbees integer not null,
  equivalence_resultat text not null,
  equivalence_id uuid,
  created_at timestamptz not null default now()
);
create index on etiquettes_fusions (company_id, created_at desc);

create table tag_merge_proposals (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  source_tag_id uuid not null,
  target_tag_id uuid not null,
  source_label text not null,
  target_label text not null,
  justification text not null,
  status text not null default 'proposed' check (status in ('proposed', 'approved', 'rejected', 'stale', 'expired')),
  status_reason text,
  -- What the administrator wrote when refusing.
  motif_refus text,
  preview_counts jsonb not null,
  empreinte text not null,
  mcp_identifier text,
  expires_at timestamptz not null,
  decided_at timestamptz,
  decided_by uuid,
  retain_equivalence boolean,
  merge_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on tag_merge_proposals (company_id, created_at desc);
create unique index on tag_merge_proposals (company_id, source_tag_id, target_tag_id) where status = 'proposed';

-- How many active documents bear each category, tag and theme. Triggers keep it: see sql-functions/facet-counts.sql.
create table facettes (
  company_id uuid not null references companies on delete cascade,
  dimension text not null check (dimension in ('category', 'tag', 'theme')),
  valeur text not null,
  documents integer not null,
  primary key (company_id, dimension, valeur)
);
