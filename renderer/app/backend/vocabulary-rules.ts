/** The version of the identifiers that this build uses. */
export const VOCABULARY_VERSION = '31-1.2';

/** The sets of changed identifiers that this build can translate. */
export const VOCABULARY_STORIES = ['31-5', '31-6'] as const;
/**
 * Tying the type to the list means that `STORY_OF_SPACE` can only name a story listed above.
 */
type VocabularyStory = (typeof VOCABULARY_STORIES)[number];

/**
 * The names have to match the `espace` of the published rows exactly; `build_vocabulary_maps`
 * passes over a row whose space is not in the list it is given.
 */
export const VOCABULARY_SPACES = [
  'attribute',
  'entity_type',
  'module',
  'node_status',
  'process_id',
  'provenance',
  'relation_type',
  'value_list',
  'view_scope',
] as const;
/**
 * Since `STORY_OF_SPACE` is a record over this type, a space added to the list does not compile
 * until it has a story there.
 */
export type VocabularySpace = (typeof VOCABULARY_SPACES)[number];

/** One changed identifier, as the back end publishes it: `ancien` is this build's, `nouveau` the back end's. */
export type CorrespondenceRow = { espace: string; ancien: string; nouveau: string; story: string };

/** The one-to-one maps of an identifier space, in both directions. No identifier appears on both sides. */
export type SpaceMaps = { to_server: Map<string, string>; to_build: Map<string, string> };
/**
 * A space is missing here until one of its rows has been accepted, so readers must allow for
 * undefined, as `rules_for_surface` does with `?.`.
 */
export type VocabularyMaps = Partial<Record<VocabularySpace, SpaceMaps>>;

/**
 * A request goes from this build's names to the back end's, a response the other way. The
 * direction therefore also decides which of the two maps applies.
 */
export type RuleDirection = 'request' | 'response';

/** Only texts that begin with `prefix` are translated, after it; `when` requires a value in a sibling field. */
type RuleLimits = { prefix?: string; when?: { field: string; equals_any: readonly string[] } };

/** `path` is a dotted path into a JSON body; the other two targets are in the query string of a table. */
type RuleTarget =
  | { path: readonly string[]; filter?: undefined; json_keys?: undefined }
  | { path?: undefined; filter: string; json_keys?: undefined }
  | { path?: undefined; filter?: undefined; json_keys: string };

/**
 * The three targets exclude one another through their undefined fields, so code that finds `path`
 * set can rely on the other two being absent.
 */
type SurfaceRule = { space: VocabularySpace; direction: RuleDirection | 'both' } & RuleTarget & RuleLimits;

/** Where the identifiers of one space appear in the calls of one surface. */
export type VocabularyRule = SurfaceRule & { surface: string; lot: VocabularyStory };

/**
 * Segments of a path: a name, "[]" each element, "name[]" each element under a name, "name*" the same through nested
 * children, "{}" the keys of an object. On tables a path starts at the row.
 */
