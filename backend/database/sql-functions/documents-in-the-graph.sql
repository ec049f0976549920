-- A document's graph node has the document's id, and mirrors its title and trash state.
drop function if exists suivre_document cascade;
create function suivre_document() returns trigger language plpgsql as $$
begin
  if tg_op = 'DELETE' then
    delete from noeuds where id = old.id;
    return old;
  end if;
  insert into noeuds (id, company_id, type_id, label, label_norm, deleted_at)
  values (
    new.id, new.company_id, (select id from types_entites where code = 'document' and company_id is null),
    new.title, 'document::' || new.id, new.deleted_at
  )
  on conflict (id) do update set label = excluded.label, deleted_at = excluded.deleted_at;
  return new;
end $$;
create trigger noeud after insert or update of title, deleted_at or delete on documents
  for each row execute function suivre_document();

-- Passages are searched by the date of their document.
drop function if exists dater_passages cascade;
create function dater_passages() returns trigger language plpgsql as $$
begin
  update documents_chunks set validity_date = new.document_date where document_id = new.id;
  return new;
end $$;
create trigger date_des_passages after update of document_date on documents
  for each row when (old.document_date is distinct from new.document_date) execute function dater_passages();

-- A matter is a node, and a document belongs to it by a relation: these views read them as tables.
drop view if exists documents_dossiers;
drop view if exists dossiers;
create view dossiers with (security_invoker) as
  select company_id, id, label, created_at, updated_at from noeuds
  where type_id = (select id from types_entites where code = 'dossier' and company_id is null) and deleted_at is null;
create view documents_dossiers with (security_invoker) as
  select piece.company_id, piece.source_id as document_id, dossiers.id as dossier_id, dossiers.label
  from relations as piece join dossiers on dossiers.id = piece.target_id
  where piece.type_id = (select id from types_relations where code = 'piece_du_dossier' and company_id is null)
    and piece.status = 'approved' and piece.date_fin is null and piece.recu_id is null;
