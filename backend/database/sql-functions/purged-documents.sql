-- A purged document also leaves the sources of conversations and the lists of what was opened. Those rows are private
-- to each member, hence the owner's rights; it only ever reaches the firm of the row that was deleted.
drop function if exists oublier_document cascade;
create function oublier_document() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from consultations where company_id = old.company_id and strpos(cible, old.id::text) > 0;
  update conversation_messages
  set source_chunks = jsonb_path_query_array(
    source_chunks, '$[*] ? (@.document_id != $id)', jsonb_build_object('id', old.id))
  where company_id = old.company_id and source_chunks @> jsonb_build_array(jsonb_build_object('document_id', old.id));
  return old;
end $$;
create trigger oubli after delete on documents
  for each row when (old.deleted_at is not null) execute function oublier_document();
