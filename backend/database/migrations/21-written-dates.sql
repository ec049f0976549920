-- The terms of a passage or of a question, where a date reads the same however it is written: "01/03/2026",
-- "2026-03-01" and "1er mars 2026" all give "1 mars 2026". An article number stays one term: "L. 1234-5" and "L1234-5"
-- both give "1234x5". `mots` turns "mois" into the stop word "moi", so it is put back, and "mars" into "mar".
create or replace function termes(texte text) returns tsvector language plpgsql immutable strict parallel safe as $$
declare
  mois constant text[] :=
    '{janvier,fevrier,mar,avril,mai,juin,juillet,aout,septembre,octobre,novembre,decembre}';
begin
  texte := regexp_replace(public.mots(texte), '\mmoi\M', 'mois', 'g');
  if texte ~ '\d[-./]\d\d?[-./]\d' then
    texte := regexp_replace(texte, '\m(\d{4})-(\d\d)-(\d\d)\M', '\3/\2/\1', 'g');
    for rang in 1..12 loop
      texte := regexp_replace(texte, '\m(\d\d?)[-./]0?' || rang || '[-./](\d{4})\M', '\1 ' || mois[rang] || ' \2', 'g');
    end loop;
  end if;
  if texte ~ '0\d\s|1er\s' then
    texte := regexp_replace(texte, '\m0?([1-9])(er)?\s+(?=(' || array_to_string(mois, '|') || ')\M)', '\1 ', 'g');
  end if;
  texte := regexp_replace(texte, '(\d)[-./](?=\d)', '\1x', 'g');
  texte := regexp_replace(texte, '\m([lrd])(\d)', '\1 \2', 'g');
  return to_tsvector('pg_catalog.french', regexp_replace(texte, '[^[:alnum:]]+', ' ', 'g'));
end $$;

-- What is stored with a date in one of these forms gets its terms anew. A title's other triggers have nothing to do.
update documents_chunks set content = content
where entete || ' ' || content ~* '\d[-./]\d\d?[-./]\d|\m(0[1-9]|1er)\s+[[:alpha:]]';
alter table documents disable trigger user;
update documents set title = title where title ~* '\d[-./]\d\d?[-./]\d|\m(0[1-9]|1er)\s+[[:alpha:]]';
alter table documents enable trigger user;
