/*
 * Feeds values to the request and response schemas of the directory contracts and checks what they
 * refuse and what they return. Refusals come first: by message and path, then by one change to a
 * value that is accepted. The later tests cover trimming, defaults, the removal of duplicate ids,
 * fallbacks for bad fields and the agreement between a page and its total. Cases spread shared
 * constants into new objects, so no case alters the input of another.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import { AttributeProfileRequest } from './attribute-profile.ts';
import {
  DEDUPLICATABLE_NATURES,
  EntityCreateRequest,
  EntityDuplicatesRequest,
  EntitySearchRequest,
} from './entity-creation.ts';
import { GraphRequest, GraphResponse } from './entity-graph.ts';
import { FirmTableRowsRequest, GeneratedEntitiesRequest } from './entity-listing.ts';
import { LegalSystemChangeRequest, RevealSensitiveRequest, RevealSensitiveResponse } from './entity-records.ts';
import { ConceptLabelSetRequest, ConceptLabelsRequest, NameVariantManageRequest } from './natures-and-labels.ts';
import { NodePurgeRequest, NodeTrashRequest } from './node-lifecycle.ts';
import {
  AddressCandidate,
  AddressMatchRequest,
  ParcelMatchRequest,
  PublicNotice,
  PublicNoticesRequest,
} from './open-data.ts';
import {
  RelationApplicabilityRequest,
  RelationColumnRequest,
  RelationColumnResponse,
  RelationRow,
  RelationsReadRequest,
  RelationTargetsRequest,
} from './relation-reads.ts';
import { RelationApproveRequest, RelationPoseRequest, UndoReceiptResponse } from './relation-writes.ts';
import { VocabularyCatalogue } from './vocabulary-catalogue.ts';

/**
 * The letters in both ids matter: `toUpperCase()` gives another spelling of the same id, which two
 * of the tests below rely on.
 */
const ID = 'aaaaaaaa-1111-1111-1111-111111111111';
const OTHER_ID = 'bbbbbbbb-1111-1111-1111-111111111111';

/**
 * This payload is accepted as deep as it is. The first refusal below puts `[1]` in place of the 1,
 * which adds one level and takes it out of bounds.
 */
const ENTITY = { nature: 'personne_physique', chemin: 'creation', payload: { a: { b: { c: 1 } } } };
/**
 * Refused as it stands, because it says nothing of the row. The cases below also show that
 * `ligne_id` together with `nature_ligne` is refused, and so is a row id without a table.
 */
const FOR_ROW = { ressource: 'annuaire', table: 'personnes', terme: '' };
/**
 * Has no `operation`: each case adds one, and the operation decides which of `terme`, `cible_id`
 * and `limite` are allowed or required.
 */
const COLUMN = { ressource: 'annuaire', table: 'personnes' };
const READ = { ressource: 'annuaire', ligne_ids: [ID], tables: ['documents'] };
/**
 * `variant_id` must be present even when there is none: null is accepted, but undefined is refused
 * below. The start date is a real leap day, unlike the 2025-02-29 tested further down.
 */
const NAME = {
  action: 'add',
  node_id: ID,
  variant_id: null,
  variant: 'Durand & Fils',
  kind: 'former',
  language: 'fr',
  script: 'Latn',
  valid_from: '2024-02-29',
  valid_to: null,
};
/**
 * The revision is a text because 18 digits exceed what a JavaScript number holds exactly. It may
 * not start with a zero, so '01' is refused.
 */
const LABEL = {
  kind: 'attribute',
  source_id: ID,
  legal_system: 'ca-qc',
  language: 'fr-CA',
  label: 'Nom',
  gloss: null,
  machine_translated: false,
  expected_revision: '9'.repeat(18),
};
/**
 * The first window has no row to start after, and says so with two explicit nulls. Its limit of
 * 1000 is the highest accepted: 1001 is refused below.
 */
