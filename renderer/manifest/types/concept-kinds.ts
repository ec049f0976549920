/** The kinds of concepts whose label a firm can replace by its own. */
export const VARIANT_CONCEPT_KINDS = [
  'attribute',
  'attribute_applicability',
  'list',
  'list_value',
  'relation_category',
  'classification_category',
  'declared_table',
] as const;
export type VariantConceptKind = (typeof VARIANT_CONCEPT_KINDS)[number];
