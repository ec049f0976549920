-- How many of the firm's passages have no vector of this space, counted up to `plafond`. It runs as the owner because
-- row-level security would keep Postgres from using the index on `embedding_version`. Of the scans, only the plain one
-- learns to pass over the entries that re-vectorised passages leave in the index.
drop function if exists passages_sans_vecteur;
create function passages_sans_vecteur(espace text, plafond integer) returns integer
language plpgsql stable security definer
set search_path = public, pg_temp set enable_seqscan = off set enable_bitmapscan = off set jit = off as $$
declare
  cabinet constant uuid := auth.company();
begin
  return (select count(*) from (
    select 1 from documents_chunks where company_id = cabinet and embedding_version < espace
    union all select 1 from documents_chunks where company_id = cabinet and embedding_version > espace
    union all select 1 from documents_chunks where company_id = cabinet and embedding_version is null
    limit plafond
  ) as passage);
end $$;