const RULES_BY_SURFACE: Record<string, SurfaceRule[]> = {
  'fn:documents-read/activity': [path('module', 'response', '[].module')],
  'fn:documents-read/pipeline-logs': [path('process_id', 'response', '[].process_id')],
  'fn:entites/attribute-profile': [
    path('attribute', 'request', 'codes[]'),
    path('attribute', 'response', 'codes[]'),
    path('attribute', 'response', 'lignes[].attribut_code'),
    path('attribute', 'response', 'lignes[].code'),
    path('attribute', 'response', 'lignes[].condition_attribut_code'),
    path('entity_type', 'request', 'nature_code'),
    path('value_list', 'response', 'lignes[].referentiel'),
  ],
  'fn:entites/creer': [
    path('attribute', 'request', 'payload.{}'),
    path('entity_type', 'both', 'nature'),
    path('node_status', 'response', 'statut'),
    path('provenance', 'response', 'provenance'),
  ],
  'fn:entites/natures': [
    path('entity_type', 'response', 'dictionary[].code'),
    path('entity_type', 'response', 'tables[].natures[].code'),
    path('module', 'response', 'tables[].module_id'),
  ],
  'fn:entites/rechercher': [
    path('entity_type', 'request', 'nature'),
    path('entity_type', 'response', 'resultats[].nature'),
    path('node_status', 'response', 'resultats[].statut'),
  ],
  'fn:graph-contract/describe': [
    path('attribute', 'response', 'attribute_applicability.items[].attribute_code'),
    path('attribute', 'response', 'attribute_system_rules.items[].attribute_code'),
    path('entity_type', 'response', 'attribute_applicability.items[].entity_type_code'),
    path('entity_type', 'response', 'entity_types.items[].code'),
    path('entity_type', 'response', 'relationship_applicability.items[].source_entity_type_code'),
    path('entity_type', 'response', 'relationship_applicability.items[].target_entity_type_code'),
    path('module', 'response', 'attribute_applicability.items[].declared_by.module_id'),
    path('module', 'response', 'attribute_applicability.items[].used_by[].module_id'),
    path('module', 'response', 'attribute_system_rules.items[].declared_by.module_id'),
    path('module', 'response', 'attribute_system_rules.items[].used_by[].module_id'),
    path('module', 'response', 'entity_types.items[].declared_by.module_id'),
    path('module', 'response', 'entity_types.items[].used_by[].module_id'),
    path('module', 'response', 'relationship_applicability.items[].declared_by.module_id'),
    path('module', 'response', 'relationship_applicability.items[].used_by[].module_id'),
    path('module', 'response', 'relationship_categories.items[].declared_by.module_id'),
    path('module', 'response', 'relationship_categories.items[].used_by[].module_id'),
    path('module', 'response', 'relationship_types.items[].declared_by.module_id'),
    path('module', 'response', 'relationship_types.items[].used_by[].module_id'),
    path('module', 'response', 'value_lists.items[].declared_by.module_id'),
    path('module', 'response', 'value_lists.items[].used_by[].module_id'),
    path('relation_type', 'response', 'relationship_applicability.items[].relationship_type_code'),
    path('relation_type', 'response', 'relationship_types.items[].code'),
    path('value_list', 'response', 'value_lists.items[].code'),
  ],
  'fn:notebook/generated-entities': [
    path('attribute', 'request', 'codes[]'),
    path('attribute', 'response', '[].attributs.{}'),
    path('entity_type', 'request', 'natures[]'),
    path('entity_type', 'response', '[].nature'),
    path('node_status', 'response', '[].statut'),
  ],
  'fn:pipeline-plan': [path('process_id', 'response', 'processus[].process_id')],
  'fn:process-models': [path('process_id', 'both', 'process_id')],
  'fn:relations/applicabilite': [
    path('entity_type', 'request', 'nature_source'),
    path('entity_type', 'response', 'types[].natures_cibles[]'),
    path('relation_type', 'response', 'types[].type_code'),
  ],
  'fn:relations/cibles': [
    path('entity_type', 'request', 'nature_ligne'),
    path('entity_type', 'response', 'cibles[].nature_code'),
    path('entity_type', 'response', 'ligne.nature'),
    path('node_status', 'response', 'cibles[].statut'),
    path('relation_type', 'request', 'type_code'),
    path('relation_type', 'response', 'cibles[].types[].type_code'),
  ],
  'fn:relations/poser': [path('provenance', 'response', 'provenance'), path('relation_type', 'request', 'type_code')],
  'rest:action_audit_log': [path('module', 'request', 'target.module')],
  'rest:company_settings': [path('module', 'both', 'modules.{}')],
  'rest:documents': [path('module', 'both', 'modules[]')],
  'rest:lists_valeurs': [
    path('value_list', 'both', 'lists_referentiels.code'),
    filter('value_list', 'lists_referentiels.code'),
  ],
  'rest:noeuds': [
    path('attribute', 'both', 'payload.{}'),
    json_keys('attribute', 'payload'),
    path('entity_type', 'both', 'types_entites.code'),
    filter('entity_type', 'types_entites.code'),
    path('node_status', 'both', 'statut'),
    filter('node_status', 'statut'),
    path('provenance', 'both', 'provenance'),
    filter('provenance', 'provenance'),
  ],
  'rest:pipeline_logs': [path('process_id', 'response', 'process_id')],
  'rest:types_entites': [path('entity_type', 'both', 'code'), filter('entity_type', 'code')],
  'rest:ui_views': [
    path('entity_type', 'both', 'config.filterTree.children*.value', {
      when: { field: 'field', equals_any: ['nature'] },
    }),
    path('module', 'both', 'resource_kind', { prefix: 'dashboard:' }),
    filter('module', 'resource_kind', { prefix: 'dashboard:' }),
    path('view_scope', 'both', 'scope'),
    filter('view_scope', 'scope'),
  ],
  'rest:v_profil_attributs': [
    path('attribute', 'both', 'attribut_code'),
    path('attribute', 'both', 'condition_attribut_code'),
    filter('attribute', 'attribut_code'),
    path('entity_type', 'both', 'nature_code'),
    filter('entity_type', 'nature_code'),
  ],
  'rpc:condition_applicabilite_satisfaite': [
    path('attribute', 'request', 'p_cle'),
    path('attribute', 'request', 'p_payload.{}'),
  ],
  'rpc:list_consultations_recentes': [path('module', 'response', '[].module')],
  'rpc:projeter_noeuds_attributs': [
    path('attribute', 'request', 'p_codes[]'),
    path('attribute', 'response', '[].attributs.{}'),
    path('entity_type', 'request', 'p_natures[]'),
    path('entity_type', 'response', '[].nature'),
  ],
  'rpc:set_module_active': [path('module', 'request', 'p_module')],
};

