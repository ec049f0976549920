-- What every later file builds on: extensions, roles, who is asking, and how words are compared.

create extension if not exists vector;
create extension if not exists pg_trgm;
create extension if not exists unaccent;

-- Requests never run as the owner: "authenticated" reads over REST, "zelu_writer" serves all operations.
create role authenticated nologin;
create role zelu_writer nologin;

create schema auth;
grant usage on schema auth to authenticated, zelu_writer;

-- Set at the beginning of each transaction from the access token, never from the request.
create function auth.company() returns uuid language sql stable as
  $$ select nullif(current_setting('app.company', true), '')::uuid $$;
create function auth.uid() returns uuid language sql stable as
  $$ select nullif(current_setting('app.user', true), '')::uuid $$;
create function auth.canal() returns text language sql stable as
  $$ select nullif(current_setting('app.canal', true), '') $$;

create function touch_updated_at() returns trigger language plpgsql as $$
begin
  new.updated_at := now();
  return new;
end $$;

-- Text as it is indexed and searched: without case and accents, in the singular. The French dictionary alone takes
-- "loyer" and "loyers" for two words. Changing this function means filling `documents_chunks.recherche` again.
create function mots(texte text) returns text language plpgsql immutable strict parallel safe as $$
begin
  texte := lower(unaccent('unaccent'::regdictionary, texte));
  texte := regexp_replace(texte, '\m(b|trav|vitr|cor|em|soupir|vant)aux\M', '\1ail', 'g');
  texte := regexp_replace(texte, 'eaux\M', 'eau', 'g');
  texte := regexp_replace(texte, '(\w\w)aux\M', '\1al', 'g');
  return regexp_replace(texte, '(\w\w\w)[sx]\M', '\1', 'g');
end $$;
