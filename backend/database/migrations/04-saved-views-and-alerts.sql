-- What members arrange for themselves, and what they are told.

create table ui_views (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  author_id uuid not null,
  scope text not null check (scope in ('perso', 'tenant')),
  resource_kind text not null,
  name text not null,
  config jsonb not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id)
);
create index on ui_views (company_id, resource_kind);
create unique index on ui_views (company_id, author_id, resource_kind)
  where scope = 'perso' and resource_kind like 'dashboard%';
create unique index on ui_views (company_id, resource_kind) where resource_kind like 'module_columns:%';

-- One of the two ids is set: a saved view, or a view that the application brings along.
create table ui_view_pins (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  user_id uuid not null,
  view_id uuid,
  system_view_id text,
  pinned boolean not null default true,
  created_at timestamptz not null default now(),
  unique (company_id, user_id, view_id),
  unique (company_id, user_id, system_view_id),
  foreign key (company_id, view_id) references ui_views (company_id, id) on delete cascade
);

create table alerts (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  member_id uuid not null,
  module text not null default 'dashboard',
  alert_type text not null,
  payload jsonb not null default '{}',
  read_at timestamptz,
  dismissed_at timestamptz,
  created_at timestamptz not null default now()
);
create index on alerts (company_id, member_id, created_at desc);
create unique index on alerts (company_id, member_id, (payload ->> 'request_id'))
  where alert_type = 'dashboard.agent_action' and payload ? 'request_id';
