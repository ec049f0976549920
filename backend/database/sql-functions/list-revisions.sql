-- Every change to what lists show gives that part of the firm's data another revision, so that a list that was read
-- before is read again only then. The tables of each part are listed below.
-- A statement that is given to `look_up` may read the tables of "fonds" only, and what no firm can change.

drop function if exists now_or_after;
create function now_or_after(known bigint) returns bigint language sql as
  $$ select greatest((extract(epoch from clock_timestamp()) * 1000000)::bigint, known + 1) $$;

drop function if exists changer_revision cascade;
create function changer_revision() returns trigger language plpgsql as $$
declare
  part text;
  ids uuid[];
begin
  foreach part in array tg_argv loop
    -- Once in a transaction is enough: the setting ends with it.
    continue when not exists (
      select from changed where company_id::text is distinct from current_setting('app.revised_' || part, true)
    );
    if part = 'annuaire' then
      -- The directory doesn't list documents, which have a node too.
      continue when not exists (
        select from changed where not exists (select from documents where documents.id = changed.id)
      );
    end if;
    -- The rows of a firm that is being deleted must not write its revision back.
    insert into revisions as known (company_id, domaine, page)
    select id, part, nullif(current_setting('app.page', true), '') from companies
    where id in (select company_id from changed)
    on conflict (company_id, domaine) do update set
      revision = now_or_after(known.revision),
      avant = case when known.page = excluded.page then known.avant else known.revision end,
      page = excluded.page;
    perform set_config('app.revised_' || part, company_id::text, true) from changed limit 1;
  end loop;

  if tg_argv[0] <> 'fonds' then return null; end if;
  -- Which documents look different in a list. A page that has read the list before reads only these again.
  case tg_table_name
    when 'documents' then ids := array(select id from changed);
    when 'documents_lots' then ids := array(select id from documents where lot_id in (select id from changed));
    when 'relations' then ids := array(
      select source_id from changed join types_relations as type on type.id = type_id where type.code = 'piece_du_dossier'
    );
    when 'noeuds' then ids := array(
      select source_id from relations join types_relations as type on type.id = type_id
      where target_id in (select id from changed) and type.code = 'piece_du_dossier'
    );
    when 'classement_categories', 'classement_etiquettes' then ids := array(select noeud_id from changed);
    else return null;
  end case;
  insert into documents_modifies as known (document_id, company_id, revision)
  select distinct changed_id, company_id, revision
  from unnest(ids) as changed_id, revisions
  where changed_id is not null and domaine = 'fonds' and company_id = (select company_id from changed limit 1)
  on conflict (document_id) do update set revision = excluded.revision where known.revision <> excluded.revision;
  return null;
end $$;

do $$
declare
  watched record;
begin
  for watched in
    select * from (values
      ('documents', 'fonds'),
      ('documents_lots', 'fonds'),
      ('noeuds', 'fonds, annuaire'),
      ('noeuds_noms', 'annuaire'),
      ('relations', 'fonds'),
      ('classement_categories', 'fonds'),
      ('classement_etiquettes', 'fonds'),
      ('taxonomie_categories', 'fonds, classement'),
      ('etiquettes', 'fonds, classement'),
      ('taxonomie_categories_relations', 'classement'),
      ('etiquettes_equivalences', 'classement'),
      ('etiquettes_fusions', 'classement'),
      ('tag_merge_proposals', 'classement'),
      ('declared_tables', 'tables'),
      ('table_columns', 'tables'),
      ('table_rows', 'tables'),
      ('lists_valeurs', 'tables'),
      ('ui_views', 'vues'),
      ('companies_roles', 'equipe'),
      ('companies_invitations', 'equipe'),
      ('seo_sites', 'site'),
      ('seo_carte_noeuds', 'site'),
      ('seo_memberships', 'site'),
      ('seo_intentions', 'site'),
      ('seo_briefs', 'site'),
      ('seo_publications', 'site')
    ) as list (name, parts)
  loop
    execute format(
      $trigger$
        create trigger revision_ajout after insert on %1$I
          referencing new table as changed for each statement execute function changer_revision(%2$s);
        create trigger revision_changement after update on %1$I
          referencing new table as changed for each statement execute function changer_revision(%2$s);
        create trigger revision_retrait after delete on %1$I
          referencing old table as changed for each statement execute function changer_revision(%2$s);
      $trigger$, watched.name, watched.parts
    );
  end loop;
end $$;
