-- Questions asked of the library, and their answers.

create table conversations (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  user_id uuid not null,
  title text,
  status text not null default 'active' check (status in ('active', 'archived')),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (company_id, id)
);
create index on conversations (company_id, user_id, updated_at desc) where status = 'active';

create table conversation_messages (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references companies on delete cascade,
  conversation_id uuid not null,
  rang integer not null,
  role text not null check (role in ('user', 'assistant')),
  content text not null,
  source_chunks jsonb not null default '[]',
  created_at timestamptz not null default now(),
  unique (company_id, conversation_id, rang),
  foreign key (company_id, conversation_id) references conversations (company_id, id) on delete cascade
);
