-- Who may sign in. Only the owner's role reaches these tables; operations see members through `membres()`.

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null,
  password_hash text,
  email_confirmed_at timestamptz,
  user_metadata jsonb not null default '{}',
  last_sign_in_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index on auth.users (lower(email));

-- One row for each refresh token; those that follow from one sign-in share `session_id`. Signing out deletes them.
create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  session_id uuid not null,
  user_id uuid not null references auth.users on delete cascade,
  refresh_hash text not null unique,
  expires_at timestamptz not null,
  rotated_at timestamptz,
  created_at timestamptz not null default now()
);
create index on auth.sessions (session_id);
create index on auth.sessions (user_id);

-- The code that confirms an address: the latest one sent.
create table auth.codes (
  user_id uuid primary key references auth.users on delete cascade,
  code_hash text not null,
  tries integer not null default 0,
  expires_at timestamptz not null,
  created_at timestamptz not null default now()
);
