-- Keeps `facettes` up to date, so that the search's facets are read without counting the whole library.

-- Adds values to the counts (`signe` 1) or subtracts them (-1). A value that no document has any more is deleted.
drop function if exists compter_facettes;
create function compter_facettes(cabinet uuid, axe text, valeurs text[], signe integer) returns void
language plpgsql set enable_seqscan = off as $$
begin
  -- The documents of a firm that is being deleted must not write its rows back.
  if cardinality(valeurs) = 0 or not exists (select from companies where id = cabinet) then return; end if;
  insert into facettes (company_id, dimension, valeur, documents)
  select cabinet, axe, libelle, signe * count(*) from unnest(valeurs) as libelle group by libelle
  on conflict (company_id, dimension, valeur) do update set documents = facettes.documents + excluded.documents;
  if signe < 0 then
    delete from facettes where company_id = cabinet and dimension = axe and valeur = any (valeurs) and documents <= 0;
  end if;
end $$;

-- Counts all the values of one document.
drop function if exists compter_document;
create function compter_document(cabinet uuid, document uuid, themes text[], signe integer) returns void
language plpgsql set enable_seqscan = off as $$
begin
  perform compter_facettes(cabinet, 'theme', themes, signe);
  perform compter_facettes(cabinet, 'category', array(
    select libelle from classement_categories where company_id = cabinet and noeud_id = document and recu_id is null
  ), signe);
  perform compter_facettes(cabinet, 'tag', array(
    select libelle from classement_etiquettes where company_id = cabinet and noeud_id = document and recu_id is null
  ), signe);
end $$;

drop function if exists suivre_facettes_du_document cascade;
create function suivre_facettes_du_document() returns trigger language plpgsql as $$
begin
  if tg_op <> 'INSERT' and old.deleted_at is null then
    perform compter_document(old.company_id, old.id, old.themes, -1);
  end if;
  if tg_op = 'DELETE' then return old; end if;
  if new.deleted_at is null then perform compter_document(new.company_id, new.id, new.themes, 1); end if;
  return new;
end $$;
create trigger facettes_ajout after insert on documents
  for each row when (cardinality(new.themes) > 0) execute function suivre_facettes_du_document();
create trigger facettes_changement after update of themes, deleted_at on documents
  for each row when ((old.themes, old.deleted_at) is distinct from (new.themes, new.deleted_at))
  execute function suivre_facettes_du_document();
-- Before, while its assignments still exist; when they go afterwards, they no longer belong to an active document.
create trigger facettes_retrait before delete on documents for each row execute function suivre_facettes_du_document();

-- The trigger's argument names the dimension. Only the assignments of active documents count.
drop function if exists suivre_facettes_du_classement cascade;
create function suivre_facettes_du_classement() returns trigger language plpgsql set enable_seqscan = off as $$
begin
  if tg_op <> 'DELETE' then
    perform compter_facettes(company_id, tg_argv[0], array_agg(libelle), 1) from apres
    where recu_id is null and (select deleted_at is null from documents where id = noeud_id) group by company_id;
  end if;
  if tg_op <> 'INSERT' then
    perform compter_facettes(company_id, tg_argv[0], array_agg(libelle), -1) from avant
    where recu_id is null and (select deleted_at is null from documents where id = noeud_id) group by company_id;
  end if;
  return null;
end $$;
create trigger facettes_ajout after insert on classement_categories
  referencing new table as apres execute function suivre_facettes_du_classement('category');
create trigger facettes_changement after update on classement_categories
  referencing old table as avant new table as apres execute function suivre_facettes_du_classement('category');
create trigger facettes_retrait after delete on classement_categories
  referencing old table as avant execute function suivre_facettes_du_classement('category');
create trigger facettes_ajout after insert on classement_etiquettes
  referencing new table as apres execute function suivre_facettes_du_classement('tag');
create trigger facettes_changement after update on classement_etiquettes
  referencing old table as avant new table as apres execute function suivre_facettes_du_classement('tag');
create trigger facettes_retrait after delete on classement_etiquettes
  referencing old table as avant execute function suivre_facettes_du_classement('tag');