/**
 * Gives each rule its `lot`. It is kept by space, so the rules in the table above need not repeat
 * it, and two rules of one space cannot disagree.
 */
const STORY_OF_SPACE: Record<VocabularySpace, VocabularyStory> = {
  attribute: '31-5',
  entity_type: '31-5',
  module: '31-5',
  node_status: '31-6',
  process_id: '31-6',
  provenance: '31-6',
  relation_type: '31-5',
  value_list: '31-5',
  view_scope: '31-6',
};

/**
 * Completes each rule with its surface and story. The one under 'rest:documents', for example,
 * gets that key as `surface` and the story of `module` as `lot`. The spread makes new objects, so
 * the table itself stays as written.
 */
const RULES = new Map<string, VocabularyRule[]>(
  Object.entries(RULES_BY_SURFACE).map(([surface, rules]) => [
    surface,
    rules.map((rule) => ({ ...rule, surface, lot: STORY_OF_SPACE[rule.space] })),
  ]),
);

/**
 * The same rule objects as in `RULES`, in one list: surface by surface, and within a surface in
 * the order written.
 */
export const VOCABULARY_RULES: readonly VocabularyRule[] = [...RULES.values()].flat();

/** Calls to any other surface are never rewritten. */
export const VOCABULARY_SURFACES: ReadonlySet<string> = new Set(RULES.keys());

/**
 * Inclusive: 200 characters pass, 201 do not. The length is tested before the pattern, so long
 * texts never reach it.
 */
const IDENTIFIER_LENGTH_MAX = 200;
/**
 * Two shapes pass. The first is lowercase letters and underscores in any arrangement, such as
 * `node_status` or `_a__b`. The second may hold digits but must start with a letter, with single
 * separators between non-empty parts, such as `a1_b2.c3`. So `a1__b`, `1a`, capitals, accents,
 * spaces and the empty string are refused.
 */
const IDENTIFIER = /^(?:[a-z_]+|[a-z][a-z0-9]*(?:_[a-z0-9]+)*(?:[.:-][a-z0-9]+(?:_[a-z0-9]+)*)*)$/;

/**
 * Takes `unknown` because the declared type of a row proves nothing about the data received: a
 * number or null gives false instead of an exception.
 */
export function is_vocabulary_identifier(value: unknown): value is string {
  return typeof value === 'string' && value.length <= IDENTIFIER_LENGTH_MAX && IDENTIFIER.test(value);
}

