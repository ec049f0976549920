-- `mots` took "travaux", what a builder does, for the plural of "travail", what an employee does.
create or replace function mots(texte text) returns text language plpgsql immutable strict parallel safe as $$
begin
  texte := lower(public.unaccent('public.unaccent'::regdictionary, texte));
  texte := regexp_replace(texte, '\m(b|vitr|cor|em|soupir|vant)aux\M', '\1ail', 'g');
  texte := regexp_replace(texte, 'eaux\M', 'eau', 'g');
  texte := regexp_replace(texte, '(\w\w)aux\M', '\1al', 'g');
  return regexp_replace(texte, '(\w\w\w)[sx]\M', '\1', 'g');
end $$;

-- Its triggers may still write to tables of a former version. They are created again after the migrations.
drop function if exists changer_revision cascade;

-- What is stored with this word gets its terms anew. A title's other triggers have nothing to do.
update documents_chunks set content = content where entete || ' ' || content ~* '\mtravaux\M';
alter table documents disable trigger user;
update documents set title = title where title ~* '\mtravaux\M';
alter table documents enable trigger user;
update etiquettes set forme = btrim(regexp_replace(mots(label), '[^a-z0-9]+', ' ', 'g')) where label ~* '\mtravaux\M';
update seo_requetes set cle = md5(array_to_string(tsvector_to_array(termes(query)), ' ')) where query ~* '\mtravaux\M';
