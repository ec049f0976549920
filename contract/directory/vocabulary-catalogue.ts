/*
 * Defines the request and the answer of the `graph-contract/describe` call, which lists the
 * vocabulary of an entity graph. A caller sends a language and gets seven collections and a
 * fingerprint. Each collection wraps one entry schema in a window that caps its length and says
 * whether entries were left out. The entry schemas all extend one base, so origin, labels and
 * usage read the same way in every collection.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { FINGERPRINT, UUID } from '#contract/kit/text-patterns.ts';
import { VocabularyLanguage } from './natures-and-labels.ts';

/**
 * Module ids and table codes use this; labels and the entries' own codes are plain strings, so an
 * empty one passes there.
 */
const NOT_EMPTY = text({ min: 1 });
/**
 * The key may be absent and null passes too, so a reader has to narrow the value before using it.
 */
const ANY_VALUE = z.unknown().optional();
/**
 * Null passes but a missing key doesn't: "none" has to be sent as an explicit null.
 */
const TEXT_OR_NULL = z.string().nullable();

/** The base contract of the platform, one of its modules, or the firm. */
export const CatalogueDeclaredBy = z.discriminatedUnion('kind', [
  closed(() => ({ kind: z.literal('base_contract'), module_id: z.null() })),
  closed(() => ({ kind: z.literal('module'), module_id: NOT_EMPTY })),
  closed(() => ({ kind: z.literal('firm'), module_id: z.null() })),
]);
export type CatalogueDeclaredBy = z.infer<typeof CatalogueDeclaredBy>;

export const CatalogueUsedBy = z.discriminatedUnion('kind', [
  closed(() => ({ kind: z.literal('module'), module_id: NOT_EMPTY })),
  closed(() => ({
    kind: z.literal('table'),
    table_id: UUID,
    table_code: NOT_EMPTY,
    table_label: TEXT_OR_NULL,
    module_id: NOT_EMPTY,
  })),
  closed(() => ({ kind: z.literal('attribute'), attribute_id: UUID })),
]);
export type CatalogueUsedBy = z.infer<typeof CatalogueUsedBy>;

/**
 * A field added here becomes part of all seven collections at once.
 */
export const CatalogueEntryBase = closed(() => ({
  origin: z.enum(['system', 'firm']),
  legal_system: TEXT_OR_NULL,
  legal_system_label: TEXT_OR_NULL,
  /** In the language asked for. */
  label: z.string(),
  label_fallback: z.string(),
  declared_by: CatalogueDeclaredBy,
  used_by: z.array(CatalogueUsedBy),
}));
export type CatalogueEntryBase = z.infer<typeof CatalogueEntryBase>;

export const CatalogueEntityType = CatalogueEntryBase.extend({
  id: UUID,
  code: z.string(),
  description: TEXT_OR_NULL,
  is_system: z.boolean(),
});
export type CatalogueEntityType = z.infer<typeof CatalogueEntityType>;

/** An attribute that the entities of a type have. */
export const CatalogueAttributeApplicability = CatalogueEntryBase.extend({
  id: UUID,
  attribute_id: UUID,
  attribute_code: z.string(),
  entity_type_id: UUID,
  entity_type_code: z.string(),
  category_id: UUID.nullable(),
  required: z.boolean(),
  position: z.int(),
  condition_attribute_id: UUID.nullable(),
  condition_value: ANY_VALUE,
  constraints: ANY_VALUE,
  value_list_id: UUID.nullable(),
  field_type: z.string(),
});
export type CatalogueAttributeApplicability = z.infer<typeof CatalogueAttributeApplicability>;

/** What a legal system changes about an attribute. */
export const CatalogueAttributeSystemRule = CatalogueEntryBase.extend({
  attribute_id: UUID,
  attribute_code: z.string(),
  required: z.boolean().nullable(),
  format: ANY_VALUE,
  hints: ANY_VALUE,
  labels: ANY_VALUE,
});
/**
 * `required` has three states here: code that tests only for falsiness would treat null like
 * false.
 */
