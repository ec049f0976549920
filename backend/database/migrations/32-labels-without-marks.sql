-- A label that is sent loses the marks that turn the reading direction, which names copied from a telephone often hold.
-- Stored ones lose theirs too: nothing could be filed under such a category, and its tags stood twice. One that would
-- then have a namesake stays as it is.

-- Its triggers may still write to tables of a former version. They are created again after the migrations.
drop function if exists changer_revision cascade;

do $$
declare
  marks constant text := '[\u200e\u200f\u202a-\u202e\u2066-\u2069]';
begin
  update taxonomie_categories as category set label = plain
  from (
    select id, plain, row_number() over (partition by company_id, lower(plain) order by label <> plain, id) as place
    from taxonomie_categories, btrim(regexp_replace(label, marks, '', 'g')) as plain
  ) as tidied
  where tidied.id = category.id and place = 1 and plain not in (label, '');

  update etiquettes as tag set label = plain, label_norm = lower(plain)
  from (
    select id, plain, row_number() over (partition by company_id, lower(plain) order by label <> plain, id) as place
    from etiquettes, btrim(regexp_replace(label, marks, '', 'g')) as plain
  ) as tidied
  where tidied.id = tag.id and place = 1 and plain not in (label, '');

  update classement_categories set libelle = btrim(regexp_replace(libelle, marks, '', 'g')) where libelle ~ marks;
  update classement_etiquettes set libelle = btrim(regexp_replace(libelle, marks, '', 'g')) where libelle ~ marks;
  -- Views name categories and tags by label.
  update ui_views set config = regexp_replace(config::text, marks, '', 'g')::jsonb where config::text ~ marks;
end $$;
