-- AI providers, what they cost, and assistants that connect from outside.

create table tenant_provider_credentials (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  provider text not null,
  category text not null default 'ia' check (category in ('ia', 'seo_data', 'object_store')),
  model text,
  endpoint_url text,
  libelle text,
  secret_chiffre text,
  has_secret boolean generated always as (secret_chiffre is not null) stored,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, provider)
);

create table company_process_models (
  company_id uuid not null references companies on delete cascade,
  process_id text not null,
  usage text not null check (usage in ('llm', 'embeddings', 'reranker')),
  provider text not null,
  model text not null,
  choisi_par uuid not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  primary key (company_id, process_id, usage)
);

create table ai_usage_ledger (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  source text not null,
  stage text,
  provider text,
  model text not null,
  prompt_tokens integer not null default 0,
  completion_tokens integer not null default 0,
  run_id uuid,
  document_id uuid,
  site_id uuid,
  author_id uuid,
  canal text check (canal in ('app', 'mcp', 'api', 'system')),
  mcp_identifiant text,
  statut text not null default 'success',
  created_at timestamptz not null default now()
);
create index on ai_usage_ledger (company_id, created_at desc);
create index on ai_usage_ledger (company_id, source, created_at desc);
create index on ai_usage_ledger (company_id, run_id);
create index on ai_usage_ledger (company_id, document_id);
create index on ai_usage_ledger (company_id, mcp_identifiant, created_at);

create table ai_pricing_grid (
  provider text not null,
  model text not null,
  prompt_per_1m numeric not null,
  completion_per_1m numeric not null,
  verifie_le date not null,
  created_at timestamptz not null default now(),
  primary key (provider, model)
);

create table benchmark_runs (
  id uuid primary key default gen_random_uuid(),
  stage text not null,
  process_id text,
  process_version text,
  stage_version text,
  provider text not null,
  model text not null,
  run_at timestamptz not null,
  metrics jsonb not null,
  cost jsonb not null,
  dataset_version text not null,
  git_commit text not null,
  created_at timestamptz not null default now()
);
create index on benchmark_runs (run_at desc);

create table mcp_user_credentials (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  user_id uuid not null,
  label text,
  identifiant text not null,
  secret_hash text not null,
  last_used_at timestamptz,
  rotated_at timestamptz,
  revoked_at timestamptz,
  created_at timestamptz not null default now(),
  unique (identifiant)
);
create index on mcp_user_credentials (company_id, user_id);

create table mcp_tools_desactives (
  company_id uuid not null references companies on delete cascade,
  tool_name text not null,
  desactive_par uuid,
  desactive_le timestamptz not null,
  created_at timestamptz not null default now(),
  primary key (company_id, tool_name)
);
