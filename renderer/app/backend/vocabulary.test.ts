/*
 * Checks how words are translated between this build and a server that uses newer ones, in
 * filters, query strings, request bodies and answers. A few rows go through build_vocabulary_maps
 * once to give MAPS, which most cases hand to the rewrite functions together with a surface name
 * such as rest:noeuds. Requests turn the old word into the new one, or ask for both, and answers
 * are turned back. Reports go to console.error, which is replaced around each test so that their
 * exact text can be compared.
 */
import { afterEach, beforeEach, describe, expect, type MockInstance, test, vi } from 'vitest';
import { rewrite_filter_value } from './rewrite-filter.ts';
import { rewrite_logic_group } from './rewrite-query.ts';
import { rewrite_request } from './rewrite-request.ts';
import { rewrite_response } from './rewrite-response.ts';
import { build_vocabulary_maps, rules_for_surface, VOCABULARY_RULES, VOCABULARY_SPACES } from './vocabulary-rules.ts';

let errors: MockInstance<typeof console.error>;
beforeEach(() => {
  // A new spy for each test starts without calls, so logged() holds the messages of the current
  // test alone. The empty implementation keeps expected reports out of the test output.
  errors = vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => errors.mockRestore());
const logged = () => errors.mock.calls.map(([message]) => message);

const row = (espace: string, ancien: string, nouveau: string, story = '31-5') => ({ espace, ancien, nouveau, story });
/**
 * The last argument lists the accepted stories. A row of another one, such as '31-7' below, gets
 * no entry in the maps.
 */
const maps_of = (rows: ReturnType<typeof row>[]) => build_vocabulary_maps(rows, VOCABULARY_SPACES, ['31-5', '31-6']);
/**
 * The word fr.siren holds a dot on purpose: it needs quotes inside a list and cannot stand in a
 * URL path, but is an ordinary member name in JSON.
 */
const MAPS = maps_of([
  row('attribute', 'nom', 'denomination'),
  row('attribute', 'siren', 'fr.siren'),
  row('entity_type', 'societe', 'personne_morale'),
  row('module', 'annuaire', 'repertoire'),
  row('node_status', 'validee', 'approuvee', '31-6'),
]);

test('the rules of one surface, with something to translate, in the order of the table', () => {
  // Adding or removing a rule in the table fails here until this count is changed too.
  expect(VOCABULARY_RULES).toHaveLength(94);
  // A rule is shown by its path, else by its filter, else as 'keys', which is enough to tell the
  // rules apart and to compare their order.
  expect(rules_for_surface('rest:noeuds', 'request', MAPS).map((rule) => rule.path ?? rule.filter ?? 'keys')).toEqual([
    ['payload', '{}'],
    'keys',
    ['types_entites', 'code'],
    'types_entites.code',
    ['statut'],
    'statut',
  ]);
  expect(rules_for_surface('rest:noeuds', 'response', {})).toEqual([]);
});

test('rows that fit no map are left out, with one message for each fault and space', () => {
  // Only a → b survives. b → c would form a chain and d → b would give b two ways back, so neither
  // could be undone without doubt. The module rows fail for a capital, a space, a word equal to
  // its translation and an unaccepted story. Their four faults give one message, and the unknown
  // space gives none.
  const maps = maps_of([
    row('attribute', 'a', 'b'),
    row('attribute', 'b', 'c'),
    row('attribute', 'd', 'b'),
    row('module', 'x', 'Y'),
    row('module', 'y', 'y z'),
    row('module', 'same', 'same'),
    row('module', 'other', 'story', '31-7'),
    row('planet', 'a', 'b'),
  ]);
  expect(maps).toEqual({ attribute: { to_server: new Map([['a', 'b']]), to_build: new Map([['b', 'a']]) } });
  expect(logged()).toEqual([
    "vocabulary: chaîne ou doublon dans l'espace attribute.",
    "vocabulary: correspondance hors format écartée dans l'espace module.",
  ]);
});

// Equality becomes a list of both words, so that a row stored under either one is found, and a
// double negation cancels out. ov is met by any one member, so the new word is added, while cs
// demands every member, so the word is replaced: asking for nom and denomination together would
// miss rows that hold just one.
test.each([
  ['eq.nom', 'in.(nom,denomination)'],
  ['neq.nom', 'not.in.(nom,denomination)'],
  ['not.eq.nom', 'not.in.(nom,denomination)'],
  ['not.neq.nom', 'in.(nom,denomination)'],
  ['eq.siren', 'in.(siren,"fr.siren")'],
  ['eq.ville', 'eq.ville'],
  ['in.(ville,"nom")', 'in.(ville,"nom","denomination")'],
  ['in.("a,b",c d,nom)', 'in.("a,b","c d",nom,denomination)'],
  ['in.nom', 'in.nom'],
  ['ov.{nom}', 'ov.{nom,denomination}'],
  ['not.cs.{nom,ville}', 'not.cs.{denomination,ville}'],
  ['like.nom', 'like.nom'],
  ['fts(french).nom', 'fts(french).nom'],
  ['nom', 'nom'],
])('the filter %s becomes %s', (before, after) => {
  expect(rewrite_filter_value(before, { space: 'attribute' }, MAPS)).toBe(after);
});

describe('the query of a table', () => {
  const rewritten = (query: string, table = 'noeuds') => {
    const { url } = rewrite_request(
      `rest:${table}`,
      'GET',
      { url: `https://b/${table}?${query}`, body: undefined },
      MAPS,
    );
    // Changed parameters come back percent-encoded with + for a space, so they are decoded to keep
    // the expected texts readable.
    return decodeURIComponent(url.slice(url.indexOf('?') + 1)).replaceAll('+', ' ');
  };

  // In a select, the old word becomes the alias of the translated key, so the answer still carries
  // the name that the caller reads. An alias already given, such as x, is kept. Filters and orders
  // name nothing in the answer and get no alias.
  test.each([
    ['select=id,payload->>nom', 'select=id,nom:payload->>denomination'],
    [
      'select=x:payload->>nom,payload->nom->>y::text',
      'select=x:payload->>denomination,nom:payload->denomination->>y::text',
    ],
    ['select=id,autre:relations!inner(payload->>nom)', 'select=id,autre:relations!inner(nom:payload->>denomination)'],
    ['order=payload->>nom.desc.nullslast,id', 'order=payload->>denomination.desc.nullslast,id'],
    ['payload->>nom=eq.nom', 'payload->>denomination=eq.nom'],
    ['types_entites.code=eq.societe&statut=eq.ok', 'types_entites.code=in.(societe,personne_morale)&statut=eq.ok'],
    [
      'or=(types_entites.code.eq.societe,and(statut.not.eq.validee,payload->>nom.is.null),id.eq.1)',
      'or=(types_entites.code.in.(societe,personne_morale),and(statut.not.in.(validee,approuvee),payload->>denomination.is.null),id.eq.1)',
    ],
  ])('%s becomes %s', (before, after) => expect(rewritten(before)).toBe(after));

  test('a prefix stays outside the translation', () => {
    // The prefix is repeated before both words. Without it, as in the second case, the same word
    // is no match for the rule and stays.
    expect(rewritten('resource_kind=eq.dashboard:annuaire', 'ui_views')).toBe(
      'resource_kind=in.("dashboard:annuaire","dashboard:repertoire")',
    );
    expect(rewritten('resource_kind=eq.annuaire', 'ui_views')).toBe('resource_kind=eq.annuaire');
  });

  test('parameters that do not change keep their text, the others are written as a form', () => {
    // Writing the whole query again would turn %7e into %7E and q into q=. Only the statut
    // parameter may differ from the input.
    const url = 'https://b/noeuds?id=eq.%7e1&statut=eq.validee&q';
    expect(rewrite_request('rest:noeuds', 'GET', { url, body: undefined }, MAPS).url).toBe(
      'https://b/noeuds?id=eq.%7e1&statut=in.%28validee%2Capprouvee%29&q',
    );
  });

  test('what cannot be translated is left unchanged, and reported once', () => {
    expect(rewritten('select=payload->>siren')).toBe('select=payload->>siren');
    // Two like filters on the same column give one message. The in without brackets is another
    // fault and gets its own.
    expect(rewritten('or=(statut.like.v*,statut.like.w*,statut.in.validee)')).toBe(
      'or=(statut.like.v*,statut.like.w*,statut.in.validee)',
    );
    // The first bracket opens the group itself, and 17 and-groups are nested inside it, one more
    // than the 16 levels that are followed.
    const deep = `${'(and'.repeat(17)}(statut.eq.validee)${')'.repeat(17)}`;
    expect(rewrite_logic_group(deep, rules_for_surface('rest:noeuds', 'request', MAPS), MAPS, new Set())).toBe(deep);
    expect(logged()).toEqual([
      "vocabulary: clé jsonb non traduisible dans un chemin d'URL (espace attribute).",
      'vocabulary: opérateur non traduit sur rest:noeuds, colonne statut.',
      'vocabulary: opérande mal formée sur rest:noeuds, colonne statut.',
      'vocabulary: groupe logique imbriqué au-delà de 16 niveaux, non traduit.',
    ]);
  });
});

describe('a JSON body', () => {
  test('is rewritten row by row on the way out, but not with a GET', () => {
    const request = { url: 'https://b/noeuds', body: '[{"statut":"validee","payload":{"nom":"nom"}},{"id":1}]' };
    // The value of statut and the key inside payload are translated, but the value "nom" under
    // that key is data and stays.
    expect(rewrite_request('rest:noeuds', 'POST', request, MAPS).body).toBe(
      '[{"statut":"approuvee","payload":{"denomination":"nom"}},{"id":1}]',
    );
    expect(rewrite_request('rest:noeuds', 'get', request, MAPS)).toEqual(request);
    // A body that is not JSON passes through as it is.
    const text = { url: 'https://b/noeuds', body: 'statut=validee' };
    expect(rewrite_request('rest:noeuds', 'POST', text, MAPS)).toEqual(text);
  });

  test('comes back in the words of this build; what does not change stays the same object', () => {
    const untouched = { nature: 'document', attributs: { ville: 'Lyon' } };
    const answer = [untouched, { nature: 'personne_morale', attributs: { denomination: 'Durand', 'fr.siren': '1' } }];
    const rewritten = rewrite_response('fn:notebook/generated-entities', answer, MAPS);
    expect(rewritten).toEqual([untouched, { nature: 'societe', attributs: { nom: 'Durand', siren: '1' } }]);
    // Identity is checked, not just equality: a changed neighbour must not cause an unchanged row
    // to be copied. The array test also narrows the type before the index is used.
    expect(Array.isArray(rewritten) && rewritten[0]).toBe(untouched);
    const same = [untouched];
    expect(rewrite_response('fn:notebook/generated-entities', same, MAPS)).toBe(same);
  });

  test('nested filters are followed, and only values under their condition are translated', () => {
    // Both conditions hold the same value, so only the field name can decide which one is
    // translated.
    const condition = (field: string) => ({ field, value: 'personne_morale' });
    const view = (children: unknown[]) => [{ config: { filterTree: { children } } }];
    expect(
      rewrite_response('rest:ui_views', view([condition('titre'), { children: [condition('nature')] }]), MAPS),
    ).toEqual(view([condition('titre'), { children: [{ field: 'nature', value: 'societe' }] }]));
  });

  test('a key whose translation is taken keeps its name; a member named like a built-in one stays ordinary', () => {
    // The text is parsed because __proto__ in an object literal would address the prototype
    // instead of creating a member. Comparing the result as text also checks the order of the
    // members.
    const answer = JSON.parse('[{"payload":{"denomination":"a","nom":"b"}},{"__proto__":1,"statut":"approuvee"}]');
    expect(JSON.stringify(rewrite_response('rest:noeuds', answer, MAPS))).toBe(
      '[{"payload":{"denomination":"a","nom":"b"}},{"__proto__":1,"statut":"validee"}]',
    );
    expect(logged()).toEqual([expect.stringContaining('collision de clé « denomination » → « nom »')]);
  });
});
