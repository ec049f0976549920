-- Keeps what the word search reads in step with the passages: their `entete`, and the firm's `frequences`.

-- The title stands three times, so that it weighs more than a word of the text.
drop function if exists entete_du_passage;
create function entete_du_passage(titre text, chemin text[]) returns text language sql immutable as
  $$ select array_to_string(array[titre, titre, titre] || chemin, ' ') $$;

drop function if exists ecrire_entete cascade;
create function ecrire_entete() returns trigger language plpgsql as $$
begin
  new.entete := entete_du_passage((select title from documents where id = new.document_id), new.heading_path);
  return new;
end $$;
create trigger entete before insert on documents_chunks for each row execute function ecrire_entete();

drop function if exists renommer_passages cascade;
create function renommer_passages() returns trigger language plpgsql as $$
begin
  update documents_chunks set entete = entete_du_passage(new.title, heading_path)
  where company_id = new.company_id and document_id = new.id;
  return new;
end $$;
create trigger titre_des_passages after update of title on documents
  for each row when (old.title is distinct from new.title) execute function renommer_passages();

-- Counts passages in (`signe` 1) or out (-1). A term that no passage holds any more is forgotten.
drop function if exists compter_termes;
create function compter_termes(cabinet uuid, passages_comptes tsvector[], signe integer) returns void
language plpgsql set enable_seqscan = off set jit = off as $$
declare
  epuises text[];
begin
  -- The passages of a firm that is being deleted must not write its rows back.
  if not exists (select from companies where id = cabinet) then return; end if;
  with compte as (
    insert into frequences (company_id, terme, passages)
    select cabinet, mot, signe * count(*)
    from unnest(passages_comptes) as passage, unnest(tsvector_to_array(passage) || ''::text) as mot group by mot
    on conflict (company_id, terme) do update set passages = frequences.passages + excluded.passages
    returning terme, passages
  )
  select array_agg(terme) into epuises from compte where passages <= 0;
  if epuises is not null then delete from frequences where company_id = cabinet and terme = any (epuises); end if;
end $$;

drop function if exists suivre_frequences cascade;
create function suivre_frequences() returns trigger language plpgsql as $$
begin
  -- Most updates write a date or a vector, and change no term.
  if tg_op = 'UPDATE' then
    if not exists (select id, recherche::text from apres except select id, recherche::text from avant) then
      return null;
    end if;
  end if;
  if tg_op <> 'DELETE' then
    perform compter_termes(company_id, array_agg(recherche), 1) from apres group by company_id;
  end if;
  if tg_op <> 'INSERT' then
    perform compter_termes(company_id, array_agg(recherche), -1) from avant group by company_id;
  end if;
  return null;
end $$;
create trigger frequences_ajout after insert on documents_chunks
  referencing new table as apres execute function suivre_frequences();
create trigger frequences_changement after update on documents_chunks
  referencing old table as avant new table as apres execute function suivre_frequences();
create trigger frequences_retrait after delete on documents_chunks
  referencing old table as avant execute function suivre_frequences();
