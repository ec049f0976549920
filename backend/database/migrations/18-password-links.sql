-- Links through which a member who has forgotten the password chooses another. The link itself is signed and has no row:
-- it works if it was made after `password_set_at`, and so ends with the next choice of a password.
alter table auth.users add password_set_at timestamptz;

-- A session opened by such a link: until the password is chosen it can only read, and it ends with the link.
alter table auth.sessions add is_for_password boolean not null default false;

-- Invitations and password links sent, to limit them. Rows older than a day are deleted.
create table invitation_emails (
  company_id uuid not null references companies on delete cascade,
  email text not null,
  sent_at timestamptz not null default now()
);
create index on invitation_emails (company_id);

-- It told one firm who is a member of another.
drop function if exists adresse_deja_membre(text);
