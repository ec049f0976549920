-- A tag without accents, case, punctuation and plural endings: tags that share this form are nearly the same word.
-- Changing it means filling `etiquettes.forme` again.
drop function if exists forme_etiquette;
create function forme_etiquette(label text) returns text language sql immutable strict parallel safe as $$
  select coalesce(nullif(btrim(regexp_replace(mots(label), '[^a-z0-9]+', ' ', 'g')), ''), lower(label))
$$;
