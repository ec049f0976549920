-- Entities whose label, or one of whose other names, resembles the given text, the closest first. The text is written
-- like `label_norm`. It runs as the owner because row-level security would keep Postgres from using the index.
drop function if exists entites_par_nom;
create function entites_par_nom(cherche text, plafond integer default 50)
returns table (noeud_id uuid, ressemblance real)
language sql stable security definer set search_path = public, pg_temp as $$
  select noeud_id, max(ressemblance)
  from (
    select id as noeud_id, similarity(label_norm, cherche) as ressemblance from noeuds
    where company_id = auth.company() and label_norm % cherche and deleted_at is null
    union all
    select nom.noeud_id, similarity(nom.variant_norm, cherche) from noeuds_noms as nom
    join noeuds on noeuds.id = nom.noeud_id and noeuds.deleted_at is null
    where nom.company_id = auth.company() and nom.variant_norm % cherche and nom.status = 'approved'
  ) as proche
  group by noeud_id
  order by 2 desc, noeud_id
  limit plafond
$$;
