/** One part of the vocabulary, in a fixed order. If it exceeds the window, its first entries are returned. */
export type Collection = {
  /** The kind of label that its entries have. */
  concept_kind: string;
  max: number;
  /** `entry` holds the fields specific to this collection; $1 is the size of the window. */
  sql: string;
};

const WINDOW = 150;
const PROFILE_WINDOW = 1000;

const COMMON = `null as pack, '{}'::text[] as natures, '{}'::uuid[] as attributes, (count(*) over ())::integer as total`;

const PROFILE = `
  from profils_attributs as profil
  join types_attributs as attribut on attribut.id = profil.attribut_id
  join types_entites as nature on nature.id = profil.nature_id`;

export const ENTITY_TYPES: Collection = {
  concept_kind: 'entity_nature',
  max: WINDOW,
  sql: `select jsonb_build_object('id', id, 'code', code, 'description', description, 'is_system', is_system) as entry,
      id as concept_id, company_id, module_id, null as pack, array[code] as natures, '{}'::uuid[] as attributes,
      (count(*) over ())::integer as total
    from types_entites order by code, id limit $1`,
};

export const ATTRIBUTE_APPLICABILITY: Collection = {
  concept_kind: 'attribute_applicability',
  max: PROFILE_WINDOW,
  sql: `select jsonb_build_object('id', profil.id, 'attribute_id', attribut.id, 'attribute_code', attribut.code,
        'entity_type_id', nature.id, 'entity_type_code', nature.code, 'category_id', null, 'required', obligatoire,
        'position', ordre, 'condition_attribute_id', condition_attribut_id, 'condition_value', condition_valeur,
        'constraints', attribut.contraintes || profil.contraintes, 'value_list_id', referentiel_id,
        'field_type', type_champ) as entry,
      profil.id as concept_id, profil.company_id, null as module_id, pack, array[nature.code] as natures,
      '{}'::uuid[] as attributes, (count(*) over ())::integer as total
    ${PROFILE} order by nature.code, ordre, attribut.code, pack, profil.id limit $1`,
};

export const ATTRIBUTE_SYSTEM_RULES: Collection = {
  concept_kind: 'attribute',
  max: WINDOW,
  sql: `select jsonb_build_object('attribute_id', attribut.id, 'attribute_code', attribut.code,
        'required', bool_or(obligatoire), 'labels', attribut.labels,
        'format', max(coalesce(profil.contraintes ->> 'regex', attribut.contraintes ->> 'regex')),
        'hints', max(coalesce(profil.contraintes ->> 'aide', attribut.contraintes ->> 'aide'))) as entry,
      attribut.id as concept_id, profil.company_id, null as module_id, pack, '{}'::text[] as natures,
      array[attribut.id] as attributes, (count(*) over ())::integer as total
    ${PROFILE} where pack <> 'universel' group by attribut.id, pack, profil.company_id
    order by attribut.code, pack, attribut.id limit $1`,
};

export const VALUE_LISTS: Collection = {
  concept_kind: 'list',
  max: WINDOW,
  sql: `select jsonb_build_object('id', id, 'code', code, 'description', description) as entry,
      id as concept_id, company_id, null as module_id, null as pack, '{}'::text[] as natures,
      array(select id from types_attributs where referentiel_id = liste.id
        and id in (select attribut_id from profils_attributs) order by code) as attributes,
      (select jsonb_agg(jsonb_build_object('kind', 'table', 'table_id', id, 'table_code', code, 'table_label', label,
          'module_id', owner_module) order by code)
        from declared_tables where deleted_at is null and id in (
          select table_id from table_columns join types_attributs as attribut on attribut.id = attribute_id
          where referentiel_id = liste.id and table_columns.deprecated_at is null)) as own_tables,
      (count(*) over ())::integer as total
    from lists_referentiels as liste order by code, id limit $1`,
};

export const RELATIONSHIP_CATEGORIES: Collection = {
  concept_kind: 'relation_category',
  max: WINDOW,
  sql: `select jsonb_build_object('id', id, 'code', code, 'description', description, 'parent_id', parent_id) as entry,
      id as concept_id, company_id, null as module_id, ${COMMON}
    from categories_relations order by code, id limit $1`,
};

export const RELATIONSHIP_TYPES: Collection = {
  concept_kind: 'relation_forward',
  max: WINDOW,
  sql: `select jsonb_build_object('id', id, 'code', code, 'description', description, 'category_id', categorie_id) as entry,
      id as concept_id, company_id, module_id, ${COMMON}
    from types_relations order by code, id limit $1`,
};

export const RELATIONSHIP_APPLICABILITY: Collection = {
  concept_kind: 'relation_forward',
  max: WINDOW,
  sql: `select jsonb_build_object('id', lien.id, 'relationship_type_id', type.id, 'relationship_type_code', type.code,
        'source_entity_type_id', source.id, 'source_entity_type_code', source.code,
        'target_entity_type_id', cible.id, 'target_entity_type_code', cible.code) as entry,
      type.id as concept_id, lien.company_id, type.module_id, ${COMMON}
    from applicabilite_relations as lien join types_relations as type on type.id = type_id
    join types_entites as source on source.id = nature_source_id
    join types_entites as cible on cible.id = nature_cible_id
    order by type.code, source.code, cible.code, lien.id limit $1`,
};
