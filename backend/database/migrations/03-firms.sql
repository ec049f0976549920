-- A firm, its members and its settings.

create table companies (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  slug text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (slug)
);

create table companies_roles (
  company_id uuid not null references companies on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  role text not null check (role in ('admin', 'membre')),
  created_at timestamptz not null default now(),
  primary key (company_id, user_id),
  unique (user_id)
);

-- Opening the link sets `accepted_user_id`. The invitation stays pending until that person has chosen a password,
-- which also empties `code_hash`, the hash of the link's secret.
create table companies_invitations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  email text not null,
  role text not null check (role in ('admin', 'membre')),
  status text not null default 'pending' check (status in ('pending', 'accepted', 'revoked')),
  invited_by uuid not null,
  expires_at timestamptz not null,
  accepted_user_id uuid,
  dossier_id uuid,
  code_hash text unique,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index on companies_invitations (company_id, email) where status = 'pending';

-- `modules` holds only what the firm switched; the rest follows the manifest.
create table company_settings (
  company_id uuid primary key references companies on delete cascade,
  denomination text,
  country text not null default 'fr',
  forme_exercice text,
  ordre_rattachement text,
  numero_inscription text,
  profil_emetteur text,
  adresse_siege jsonb,
  telephone text,
  courriel text,
  site_web text,
  langues_travail text[],
  domaines_specialite uuid[],
  ton_redactionnel text,
  signature_courrier text,
  identifiants jsonb not null default '[]',
  modules jsonb not null default '{}',
  seuil_quasi_doublon numeric not null default 0.9,
  opendata_enrichissement_actif boolean not null default true,
  cle_plateforme_ia_active boolean not null default true,
  chat_modele_modifiable_par_membre boolean not null default false,
  read_journal_information_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table storage_backends (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  kind text not null default 's3',
  endpoint_url text not null,
  bucket text not null,
  region text,
  force_path_style boolean not null default true,
  access_key_chiffre text,
  secret_chiffre text,
  has_secret boolean generated always as (secret_chiffre is not null) stored,
  is_active boolean not null default false,
  activated_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id)
);

create table app_installations (
  company_id uuid not null references companies on delete cascade,
  installation_id uuid not null,
  user_id uuid not null,
  app_version text not null,
  platform text not null check (platform in ('desktop', 'web')),
  vocabulary_version text,
  last_seen_at timestamptz not null,
  created_at timestamptz not null default now(),
  primary key (installation_id, user_id)
);

-- Identifiers that were renamed since a page was built. Empty as long as none was.
create table correspondances_identifiants (
  espace text not null,
  ancien text not null,
  nouveau text not null,
  story text not null,
  created_at timestamptz not null default now(),
  primary key (espace, ancien)
);
