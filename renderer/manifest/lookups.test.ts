/*
 * Runs the manifest lookups on small invented modules, which the lookups take as an argument, so
 * the results don't depend on what the real manifest declares. Builders at the top make tables and
 * projections; a table of refused lookups then checks exact error messages, and the tests after it
 * check activation, merged classification types, page lists and icons. No state changes between
 * tests: the shared fixtures are only read.
 */
import { expect, test } from 'vitest';
import { generated_modules, primary_modules_without_tables, ui_action_capabilities } from './declared-modules.ts';
import {
  classification_types_of_modules,
  deduplicatable_nature_codes,
  is_module_active,
  resolve_module_id,
  seo_nature_codes,
  single_flagged_module,
  tables_of_modules,
} from './module-lookups.ts';
import { CATEGORIES_TYPE } from './modules/classification-types.ts';
import { capability_action, journal_actions } from './modules/declare-actions.ts';
import { nature_icon_name } from './nature-icons.ts';
import { confirmed_process_by_id, get_projection, projection_owner } from './projection-lookups.ts';
import { sample_module as module } from './sample-module.ts';
import { module_table, sql_table_by_regime } from './table-lookups.ts';
import type { ConfirmedProcessDeclaration, ProjectionDeclaration } from './types/projection.ts';
import type { TableDeclaration } from './types/table.ts';

/**
 * `as const` keeps `type` and `icone` as literal types; without it they would widen to `string`
 * once spread into the builders below.
 */
const TABLE_IDENTITY = {
  label_key: '',
  labels: { en: '', fr: '' },
  type: 'entites',
  classification: [],
  icone: 'Table',
} as const;

/**
 * Natures are a parameter because an empty list is a case of its own: `table_has_natures` is false
 * for such a table.
 */
const generated_table = (id: string, natures: string[]): TableDeclaration => ({
  ...TABLE_IDENTITY,
  id,
  label: id,
  natures,
  colonnes: 'attributs',
});
/**
 * The regime is fixed, so two tables from this builder are enough to make a lookup by regime
 * ambiguous.
 */
const documents_table = (id: string): TableDeclaration => ({
  ...TABLE_IDENTITY,
  id,
  label: id,
  natures: ['document'],
  colonnes: 'sql',
  champs_sql: [],
  regime: 'documents',
});

const PROCESS: ConfirmedProcessDeclaration = {
  id: 'confirm',
  surface: '',
  table: '',
  guard: 'member',
  mode: 'confirmation',
  title_key: '',
  description_key: '',
  confirm_label_key: '',
  cancel_label_key: '',
  severity: 'primary',
  fields: [],
  steps: [],
};
/**
 * Each projection carries the same process, so declaring a projection in two modules also declares
 * the process `confirm` twice.
 */
const projection = (id: string): ProjectionDeclaration => ({
  id,
  source: { kind: 'rpc', name: 'read' },
  confirmed_process: PROCESS,
});

/**
 * One fixture serves four refusals: `p` has two owners, `q` has none, `confirm` is found twice,
 * and module `c` declares nothing although `p` exists elsewhere.
 */
const TWICE = [module('a', { projections: [projection('p')] }), module('b', { projections: [projection('p')] })];

// Each lookup is wrapped in a function because it throws: called directly, it would break the
// loading of the whole table instead of failing one named case.
test.each<[string, () => unknown, string]>([
  [
    'no fallback module',
    () => single_flagged_module('is_fallback', [module('a')]),
    'Le manifeste doit déclarer un seul module is_fallback',
  ],
  [
    'two modules with the graph',
    () =>
      single_flagged_module(
        'has_graph_view',
        [module('a'), module('b')].map((m) => ({ ...m, has_graph_view: true })),
      ),
    'Le manifeste doit déclarer un seul module has_graph_view',
  ],
  [
    'no nature with a search for duplicates',
    () => deduplicatable_nature_codes([module('a', { declared_natures: [{ code: 'acte', open_data_allowed: true }] })]),
    'Aucune nature dédoublonnable déclarée au manifeste',
  ],
  ['no SEO module', () => seo_nature_codes([module('a')]), 'Le module SEO ne déclare aucune nature.'],
  ['a SEO module without nature', () => seo_nature_codes([module('seo')]), 'Le module SEO ne déclare aucune nature.'],
  ['a projection of another module', () => get_projection('c', 'p', TWICE), 'Projection inconnue : c.p'],
  ['a projection declared twice', () => projection_owner('p', TWICE), 'Propriétaire de projection ambigu : p'],
  ['a projection declared nowhere', () => projection_owner('q', TWICE), 'Propriétaire de projection ambigu : q'],
  [
    'a process declared twice',
    () => confirmed_process_by_id('confirm', TWICE),
    'Processus confirmé inconnu ou ambigu : confirm',
  ],
  [
    'a table of another module',
    () =>
      module_table('b', 'actes', tables_of_modules([module('a', { tables: [generated_table('actes', ['acte'])] })])),
    'Table du module absente du manifeste',
  ],
  [
    'two tables of the documents',
    () =>
      sql_table_by_regime(
        'documents',
        tables_of_modules([module('a', { tables: [documents_table('t'), documents_table('u')] })]),
      ),
    'Régime SQL absent ou ambigu : documents',
  ],
])('%s is refused', (_, look_up, message) => {
  // Given an Error, `toThrow` compares the whole message; a plain string would also accept a
  // message that merely contains it.
  expect(look_up).toThrow(new Error(message));
});

