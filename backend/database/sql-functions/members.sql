-- The firm's members with their addresses, which stand in a table that operations can't read.
drop function if exists membres;
create function membres()
returns table (user_id uuid, email text, role text, created_at timestamptz)
language sql stable security definer set search_path = public, pg_temp as $$
  select users.id, users.email, membre.role, membre.created_at
  from companies_roles as membre join auth.users on users.id = membre.user_id
  where membre.company_id = auth.company()
  order by membre.created_at, users.id
$$;

-- Whether an address belongs to somebody who can't be invited: a member of another firm, or one of this firm who has
-- finished joining it.
drop function if exists adresse_deja_membre;
create function adresse_deja_membre(adresse text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (
    select from auth.users join companies_roles as membre on membre.user_id = users.id
    where lower(users.email) = lower(adresse)
      and (membre.company_id <> auth.company() or users.password_hash is not null)
  )
$$;
