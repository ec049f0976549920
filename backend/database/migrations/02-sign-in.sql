-- Who may sign in. Only the owner's role reaches these tables; operations see members through `membres()`.

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null,
  password_hash text,
  email_confirmed_at timestamptz,
  -- Set by a second sign-up before the address is confirmed: `password_hash` may then be a stranger's.
  signed_up_again boolean not null default false,
  user_metadata jsonb not null default '{}',
  last_sign_in_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index on auth.users (lower(email));

-- One row for each refresh token; those that follow from one sign-in share `session_id`. Signing out deletes them.
-- A used token keeps its row until it expires, so that a replay is recognised.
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

-- Recent wrong passwords, and the last right one of each caller. The address need not have an account.
create table auth.password_tries (
  email text not null,
  caller text not null,
  is_right boolean not null default false,
  tried_at timestamptz not null default clock_timestamp()
);
create index on auth.password_tries (email);
create index on auth.password_tries (caller);
