-- The firm's members with their e-mail addresses, which are in a table that operations can't read.
drop function if exists membres;
create function membres()
returns table (user_id uuid, email text, role text, created_at timestamptz)
language sql stable security definer set search_path = public, pg_temp as $$
  select users.id, users.email, membre.role, membre.created_at
  from companies_roles as membre join auth.users on users.id = membre.user_id
  where membre.company_id = auth.company()
  order by membre.created_at, users.id
$$;

-- Revokes a pending invitation of the caller's firm, and the access of whoever has opened its link. An account that
-- only the link had made is deleted, so that its address can sign up. Returns false if no such invitation is pending.
drop function if exists revoke_invitation;
create function revoke_invitation(invitation uuid) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  invited uuid;
begin
  update companies_invitations set status = 'revoked', code_hash = null
  where id = invitation and company_id = auth.company() and status = 'pending' returning accepted_user_id into invited;
  if not found then return false; end if;
  delete from companies_roles where user_id = invited and company_id = auth.company();
  if found then
    delete from auth.sessions where user_id = invited;
    delete from auth.users where id = invited and password_hash is null;
  end if;
  return true;
end $$;

-- Ends the sessions that were opened by the link of a pending invitation of the caller's firm.
drop function if exists end_invited_sessions;
create function end_invited_sessions(invitation uuid) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  -- Repeated, because a refresh under way adds a token that the first statement doesn't see.
  loop
    delete from auth.sessions where user_id = (
      select accepted_user_id from companies_invitations
      where id = invitation and company_id = auth.company() and status = 'pending'
    );
    exit when not found;
  end loop;
end $$;
