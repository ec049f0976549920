-- An answer that cites a purged document quotes or rephrases it, so its whole text goes. Its other sources stay.
drop function if exists effacer_reponses cascade;
create function effacer_reponses(cabinet uuid, document uuid) returns void language sql as $$
  update conversation_messages
  set content = '*Cette réponse a été effacée : elle citait un document supprimé définitivement.*',
    source_chunks = jsonb_path_query_array(
      source_chunks, '$[*] ? (@.document_id != $id)', jsonb_build_object('id', document))
  where company_id = cabinet and source_chunks @> jsonb_build_array(jsonb_build_object('document_id', document))
$$;

-- A purged document also leaves conversations and the lists of what was opened. Those rows are private to each
-- member, hence the owner's rights; it only ever reaches the firm of the row that was deleted.
drop function if exists oublier_document cascade;
create function oublier_document() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from consultations where company_id = old.company_id and strpos(cible, old.id::text) > 0;
  perform effacer_reponses(old.company_id, old.id);
  return old;
end $$;
create trigger oubli after delete on documents
  for each row when (old.deleted_at is not null) execute function oublier_document();
