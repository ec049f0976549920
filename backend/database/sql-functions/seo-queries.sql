-- A key that is equal for queries differing only in word order, case, accents, plurals and stop words. Null if no word
-- remains.
drop function if exists cle_de_requete;
create function cle_de_requete(requete text) returns text language sql immutable as
  $$ select md5(nullif(array_to_string(tsvector_to_array(public.termes(requete)), ' '), '')) $$;

-- Search engines report a page once more for each of its anchors, and with or without its last slash.
drop function if exists adresse_de_page;
create function adresse_de_page(adresse text) returns text language sql immutable as
  $$ select rtrim(split_part(adresse, '#', 1), '/') $$;

drop function if exists noter_requetes cascade;
create function noter_requetes() returns trigger language plpgsql as $$
begin
  insert into seo_requetes (company_id, site_id, query, cle)
  select company_id, site_id, query, cle_de_requete(query) from (
    select distinct company_id, site_id, query from ajoutees where query is not null
  ) as requete
  on conflict do nothing;
  return null;
end $$;
create trigger requetes after insert on seo_observations
  referencing new table as ajoutees execute function noter_requetes();
