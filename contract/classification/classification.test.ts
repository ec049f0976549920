/*
 * Checks the classification schemas directly, without any server. Three tables cover refusals with
 * their exact message, refusals made by changing one accepted value, and the tidying and defaults
 * applied by parsing. Single tests then cover unions and optional fields. The sample values below
 * are shared and spread into new objects, so no case alters another's input.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import {
  AssignmentRefuseRequest,
  ClassificationAssignRequest,
  ClassificationLimitsResponse,
  ClassificationListRequest,
  ClassificationReplaceRequest,
  ClassificationValue,
} from './assignments.ts';
import {
  CategoryCreateRequest,
  CategoryDeleteRequest,
  CategoryLinkRequest,
  CategoryUpdateRequest,
  TaxonomyCatalogResponse,
} from './categories.ts';
import {
  EquivalenceListRequest,
  TagFusionRequest,
  TagMergeProposeRequest,
  TagMergeRejectRequest,
} from './tag-merges.ts';

const ID = 'aaaaaaaa-1111-1111-1111-111111111111';
const OTHER_ID = 'bbbbbbbb-1111-1111-1111-111111111111';

const CATEGORY = { label: 'Baux', description: '' };
/**
 * Serves as a catalogue row; its empty dates pass because the record schema asks only for strings.
 */
const CATEGORY_ROW = { ...CATEGORY, id: ID, company_id: ID, source: 'cabinet', created_at: '', updated_at: '' };
const LINK_ROW = { id: ID, company_id: ID, parent_id: ID, child_id: OTHER_ID, created_at: '' };
const ASSIGNED = { ressource: { document_id: ID }, classement: 'categories', categories: [{ id: ID }] };
/**
 * Valid as it stands, with a fingerprint of 32 lower-case characters; a later case changes only
 * their capitals.
 */
const MERGE = { mode: 'fusionner', source_id: ID, cible_id: OTHER_ID, motif: 'Doublon', empreinte: 'a'.repeat(32) };
const PROPOSAL = { source_tag_id: ID, target_tag_id: OTHER_ID };

/**
 * `path` is left out when the issue belongs to the whole object and not to one field.
 */
type Refusal = [message: string, schema: z.ZodType, value: unknown, path?: PropertyKey[]];

// Some rows pin down an order of steps. The tab at the end of "Baux" must be seen before trimming
// removes it. The justification of 6,002 characters would shrink to "a b" if blanks were collapsed
// before the length check, so its refusal shows that the raw text is limited. The upper-case id
// shows that two ids differing only in case count as the same.
test.each<Refusal>([
  ['Caractère de contrôle interdit', CategoryCreateRequest, { ...CATEGORY, label: 'Baux\t' }, ['label']],
  ['Caractère de contrôle interdit', CategoryCreateRequest, { ...CATEGORY, description: 'a\u0085b' }, ['description']],
  ['Valeurs de classement absentes ou incompatibles', ClassificationAssignRequest, { ...ASSIGNED, etiquettes: [] }],
  [
    'Valeurs de classement absentes ou incompatibles',
    ClassificationAssignRequest,
    { ...ASSIGNED, classement: 'etiquettes', categories: undefined, etiquettes: [] },
  ],
  [
    'Une seule forme de ressource est admise',
    ClassificationListRequest,
    { ressource: { noeud_id: ID }, ressources: [{ document_id: ID }] },
  ],
  ['Au moins un axe doit être fourni', ClassificationReplaceRequest, { document_id: ID }],
  [
    'Une seule ressource doit être fournie',
    ClassificationReplaceRequest,
    { document_id: ID, noeud_id: ID, etiquettes: [] },
  ],
  [
    'Caractère invisible ou de contrôle interdit',
    TagMergeProposeRequest,
    { ...PROPOSAL, justification: ' \u200b ' },
    ['justification'],
  ],
  [
    'Too big: expected string to have <=5000 characters',
    TagMergeProposeRequest,
    { ...PROPOSAL, justification: `a${' '.repeat(6000)}b` },
    ['justification'],
  ],
  [
    'Caractère invisible ou de contrôle interdit',
    TagMergeRejectRequest,
    { proposal_id: ID, reason: 'a\u{e0041}' },
    ['reason'],
  ],
  [
    'Source et cible distinctes requises',
    TagFusionRequest,
    { mode: 'apercu', source_id: ID, cible_id: ID.toUpperCase() },
    ['cible_id'],
  ],
])('refuses with the one issue "%s", case %#', (message, schema, value, path = []) => {
  // Matching against an array of one element also fixes the number of issues, so a second
  // complaint about the same value fails the test. Other properties of the issue, such as its
  // code, are ignored.
  expect(issues_of(schema, value)).toMatchObject([{ message, path }]);
});

