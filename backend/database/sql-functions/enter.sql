-- First statement of a member's transaction: looks up their firm and role, stores them for the transaction, and
-- switches from the owner role to `as_role`. No row means that the session has ended; no firm, that the user is not a
-- member of any.
-- `is_invited`: they came by a link and have yet to choose a password. Their sessions end with that link.
-- `is_recent_sign_in`: they signed in during the last half hour, whenever the session was refreshed. Not so if the clock
-- was set back since: nobody knows how long ago that was.
drop function if exists auth.enter;
create function auth.enter(person uuid, session uuid, canal text, as_role text)
returns table (company_id uuid, role text, is_invited boolean, is_recent_sign_in boolean) language plpgsql as $$
declare
  link_end timestamptz;
begin
  -- A writer waits for its turn first, so that session and role are read as they are after the wait.
  if as_role = 'zelu_writer' then
    perform auth.lock_firm(membre.company_id) from companies_roles as membre where membre.user_id = person;
  end if;
  <<entry>>
  begin
    if session is not null then
      select is_for_password into is_invited from auth.sessions
      where session_id = session and user_id = person and (expires_at > now() or not is_for_password) limit 1;
      if not found then exit entry; end if;
      is_recent_sign_in := not exists (
        select from auth.sessions where session_id = session and created_at not between now() - interval '30 minutes' and now()
      );
    end if;
    select membre.company_id, membre.role into enter.company_id, enter.role
    from auth.users left join companies_roles as membre on membre.user_id = users.id where users.id = person;
    if not found then exit entry; end if;
    select expires_at into link_end from companies_invitations as invitation
    where invitation.company_id = enter.company_id and status = 'pending' and accepted_user_id = person;
    if link_end <= now() then exit entry; end if;
    is_invited := coalesce(is_invited, false) or link_end is not null;
    perform set_config('app.company', coalesce(enter.company_id::text, ''), true),
      set_config('app.user', person::text, true), set_config('app.canal', canal, true);
    return next;
  end;
  -- Also for a caller who is refused: a statement that was sent along with this one must not run as the owner.
  perform set_config('role', as_role, true);
end $$;
