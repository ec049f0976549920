-- The passages that hold the words asked for, best first. Ranking is the slow part, so only the first matches are
-- ranked. It runs as the owner because row-level security would keep Postgres from using the word index.
drop function if exists passages_par_mots;
create function passages_par_mots(question tsquery, plafond integer default 5000)
returns table (id uuid, document_id uuid, rang real)
language sql stable security definer set search_path = public, pg_temp as $$
  select id, document_id, ts_rank_cd(recherche, question)
  from (
    select id, document_id, recherche from documents_chunks
    where company_id = auth.company() and recherche @@ question
    limit plafond
  ) as passage
  order by 3 desc, id
$$;