// Each row holds an accepted value and the change that spoils it. A key set to undefined in the
// change overrides the accepted one, which is how the update loses its only field.
test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['a blank category', CategoryCreateRequest, CATEGORY, { label: '  ' }],
  ['an update of nothing', CategoryUpdateRequest, { category_id: ID, description: '' }, { description: undefined }],
  [
    'a deletion that is not confirmed',
    CategoryDeleteRequest,
    { category_id: ID, reattach_to_id: null, confirmation: 'SUPPRIMER' },
    { confirmation: 'supprimer' },
  ],
  ['a category under itself', CategoryLinkRequest, { parent_id: ID, child_id: OTHER_ID }, { child_id: ID }],
  [
    'the same assignment twice',
    AssignmentRefuseRequest,
    { classement: 'etiquettes', assignation_ids: [ID, OTHER_ID] },
    { assignation_ids: [ID, ID] },
  ],
  ['a resource of two kinds', ClassificationAssignRequest, ASSIGNED, { ressource: { document_id: ID, ligne_id: ID } }],
  ['a fingerprint in capitals', TagFusionRequest, MERGE, { empreinte: 'A'.repeat(32) }],
])('refuses %s', (_, schema, accepted, change) => {
  // Proves the starting value valid, so the refusal on the next line can come only from the
  // change.
  expect(issues_of(schema, accepted)).toEqual([]);
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

// The change lists only what parsing alters or adds; everything else must come out as it went in.
// The category label has 122 characters with its outer spaces and 120 without, exactly the
// maximum, so it passes only if trimmed before being measured.
test.each<[string, z.ZodType, value: object, change: object]>([
  ['a category', CategoryCreateRequest, { ...CATEGORY, label: ` ${'b'.repeat(120)} ` }, { label: 'b'.repeat(120) }],
  ['a list', ClassificationListRequest, {}, { limite: 50 }],
  [
    'a replacement',
    ClassificationReplaceRequest,
    { ligne_id: ID, categories: null, etiquettes: [' Bail '] },
    { etiquettes: ['Bail'] },
  ],
  ['a page of aliases', EquivalenceListRequest, {}, { page: 0 }],
  ['a merge', TagFusionRequest, MERGE, { retenir_equivalence: true }],
  ['a proposal', TagMergeProposeRequest, { ...PROPOSAL, justification: ' a   b ' }, { justification: 'a b' }],
])('%s is sent tidied and with its defaults', (_, schema, value, change) => {
  // The null `categories` of the replacement must survive as null, since `toEqual` tells null from
  // a missing key.
  expect(schema.parse(value)).toEqual({ ...value, ...change });
});

test('a window of the catalogue holds categories or links, never both', () => {
  // The mixed array fails because the union is between two arrays, not between two kinds of row:
  // each branch meets one row it cannot accept.
  const accepted = [[], [CATEGORY_ROW], [LINK_ROW], [CATEGORY_ROW, LINK_ROW]].map(
    (rows) => TaxonomyCatalogResponse.safeParse(rows).success,
  );
  expect(accepted).toEqual([true, true, true, false]);
});

test('a cap or a count is a whole number, perhaps written as a text', () => {
  // `filter` keeps the accepted answers unconverted, so '12' stays a string next to the number 12.
  // The empty string drops out because the pattern needs at least one digit.
  const accepted = [0, 12, '12', -1, 1.5, '-1', '1.5', ''].filter(
    (answer) => ClassificationLimitsResponse.safeParse(answer).success,
  );
  expect(accepted).toEqual([0, 12, '12']);
});

test('a listed value may lack all that only an approval needs', () => {
  const value = { classement: 'etiquettes', valeur_id: ID, libelle: 'Bail' };
  const approved = {
    ...value,
    ressource: { ligne_id: ID },
    approuvee_par: ID,
    approuvee_le: '2026-01-31T10:00:00.123456+00:00',
  };
  // `parse` throws on a refusal, so this shows both that the values are accepted and that they
  // return unchanged, including the microseconds and offset of the timestamp.
  expect([value, approved].map((listed) => ClassificationValue.parse(listed))).toEqual([value, approved]);
});