const FIRST_WINDOW = {
  natures: ['adresse'],
  codes: [],
  limit: 1000,
  after_updated_at: null,
  after_noeud_id: null,
};

/**
 * `item` gets the index, so a caller can make distinct values such as 't0' to 't16', or ignore it
 * and repeat one value.
 */
function many<T>(count: number, item: (index: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => item(index));
}

/**
 * `path` is left out when the issue concerns the value as a whole and not one field; the test then
 * expects an empty path.
 */
type Refusal = [message: string, schema: z.ZodType, value: unknown, path?: PropertyKey[]];

// Several rows come in groups that close in on one rule. For `RevealSensitiveRequest`, no form and
// two forms at once are both refused, and half of a form gets its own message. The term made of
// 'a', 5000 spaces and 'b' is refused although it has only two visible letters: the spaces between
// them count towards its length.
test.each<Refusal>([
  ['payload hors bornes', EntityCreateRequest, { ...ENTITY, payload: { a: { b: { c: [1] } } } }, ['payload']],
  ['Exactement une forme', RevealSensitiveRequest, {}],
  ['Exactement une forme', RevealSensitiveRequest, { ligne_id: ID, attribut_code: 'nir' }],
  ['La forme attribut exige noeud_id ET attribut_code.', RevealSensitiveRequest, { noeud_id: ID }],
  ['Valeur révélée hors borne.', RevealSensitiveResponse, { forme: 'attribut', valeur: 'x'.repeat(3999) }, ['valeur']],
  ['RELATIONS_CIBLES_MODE_INVALIDE: ', RelationTargetsRequest, { terme: '' }],
  ['RELATIONS_CIBLES_MODE_INVALIDE: ', RelationTargetsRequest, { type_code: 'associe', table: 'a', terme: '' }],
  ['RELATIONS_CIBLES_MODE_INVALIDE: ', RelationTargetsRequest, FOR_ROW],
  ['RELATIONS_CIBLES_MODE_INVALIDE: ', RelationTargetsRequest, { ...FOR_ROW, ligne_id: ID, nature_ligne: 'a' }],
  ['RELATIONS_CIBLES_MODE_INVALIDE: ', RelationTargetsRequest, { ...FOR_ROW, table: undefined, ligne_id: ID }],
  ['RELATIONS_TABLES_REQUISES: ', RelationsReadRequest, { ...READ, tables: undefined }, ['tables']],
  ['RELATIONS_TABLE_DUPLIQUEE: ', RelationsReadRequest, { ...READ, tables: ['a', 'a'] }, ['tables']],
  [
    'RELATIONS_SENS_SANS_TABLES: ',
    RelationsReadRequest,
    { ressource: 'documents', ligne_ids: [], sens: 'entrant' },
    ['sens'],
  ],
  ['RELATIONS_COLONNE_TERME_INVALIDE', RelationColumnRequest, { ...COLUMN, operation: 'tri', terme: 'a' }],
  ['RELATIONS_COLONNE_TERME_INVALIDE', RelationColumnRequest, { ...COLUMN, operation: 'contient' }],
  ['RELATIONS_COLONNE_TERME_INVALIDE', RelationColumnRequest, { ...COLUMN, operation: 'valeurs', terme: 'é' }],
  [
    'RELATIONS_COLONNE_TERME_INVALIDE',
    RelationColumnRequest,
    { ...COLUMN, operation: 'contient', terme: `a${' '.repeat(5000)}b` },
  ],
  ['RELATIONS_COLONNE_CIBLE_INVALIDE', RelationColumnRequest, { ...COLUMN, operation: 'lie_a' }],
  ['RELATIONS_COLONNE_CIBLE_INVALIDE', RelationColumnRequest, { ...COLUMN, operation: 'tri', cible_id: ID }],
  [
    'RELATIONS_COLONNE_LIMITE_INVALIDE',
    RelationColumnRequest,
    { ...COLUMN, operation: 'valeurs', terme: 'ab', limite: 51 },
  ],
  ['Un SIREN ne contient que', PublicNoticesRequest, { siren: '732 829 32A' }, ['siren']],
  ['Un code INSEE de commune', ParcelMatchRequest, { code_insee: '7505' }, ['code_insee']],
  ["Au moins une composante d'adresse", AddressMatchRequest, { voie: ' ' }],
  ['Un identifiant BAN est un UUID.', AddressCandidate.pick({ ban_id: true }), { ban_id: '75105_8909' }, ['ban_id']],
])('refuses with the one issue "%s", case %#', (message, schema, value, path = []) => {
  // `toMatchObject` compares the length of arrays too, so a second issue fails the case even if
  // the first one matches. Only a part of the message is compared, as several messages go on after
  // their code.
  expect(issues_of(schema, value)).toMatchObject([{ message: expect.stringContaining(message), path }]);
});

