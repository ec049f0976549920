-- `termes`, which also gives a number as a whole whose thousands are set apart: "28931,22" then finds "28 931,22" and
-- "28.931,22". Its groups stay terms of their own, because "facture 118 250 €" looks the same. Cents may follow a point.
create or replace function termes(texte text) returns tsvector language plpgsql immutable strict parallel safe as $$
declare
  mois constant text[] :=
    '{janvier,fevrier,mar,avril,mai,juin,juillet,aout,septembre,octobre,novembre,decembre}';
  abreges constant text[] := '{janv,fevr?,mar,avr,mai,juin,juil,aout,sept,oct,nov,dec}';
begin
  texte := regexp_replace(public.mots(texte), '\mmoi\M', 'mois', 'g');
  if texte ~ '\d[ .\u00a0\u2009\u202f]\d' then
    texte := regexp_replace(texte, '(\d{3})\.(\d\d)(?![-./]?\d)', '\1 \2', 'g');
    texte := regexp_replace(
      texte, '(?<![,.])\m(\d{1,3})[ .\u00a0\u2009\u202f](\d{3})(?:[ .\u00a0\u2009\u202f](\d{3}))?\M',
      '\1 \2 \3 \1\2\3', 'g'
    );
  end if;
  if texte ~ '\d[-./]\d\d?[-./]\d' then
    texte := regexp_replace(texte, '\m(\d{4})-(\d\d)-(\d\d)\M', '\3/\2/\1', 'g');
    texte := regexp_replace(texte, '\m(\d\d?/\d\d?/)([0-6]\d)\M', '\120\2', 'g');
    texte := regexp_replace(texte, '\m(\d\d?/\d\d?/)([7-9]\d)\M', '\119\2', 'g');
    for rang in 1..12 loop
      texte := regexp_replace(texte, '\m(\d\d?)[-./]0?' || rang || '[-./](\d{4})\M', '\1 ' || mois[rang] || ' \2', 'g');
    end loop;
  end if;
  if texte ~ ('\m(' || array_to_string(abreges, '|') || ')\M[^[:alnum:]]+\d{4}\M') then
    for rang in 1..12 loop
      texte := regexp_replace(texte, '\m' || abreges[rang] || '\M[^[:alnum:]]+(?=\d{4}\M)', mois[rang] || ' ', 'g');
    end loop;
  end if;
  if texte ~ '0\d\s|1er\s' then
    texte := regexp_replace(texte, '\m0?([1-9])(er)?\s+(?=(' || array_to_string(mois, '|') || ')\M)', '\1 ', 'g');
  end if;
  texte := regexp_replace(texte, '(\d)[-./](?=\d)', '\1x', 'g');
  texte := regexp_replace(texte, '\m([lrd])(\d)', '\1 \2', 'g');
  return to_tsvector('pg_catalog.french', regexp_replace(texte, '[^[:alnum:]]+', ' ', 'g'));
end $$;

-- What is stored with such a number gets its terms anew. A title's other triggers have nothing to do.
update documents_chunks set content = content
where entete || ' ' || content ~ '\d[ .\u00a0\u2009\u202f]\d{3}\M|\d{3}\.\d\d\M';
alter table documents disable trigger user;
update documents set title = title where title ~ '\d[ .\u00a0\u2009\u202f]\d{3}\M|\d{3}\.\d\d\M';
alter table documents enable trigger user;
update seo_requetes set cle = md5(array_to_string(tsvector_to_array(termes(query)), ' '))
where query ~ '\d[ .\u00a0\u2009\u202f]\d{3}\M|\d{3}\.\d\d\M';
