-- Everything that has a label, with its labels by language. A firm's override for `general_id` also applies here,
-- unless there is a more specific one. The view respects the caller's row-level security.
drop view if exists concepts cascade;
create view concepts with (security_invoker = true) as
  select 'entity_nature' as kind, id::text as source_id, labels ->> 'fr' as label, labels, null as general_id
  from types_entites
  union all select 'attribute', id::text, label, labels, null from types_attributs
  union all
    select 'attribute_applicability', profil.id::text, attribut.label, attribut.labels, attribut.id::text
    from profils_attributs as profil join types_attributs as attribut on attribut.id = profil.attribut_id
  union all select 'list', id::text, label, labels, null from lists_referentiels
  union all select 'list_value', id::text, label, labels, null from lists_valeurs
  union all select 'relation_category', id::text, labels ->> 'fr', labels, null from categories_relations
  union all
    select 'relation_forward', id::text, label_forward,
      (select coalesce(jsonb_object_agg(key, value -> 'forward'), '{}') from jsonb_each(labels)), null
    from types_relations
  union all
    select 'relation_reverse', id::text, label_reverse,
      (select coalesce(jsonb_object_agg(key, value -> 'reverse'), '{}') from jsonb_each(labels)), null
    from types_relations
  union all select 'classification_category', id::text, label, '{}', null from taxonomie_categories
  union all select 'classification_tag', id::text, label, '{}', null from etiquettes
  union all select 'declared_table', id::text, label, '{}', null from declared_tables
  union all select 'legal_system', code, labels ->> 'fr', labels, null from systemes_juridiques;