// Each row holds an accepted value and a change that breaks one rule. The change replaces whole
// top-level keys, so a nested list such as `identifiants` or `requests` is written out again in
// full. A key set to undefined stands for one that was left out.
test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['a nature without duplicates', EntitySearchRequest, { nature: DEDUPLICATABLE_NATURES[0] }, { nature: 'document' }],
  ['a blank key', EntityDuplicatesRequest, { nature: 'adresse' }, { cles: [{ cle: ' ', valeur: 'a' }] }],
  [
    'a country in lower case',
    EntityCreateRequest,
    { ...ENTITY, identifiants: [{ type_code: 'siren', valeur: '1', pays: 'FR' }] },
    { identifiants: [{ type_code: 'siren', valeur: '1', pays: 'fr' }] },
  ],
  [
    'a legal system in capitals',
    LegalSystemChangeRequest,
    { noeud_id: ID, system_code: 'ca-qc' },
    { system_code: 'FR' },
  ],
  ['no attribute codes', AttributeProfileRequest, { mode: 'attribute_ids', codes: ['nom'] }, { codes: [] }],
  [
    'a label whose source is no record',
    ConceptLabelsRequest,
    { language: 'fr', requests: [{ kind: 'legal_system', source_id: 'ca-qc', system: null }] },
    { requests: [{ kind: 'attribute', source_id: ID.toUpperCase(), system: null }] },
  ],
  ['a variant of a nature', ConceptLabelSetRequest, LABEL, { kind: 'entity_nature' }],
  ['a language tag with a region in lower case', ConceptLabelSetRequest, LABEL, { language: 'fr-ca' }],
  ['a revision with a leading zero', ConceptLabelSetRequest, LABEL, { expected_revision: '01' }],
  ['a name variant without its id', NameVariantManageRequest, NAME, { variant_id: undefined }],
  ['rows above the limit', GeneratedEntitiesRequest, FIRST_WINDOW, { limit: 1001 }],
  ['a first window without its null cursor', GeneratedEntitiesRequest, FIRST_WINDOW, { after_noeud_id: undefined }],
  [
    'a column code with a digit',
    FirmTableRowsRequest,
    { table_id: ID, field_codes: ['montant'], offset: 0 },
    { field_codes: ['montant_2'] },
  ],
  ['a date that does not exist', NodeTrashRequest, { noeud_id: ID }, { date_fin: '2025-02-29' }],
  [
    'a relation type in capitals',
    RelationPoseRequest,
    { type_code: 'fr.avocat_de', source_noeud_id: ID, target_noeud_id: OTHER_ID },
    { type_code: 'FR.avocat_de' },
  ],
  [
    'a graph that is too deep',
    GraphRequest,
    { projection: 'graph', root_noeud_id: null, depth: 3, max_nodes: 1000 },
    { depth: 4 },
  ],
  ['an undo that restored nothing', UndoReceiptResponse, { domain: 'relations', restaurees: 1 }, { restaurees: 0 }],
  [
    'ranks that miss a row',
    RelationColumnResponse,
    { operation: 'tri', lignes: [ID], rangs: [1], total: 1, tronque: false },
    { rangs: [] },
  ],
])('refuses %s', (_, schema, accepted, change) => {
  // Without this check, the issue counted next could come from the accepted value itself and not
  // from the change.
  expect(issues_of(schema, accepted)).toEqual([]);
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

// The last object lists just the fields that parsing alters or adds. Trimming touches the ends
// only: the SIREN keeps its '-' and '.', and 'É a' its inner space. The reason for the purge has
// 12 characters as given and 10 once trimmed.
test.each<[string, z.ZodType, value: object, change: object]>([
  ['a duplicate search', EntityDuplicatesRequest, { nature: 'adresse', nom: ' Durand ' }, { nom: 'Durand', cles: [] }],
  [
    'a relation applicability',
    RelationApplicabilityRequest,
    { nature_source: ' a ' },
    { nature_source: 'a', sens: 'sortant' },
  ],
  ['a removal', NodeTrashRequest, { noeud_id: ID }, { cascade: false }],
  ['a purge', NodePurgeRequest, { noeud_id: ID, motif: ' dix lettre ' }, { motif: 'dix lettre' }],
  ['a postal code', AddressMatchRequest, { code_postal: ' 75005' }, { code_postal: '75005' }],
  ['a SIREN', PublicNoticesRequest, { siren: '732-829.320 ' }, { siren: '732-829.320' }],
  ['a column filter', RelationColumnRequest, { ...COLUMN, operation: 'valeurs', terme: ' É a ' }, { terme: 'É a' }],
])('%s is sent trimmed and with its defaults', (_, schema, value, change) => {
  expect(schema.parse(value)).toEqual({ ...value, ...change });
});

// 'constructor' is a property that every plain object inherits. A lookup of the resource by name
// in such an object would find it, so it must be refused like an unknown name.
test('relations are read without tables only for documents and for a former name of the directory', () => {
  // An empty `ligne_ids` is valid, so the absence of `tables` alone decides which names remain.
  const accepted = ['documents', 'entites', 'annuaire', 'constructor'].filter(
    (ressource) => issues_of(RelationsReadRequest, { ressource, ligne_ids: [] }).length === 0,
  );
  expect(accepted).toEqual(['documents', 'entites']);
});

// The 17 table names differ, so the issue is about their number and not about duplicates. The 101
// ids are all the same, and still the number is what is refused. For a bad element, the path ends
// with its index.
test.each([
  [{ tables: many(17, (index) => `t${index}`) }, 'too_big', ['tables']],
  [{ tables: [] }, 'too_small', ['tables']],
  [{ tables: ['T'] }, 'invalid_format', ['tables', 0]],
  [{ ligne_ids: many(101, () => ID) }, 'too_big', ['ligne_ids']],
  [{ ligne_ids: ['x'] }, 'invalid_format', ['ligne_ids', 0]],
  [{ sens: 'dehors' }, 'invalid_value', ['sens']],
])('a refused read of relations says which field is wrong, and how: case %#', (change, code, path) => {
  expect(issues_of(RelationsReadRequest, { ...READ, ...change })).toMatchObject([{ code, path }]);
});

test('a decision counts the ids as given, and sends each one once', () => {
  // Four ids name two relations, because the spelling in capitals counts as the same id. They come
  // out in the order in which each first appears.
  const relation_ids = [OTHER_ID, ID, OTHER_ID.toUpperCase(), ID];
  expect(RelationApproveRequest.parse({ relation_ids })).toEqual({ relation_ids: [OTHER_ID, ID] });
  // Without its duplicates this list would hold a single id, but it is refused: the limit applies
  // before they are removed.
  expect(issues_of(RelationApproveRequest, { relation_ids: many(101, () => ID) })).toHaveLength(1);
});

test('a relation is approved and outgoing unless it says otherwise, and its long label is cut', () => {
  const row = { ligne_id: ID, type_code: 'associe', cible_id: OTHER_ID, cible_nature: 'adresse' };
  // A label of 300 characters is cut to 256 instead of being refused, so one long name can't make
  // the row unreadable. Absent optional fields come back as null or as their default, never as
  // missing keys.
  expect(RelationRow.parse({ ...row, cible_libelle: 'x'.repeat(300) })).toEqual({
    ...row,
    cible_libelle: 'x'.repeat(256),
    relation_id: null,
    status: 'approved',
    table_id: null,
    sens: 'sortant',
    type_libelle: null,
  });
});

test('a graph read answers the graph, the node of a document, or nothing', () => {
  const graph = { nodes: [{ id: ID, label: 'Durand' }], edges: [] };
  // The three answers have no field that tells them apart: an object is the graph, a bare id is
  // the node, and null means nothing was found.
  expect([graph, ID, null].map((answer) => GraphResponse.parse(answer))).toEqual([graph, ID, null]);
  // A request for 1000 nodes is accepted above; an answer with 1001 is not.
  expect(issues_of(GraphResponse, { ...graph, nodes: many(1001, () => ({})) })).not.toEqual([]);
});

test('a notice with an unsafe address or an unknown match is kept without them', () => {
  const notice = {
    id: 'A1',
    date_parution: null,
    famille: null,
    famille_code: null,
    type_avis: null,
    numero_annonce: 12,
    tribunal: null,
    commercant: null,
    ville: null,
    code_postal: null,
    texte: { contenu: 'Vente', source: 'bodacc', fiable: false, tronque: false },
  };
  // Parsing doesn't throw for these two fields but replaces their values: a `javascript:` address
  // becomes null, and the unknown 'oui' becomes 'non_verifiable'. The rest of the notice comes
  // back unchanged.
  expect(PublicNotice.parse({ ...notice, url: 'javascript:alert(1)', concordance_siren: 'oui' })).toEqual({
    ...notice,
    url: null,
    concordance_siren: 'non_verifiable',
  });
});

test('a page of the vocabulary must report correctly whether it is truncated', () => {
  const value_list = {
    id: ID,
    code: 'civilites',
    description: null,
    origin: 'system',
    legal_system: null,
    legal_system_label: null,
    label: 'Civilités',
    label_fallback: 'Civilités',
    declared_by: { kind: 'module', module_id: 'annuaire' },
    used_by: [{ kind: 'attribute', attribute_id: ID }],
  };
  // An empty page agrees with itself: no items out of a total of 0, hence not truncated.
  const none = { items: [], total: 0, truncated: false };
  // Only `value_lists` varies and the other pages are empty, so an issue found below comes from
  // that page.
  const catalogue = (value_lists: object) => ({
    entity_types: none,
    attribute_applicability: none,
    attribute_system_rules: none,
    value_lists,
    relationship_categories: none,
    relationship_types: none,
    relationship_applicability: none,
    fingerprint: 'a'.repeat(32),
  });
  // 150 items out of 200 leave 50 unseen, so `truncated` has to be true. The items all share one
  // id, which the schema accepts.
  const window = { items: many(150, () => value_list), total: 200, truncated: true };

  expect(issues_of(VocabularyCatalogue, catalogue(window))).toEqual([]);
  expect(issues_of(VocabularyCatalogue, catalogue({ ...window, truncated: false }))).toHaveLength(1);
  // 151 is still less than the total of 200, so `truncated` remains correct and the size of the
  // page is the one thing refused.
  expect(issues_of(VocabularyCatalogue, catalogue({ ...window, items: many(151, () => value_list) }))).toHaveLength(1);
  // `module_id` belongs to the kind 'module'; a value list declared by a firm may not carry it.
  // One item out of 200 is still a truncated page, so this is the only issue.
  const of_a_firm = { ...value_list, declared_by: { kind: 'firm', module_id: 'annuaire' } };
  expect(issues_of(VocabularyCatalogue, catalogue({ ...window, items: [of_a_firm] }))).toHaveLength(1);
});
