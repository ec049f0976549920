-- The first statement of a person's transaction: finds their firm and role, notes them for the rest of it, and gives up
-- the owner's rights for those of `as_role`. No row: the session has ended. No firm: nobody has let them in.
drop function if exists auth.enter;
create function auth.enter(person uuid, session uuid, canal text, as_role text)
returns table (company_id uuid, role text) language plpgsql as $$
begin
  -- A writer waits for its turn first, so that session and role are read as they are after the wait.
  if as_role = 'zelu_writer' then
    perform auth.lock_firm(membre.company_id) from companies_roles as membre where membre.user_id = person;
  end if;
  if session is not null and not exists (select from auth.sessions where session_id = session and user_id = person) then
    return;
  end if;
  select membre.company_id, membre.role into enter.company_id, enter.role
  from auth.users left join companies_roles as membre on membre.user_id = users.id where users.id = person;
  if not found then return; end if;
  perform set_config('app.company', coalesce(enter.company_id::text, ''), true),
    set_config('app.user', person::text, true), set_config('app.canal', canal, true), set_config('role', as_role, true);
  return next;
end $$;
