-- Documents whose beginning shares fingerprints with the given ones, the closest first. It runs as the owner because
-- row-level security would keep Postgres from using the index on `bandes`.
drop function if exists documents_par_bandes;
create function documents_par_bandes(cherchees integer[], plafond integer default 200)
returns table (document_id uuid, communes integer)
language sql stable security definer set search_path = public, pg_temp as $$
  select document_id, (select count(*)::integer from unnest(bandes) as bande where bande = any (cherchees))
  from documents_empreintes
  where company_id = auth.company() and bandes && cherchees
  order by 2 desc, document_id
  limit plafond
$$;