test('a module is active unless it is optional and switched off, and keeps its former ids', () => {
  const modules = [module('core', { core: true }), module('seo', { anciens_ids: ['web'] })];
  const flags = { core: false, seo: false };
  // Both flags are false, but `core` stays active because its module is marked core.
  expect(['core', 'seo'].map((id) => is_module_active(flags, id, modules))).toEqual([true, false]);
  // A module without a flag counts as active: only an explicit `false` switches it off.
  expect(is_module_active({}, 'seo', modules)).toBe(true);
  // The former id `web` leads to the current id `seo`, and an id that nobody declares gives
  // undefined rather than an error.
  expect(['web', 'seo', 'mail'].map((id) => resolve_module_id(id, modules))).toEqual(['seo', 'seo', undefined]);
});

test('classification types merge across active modules, each table once and under the lowest cap', () => {
  // `elsewhere` is capped by each module but declared as a table by none, so it must be missing
  // from the result.
  const classify = (id: string, table: string, cap_max: number) =>
    module(id, {
      tables: [generated_table(table, ['acte'])],
      classification_types: [
        {
          ...CATEGORIES_TYPE,
          tables: [
            { id: table, cap_default: 2, cap_max, is_required: false },
            { id: 'elsewhere', cap_default: 1, cap_max: 1, is_required: false },
          ],
        },
      ],
    });
  // `a` and `c` both declare `actes`, to show which declaration wins; `d` is switched off below,
  // so its table `x` must not appear.
  const modules = [
    classify('a', 'actes', 50),
    classify('b', 'lieux', 4),
    classify('c', 'actes', 3),
    classify('d', 'x', 1),
  ];
  // An empty `others` proves that the three active modules were merged into one type by its code.
  const [categories, ...others] = classification_types_of_modules({ d: false }, modules);
  expect(others).toEqual([]);
  // The cap of `actes` is the smallest of its own 50 and the hard caps, hence 10. The 3 from `c`
  // is not considered, because the first module to declare a table keeps it. The 4 of `lieux` is
  // below the hard caps and stays.
  expect(categories?.tables.map(({ id, module_id, cap_max }) => [id, module_id, cap_max])).toEqual([
    ['actes', 'a', 10],
    ['lieux', 'b', 4],
  ]);
});

test('modules with tables of the vocabulary are generated; a page lists the actions of those without tables', () => {
  const tables = [generated_table('lieux', ['adresse']), generated_table('notes', []), documents_table('documents')];
  const modules = [
    module('annuaire', { tables }),
    module('notebook', {
      actions: [capability_action('notebook.create_table', ''), capability_action('x', ''), ...journal_actions('y')],
    }),
    module('settings', { group: 'utility' }),
  ];
  // `toMatchObject` ignores extra properties but not extra array items, so this also proves that
  // `notes`, `documents` and the other two modules are left out.
  expect(generated_modules(modules)).toMatchObject([
    { id: 'annuaire', dashboard_tab_id: 'annuaire:tableau-de-bord', tables: [{ onglet_id: 'annuaire:lieux' }] },
  ]);

  // Only `x` has no `ui`, which is why its action is expected below as listed but not available.
  const verbs = ['notebook.create_table', 'notebook.rename_table', 'x'].map((capacite) => ({
    capacite,
    ui: capacite === 'x' ? null : 'call',
  }));
  // The exact array lengths also show that the journal actions of `y` are not listed, and that
  // neither `annuaire` nor `settings` gets a page here.
  expect(primary_modules_without_tables(modules, ui_action_capabilities(verbs))).toMatchObject([
    {
      id: 'notebook',
      create_table: { available: true },
      actions: [{ code: 'notebook.create_table' }, { code: 'x', available: false }],
    },
  ]);
});

// `toString` guards against reading a property that every plain object inherits: an unknown code
// must give null, not a function.
test.each([
  ['document', 'FileText'],
  ['acte', 'Book'],
  ['toString', null],
  [null, null],
])('the nature %j has the icon %j', (code, icon) => {
  // The one table covers both natures with the icon `Book`, so `FileText` for `document` shows
  // that a nature's own icon goes before that of its table.
  expect(nature_icon_name(code, [{ natures: ['document', 'acte'], icone: 'Book' }])).toBe(icon);
});
