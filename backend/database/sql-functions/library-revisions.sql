-- Every change to what the lists of documents and their classification show gives the firm's library another revision.
-- A statement that is given to `look_up` may read these tables only, and what no firm can change.

drop function if exists changer_revision cascade;
create function changer_revision() returns trigger language plpgsql as $$
begin
  -- Once in a transaction is enough: the setting ends with it.
  if exists (select from changed where company_id::text is distinct from current_setting('app.revised', true)) then
    -- The rows of a firm that is being deleted must not write its revision back.
    insert into revisions_du_fonds (company_id)
    select id from companies where id in (select company_id from changed)
    on conflict (company_id) do update set revision = excluded.revision;
    perform set_config('app.revised', company_id::text, true) from changed limit 1;
  end if;
  return null;
end $$;

do $$
declare
  listed text;
begin
  foreach listed in array array[
    'documents', 'documents_lots', 'noeuds', 'relations',
    'taxonomie_categories', 'classement_categories', 'etiquettes', 'classement_etiquettes'
  ] loop
    execute format(
      $trigger$
        create trigger revision_ajout after insert on %1$I
          referencing new table as changed for each statement execute function changer_revision();
        create trigger revision_changement after update on %1$I
          referencing new table as changed for each statement execute function changer_revision();
        create trigger revision_retrait after delete on %1$I
          referencing old table as changed for each statement execute function changer_revision();
      $trigger$, listed
    );
  end loop;
end $$;