/** The first row of an identifier wins; rows that would make a chain or a second translation are left out. */
export function build_vocabulary_maps(
  rows: readonly CorrespondenceRow[],
  spaces: readonly VocabularySpace[],
  stories: readonly string[],
): VocabularyMaps {
  const maps: VocabularyMaps = {};
  const reported = new Set<string>();
  // Logs a fault once per space and per call of `build_vocabulary_maps`: ten malformed rows of
  // `module` give one line, and a later call may log it again, as `reported` is local.
  const report_once = (fault: string, space: string) => {
    const message = `vocabulary: ${fault} dans l'espace ${space}.`;
    if (!reported.has(message)) console.error(message);
    reported.add(message);
  };

  for (const { espace, ancien, nouveau, story } of rows) {
    // `find` rather than `includes`, because it returns the name typed as a `VocabularySpace`,
    // which can then index `maps`.
    const space = spaces.find((name) => name === espace);
    // These rows are passed over without a message: spaces or stories that the caller did not ask
    // for, and identifiers that have not changed. The last would otherwise count as a chain with
    // itself.
    if (!space || !stories.includes(story) || ancien === nouveau) continue;
    // Both sides are checked, since either may be written into a request or a response.
    if (!is_vocabulary_identifier(ancien) || !is_vocabulary_identifier(nouveau)) {
      report_once('correspondance hors format écartée', space);
      continue;
    }
    // Created only after the format check. The first row to get here meets two empty maps and is
    // accepted, so a space that is present has at least one pair.
    maps[space] ??= { to_server: new Map(), to_build: new Map() };
    const { to_server, to_build } = maps[space];
    // Suppose a→b is held. Then a→c would translate a twice, c→b would leave b with two ways back,
    // and b→c or c→a would make a chain in which a second pass changes the result again. All four
    // are refused, and so is a repeated a→b. Because the earlier row stays, the order of `rows`
    // matters.
    if (to_server.has(ancien) || to_build.has(nouveau) || to_server.has(nouveau) || to_build.has(ancien)) {
      report_once('chaîne ou doublon', space);
      continue;
    }
    // Both maps are filled together, which keeps each the exact inverse of the other: what a
    // request turns into `nouveau`, a response turns back into `ancien`.
    to_server.set(ancien, nouveau);
    to_build.set(nouveau, ancien);
  }
  return maps;
}

/** The rules of a surface that have something to translate, in the order of the table. */
export function rules_for_surface(surface: string, direction: RuleDirection, maps: VocabularyMaps): VocabularyRule[] {
  // Both maps of a space have the same size, so the choice follows the direction of use without
  // changing which rules are kept.
  const map_name = direction === 'request' ? 'to_server' : 'to_build';
  // An unknown surface gives an empty list. A rule is dropped if it is for the other direction or
  // if its space has no pairs, so with no correspondences at all nothing is left to rewrite.
  return (RULES.get(surface) ?? []).filter(
    (rule) => (rule.direction === 'both' || rule.direction === direction) && maps[rule.space]?.[map_name].size,
  );
}

/**
 * If only `node_status` has pairs, 'rest:noeuds' has rules in both directions and
 * 'rest:documents', which has a rule for `module` alone, has none. 'rpc:set_module_active' never
 * has any for a response, so its answers stay as received.
 */
export function has_rules(surface: string, direction: RuleDirection, maps: VocabularyMaps): boolean {
  return rules_for_surface(surface, direction, maps).length > 0;
}

/**
 * This and the two helpers below must remain function declarations: the table above calls them
 * while the module loads, before a `const` down here would have its value.
 */
function path(
  space: VocabularySpace,
  direction: SurfaceRule['direction'],
  target: string,
  limits?: RuleLimits,
): SurfaceRule {
  // 'lignes[].code' becomes ['lignes[]', 'code'], so the brackets stay with their name and a field
  // whose own name holds a dot cannot be addressed. Without `limits` the spread adds nothing.
  return { space, direction, path: target.split('.'), ...limits };
}

/**
 * For requests only, as a response has no query string. The column stays in one piece, unlike a
 * path: 'types_entites.code' is not split at its dot.
 */
function filter(space: VocabularySpace, column: string, limits?: RuleLimits): SurfaceRule {
  return { space, direction: 'request', filter: column, ...limits };
}

/**
 * Also for requests only. It takes no limits, so such a rule applies without a prefix or a
 * condition on a sibling field.
 */
function json_keys(space: VocabularySpace, column: string): SurfaceRule {
  return { space, direction: 'request', json_keys: column };
}
