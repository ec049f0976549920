-- Documents whose beginning shares fingerprints with the given ones, the closest first. It runs as the owner because
-- row-level security would keep Postgres from using the index on `bandes`. The settings and `is true` leave the planner
-- no other way than that index, and `rows` keeps callers from joining the result to the whole library.
drop function if exists documents_par_bandes;
create function documents_par_bandes(cherchees integer[], plafond integer default 200)
returns table (document_id uuid, communes integer)
language sql stable security definer rows 1
set search_path = public, pg_temp set enable_seqscan = off set jit = off as $$
  select document_id, (select count(*)::integer from unnest(bandes) as bande where bande = any (cherchees))
  from documents_empreintes
  where (company_id = auth.company()) is true and bandes && cherchees
  order by 2 desc, document_id
  limit plafond
$$;