export type CatalogueAttributeSystemRule = z.infer<typeof CatalogueAttributeSystemRule>;

export const CatalogueValueList = CatalogueEntryBase.extend({ id: UUID, code: z.string(), description: TEXT_OR_NULL });
export type CatalogueValueList = z.infer<typeof CatalogueValueList>;

/**
 * A null `parent_id` marks an entry without a parent. In a truncated window the parent may be
 * among the entries left out, so code that builds a tree must cope with an id it can't find.
 */
export const CatalogueRelationshipCategory = CatalogueEntryBase.extend({
  id: UUID,
  code: z.string(),
  description: TEXT_OR_NULL,
  parent_id: UUID.nullable(),
});
export type CatalogueRelationshipCategory = z.infer<typeof CatalogueRelationshipCategory>;

export const CatalogueRelationshipType = CatalogueEntryBase.extend({
  id: UUID,
  code: z.string(),
  description: TEXT_OR_NULL,
  category_id: UUID.nullable(),
  label_reverse: TEXT_OR_NULL,
  label_reverse_fallback: z.string(),
});
export type CatalogueRelationshipType = z.infer<typeof CatalogueRelationshipType>;

/** Which entity types a relationship type can link. */
export const CatalogueRelationshipApplicability = CatalogueEntryBase.extend({
  id: UUID,
  relationship_type_id: UUID,
  relationship_type_code: z.string(),
  source_entity_type_id: UUID,
  source_entity_type_code: z.string(),
  target_entity_type_id: UUID,
  target_entity_type_code: z.string(),
});
/**
 * Both ends carry their code beside their id, so a link can be read without looking the types up
 * in `entity_types`, whose window may be cut.
 */
export type CatalogueRelationshipApplicability = z.infer<typeof CatalogueRelationshipApplicability>;

/** The first entries of a collection; `truncated` says whether `total` counts more of them. */
function CatalogueWindow<T extends z.ZodType>(entry: T, max = 150) {
  // The comparison `>` binds before `===`, so the flag must equal the result of `total >
  // items.length`. With 150 items, a total of 180 requires true and a total of 150 requires false;
  // an empty collection with total 0 requires false.
  return with_rules(
    closed(() => ({ items: z.array(entry).max(max), total: COUNT, truncated: z.boolean() })),
    [{ holds: ({ items, total, truncated }) => truncated === total > items.length }],
  );
}

/**
 * There is no page or offset: entries beyond a window can't be asked for through this call.
 */
export const VocabularyCatalogueRequest = closed(() => ({ language: VocabularyLanguage }));
export type VocabularyCatalogueRequest = z.infer<typeof VocabularyCatalogueRequest>;

/** The whole vocabulary of the firm's entity graph. */
export const VocabularyCatalogue = closed(() => ({
  entity_types: CatalogueWindow(CatalogueEntityType),
  attribute_applicability: CatalogueWindow(CatalogueAttributeApplicability, 1000),
  attribute_system_rules: CatalogueWindow(CatalogueAttributeSystemRule),
  value_lists: CatalogueWindow(CatalogueValueList),
  relationship_categories: CatalogueWindow(CatalogueRelationshipCategory),
  relationship_types: CatalogueWindow(CatalogueRelationshipType),
  relationship_applicability: CatalogueWindow(CatalogueRelationshipApplicability),
  /** Changes with the vocabulary. */
  fingerprint: FINGERPRINT,
}));
/**
 * Each window is cut on its own, at 1000 entries for `attribute_applicability` and 150 for the
 * others. Check the `truncated` of the collection concerned before taking an id that isn't listed
 * as unknown.
 */
export type VocabularyCatalogue = z.infer<typeof VocabularyCatalogue>;

export const VOCABULARY_CATALOGUE_CALL = define_call({
  path: 'graph-contract/describe',
  request: VocabularyCatalogueRequest,
  response: VocabularyCatalogue,
});
