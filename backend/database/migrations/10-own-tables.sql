-- The tables that a firm makes for itself.

create table declared_tables (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  code text not null,
  label text not null,
  type text not null default 'simple' check (type in ('simple', 'entity')),
  owner_module text not null,
  description text,
  icon text,
  schema_version integer not null default 1,
  classification text[] not null default '{}',
  deleted_at timestamptz,
  retired_at timestamptz,
  created_via text,
  created_credential text,
  source_kind text,
  source_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id),
  unique (company_id, code)
);
create index on declared_tables (company_id, owner_module, created_at) where deleted_at is null;

create table table_columns (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  table_id uuid not null,
  attribute_id uuid not null references types_attributs,
  position integer not null,
  is_required boolean not null default false,
  deprecated_at timestamptz,
  new_attribute boolean not null default true,
  created_via text,
  created_credential text,
  source_kind text,
  source_id uuid,
  created_at timestamptz not null default now(),
  unique (company_id, table_id, attribute_id),
  foreign key (company_id, table_id) references declared_tables (company_id, id) on delete cascade
);

create table table_rows (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  table_id uuid not null,
  payload jsonb not null default '{}',
  updated_via text,
  updated_credential text,
  deleted_at timestamptz,
  created_via text,
  created_credential text,
  source_kind text,
  source_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id),
  foreign key (company_id, table_id) references declared_tables (company_id, id) on delete cascade
);
create index on table_rows (company_id, table_id, created_at, id) where deleted_at is null;
