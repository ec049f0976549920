-- Entities whose name, or one of whose other names, holds the given text or resembles it, the closest first. The text is
-- written like `label_norm`. `ressemblance` ranks what somebody is typing, `similarite` compares whole names. It runs as
-- the owner because row-level security would keep Postgres from using the index.
drop function if exists entites_par_nom;
create function entites_par_nom(cherche text, plafond integer default 50, natures uuid[] default null)
returns table (noeud_id uuid, ressemblance real, similarite real, nom text)
language sql stable security definer set search_path = public, pg_temp as $$
  select noeud_id, rang, similarite, nom
  from (
    select distinct on (noeud_id) noeud_id, nom, similarity(nom, cherche) as similarite,
      ((word_similarity(cherche, nom) + similarity(nom, cherche)) / 2)::real as rang
    from (
      select id as noeud_id, label_norm as nom from noeuds
      where company_id = auth.company() and (label_norm like '%' || cherche || '%' or cherche <% label_norm)
        and deleted_at is null and (natures is null or type_id = any (natures))
      union all
      select autre.noeud_id, autre.variant_norm from noeuds_noms as autre
      join noeuds on noeuds.id = autre.noeud_id and deleted_at is null
        and (natures is null or type_id = any (natures))
      where autre.company_id = auth.company() and autre.status = 'approved'
        and (variant_norm like '%' || cherche || '%' or cherche <% variant_norm)
    ) as proche
    order by noeud_id, 4 desc
  ) as entite
  order by rang desc, noeud_id
  limit plafond
$$;
