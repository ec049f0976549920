-- What was done, by whom or by which process, and what remains to be done.

-- The run of a document has the code "process_knowledge"; its steps are its children.
create table process_runs (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  process_code text not null,
  process_version text,
  status text not null default 'pending'
    check (status in ('pending', 'running', 'success', 'degraded', 'failed', 'interrupted')),
  parent_run_id uuid,
  record_table uuid,
  row_id uuid,
  record_label text,
  reason_code text,
  canal text not null check (canal in ('app', 'api', 'mcp', 'system')),
  actor_id uuid,
  credential text,
  plan jsonb not null default '{}',
  metrics jsonb not null default '{}',
  started_at timestamptz,
  finished_at timestamptz,
  created_at timestamptz not null default now(),
  unique (company_id, id),
  foreign key (company_id, parent_run_id) references process_runs (company_id, id) on delete cascade
);
create index on process_runs (company_id, created_at desc) where parent_run_id is null;
create index on process_runs (company_id, created_at desc, id desc);
create index on process_runs (company_id, row_id, process_code, created_at desc);
create index on process_runs (company_id, process_code, created_at desc);
create index on process_runs (parent_run_id);
create unique index on process_runs (company_id, row_id)
  where process_code = 'process_knowledge' and status in ('pending', 'running');

-- What the worker has to do. A task is leased: when its process dies, the next start takes it up again.
create table taches (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  genre text not null,
  run_id uuid,
  payload jsonb not null default '{}',
  due_at timestamptz not null,
  -- How often it was taken, and how often its work has thrown since it last made progress.
  tries integer not null default 0,
  failures integer not null default 0,
  lease_until timestamptz,
  last_error text,
  created_at timestamptz not null default now(),
  unique (company_id, run_id),
  foreign key (company_id, run_id) references process_runs (company_id, id) on delete cascade
);
create index on taches (due_at);

-- One row for each value that a cell ever had.
create table cell_value_provenance (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  table_id uuid not null,
  row_id uuid not null,
  field_id uuid not null,
  version integer not null,
  value jsonb,
  value_state text not null default 'included' check (value_state in ('included', 'not_included', 'truncated')),
  canal text not null check (canal in ('app', 'api', 'mcp', 'system')),
  actor_id uuid,
  credential text,
  run_id uuid,
  audit_id uuid,
  human boolean not null,
  current boolean not null default true,
  created_at timestamptz not null default now(),
  unique (company_id, row_id, field_id, version)
);
create index on cell_value_provenance (company_id, row_id) where current;
create index on cell_value_provenance (company_id, run_id);
create index on cell_value_provenance (company_id, table_id, created_at desc);

create table action_audit_log (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  user_id uuid,
  canal text not null check (canal in ('app', 'api', 'mcp', 'system')),
  credential text,
  action_code text not null,
  lecture boolean not null default false,
  target jsonb not null default '{}',
  nombre integer not null default 1,
  request_id text,
  created_at timestamptz not null default now()
);
create index on action_audit_log (company_id, created_at desc);
create index on action_audit_log (company_id, action_code, created_at desc);

create table consultations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  user_id uuid not null,
  session_id text not null,
  action text not null check (action in ('consultation.ouverture', 'consultation.sortie')),
  module text not null,
  cible text not null,
  titre text not null,
  icone text,
  automatique boolean,
  created_at timestamptz not null default now()
);
create index on consultations (company_id, user_id, created_at desc);

-- A refused proposal stays in its table under the id of its receipt: unseen, and never proposed again.
create table recus_refus (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  user_id uuid not null,
  domaine text not null check (domaine in ('relations', 'classification')),
  expires_at timestamptz not null,
  annule_le timestamptz,
  created_at timestamptz not null default now()
);
create index on recus_refus (company_id, expires_at);
