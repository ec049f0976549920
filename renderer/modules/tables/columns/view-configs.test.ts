import { expect, test } from 'vitest';
import { filter_tree_from_flat } from '#renderer/core/views/model/filter-tree.ts';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { sql_table_by_regime } from '#renderer/manifest/table-lookups.ts';
import { sanitize_view_config, type ViewConfigContext, view_config_drift_notice } from './config-sanitizer.ts';
import {
  column_variant_config,
  declared_view_widgets,
  resolve_widget_view,
  table_default_config,
  table_system_views,
} from './declared-system-views.ts';
import { repair_module_columns, validate_module_columns } from './default-layouts.ts';
import { apply_group_visibility, group_source_columns } from './layout-groups.ts';

const FIELDS: FieldDescriptor[] = [
  { key: 'designation', label: '', type: 'text' },
  { key: 'notes', label: '', type: 'text', filterable: false },
  { key: 'internal', label: '', type: 'text', hidden: true },
];
const DOCUMENTS = sql_table_by_regime('documents');
const PROCESS_COLUMNS = group_source_columns('declared_processes', DOCUMENTS.id, []);

const filter_on = (...fields: string[]) =>
  filter_tree_from_flat(
    fields.map((field) => ({ id: 'c', field, operator: 'contains', value: 'x' })),
    'and',
  );

function sanitize(config: Partial<ViewConfig>, context: Partial<ViewConfigContext> = {}) {
  return sanitize_view_config(
    { ...DEFAULT_VIEW_CONFIG, ...config },
    { descripteurs: FIELDS, templatesCables: ['table'], templateParDefaut: 'table', ...context },
  );
}

test('a view loses the columns that are gone, keeps its filter, and says what changed', () => {
  const filterTree = filter_on('gone', 'notes', 'designation');
  const structural = { __famille_relations: false, __group_a: true };
  const { config, rapport } = sanitize({
    ...{ template: 'calendar', filterTree, columnOrder: ['gone', 'notes'], columnSizing: { old: 80 } },
    columnVisibility: { gone: true, ...structural },
    sorts: [{ key: 'gone', desc: true }],
    groupKeys: [{ key: 'gone', grain: 'day', interval: null }],
    colorRules: [{ fieldKey: 'gone', op: 'is', value: 'x', tone: 'info' }],
  });
  expect(config).toEqual({ ...DEFAULT_VIEW_CONFIG, filterTree, columnOrder: ['notes'], columnVisibility: structural });
  expect(config.filterTree).toBe(filterTree);
  expect(view_config_drift_notice(rapport)).toBe(
    'Vue adaptée — colonnes retranchées : gone, old · critères sans effet : gone, notes · disposition non disponible, retour au tableau.',
  );
});

test('relation columns count as known only while they load', () => {
  const key = 'relation_table_places';
  const view = {
    ...{ sorts: [{ key, desc: false }], filterTree: filter_on(key), unmergedFieldKeys: [key] },
    ...{ expandedFieldFamilies: ['relations' as const], familyColumnSizing: { relations: 300 } },
  };
  const loading = sanitize(view, { relationsEnAttente: true });
  expect(loading.config).toMatchObject(view);
  expect(loading.config.sorts).toBe(view.sorts);
  expect(view_config_drift_notice(loading.rapport)).toBeNull();
  expect(sanitize(view).config).toMatchObject({ sorts: [], unmergedFieldKeys: [], expandedFieldFamilies: [] });
});

test('what a view says of the naming attribute moves to the designation', () => {
  const { config, rapport } = sanitize(
    {
      ...{ columnVisibility: { nom: false }, columnSizing: { designation: 200, nom: 90 } },
      ...{ columnOrder: ['nom', 'notes', 'designation'], sorts: [{ key: 'nom', desc: true }] },
      filterTree: filter_on('nom'),
    },
    { designation_source: 'nom' },
  );
  expect(config).toMatchObject({
    ...{ columnVisibility: { designation: false }, columnSizing: { designation: 200 } },
    ...{ columnOrder: ['designation', 'notes'], sorts: [{ key: 'designation' }], filterTree: filter_on('designation') },
  });
  expect(view_config_drift_notice(rapport)).toBeNull();
});

const layout = (column_layout: object[], columnVisibility = {}) => ({
  ...{ column_layout, columnVisibility },
  relation_mode: 'entity_type',
});
const NOTES_FIRST = layout([{ column: 'notes' }, { column: 'designation' }]);

test.each([
  [layout([{ column: 'notes' }]), NOTES_FIRST, false],
  [layout([{ column: 'notes', format: 'bold' }]), NOTES_FIRST, true],
  [layout([{ column: 'gone' }, { column: 'notes' }]), NOTES_FIRST, true],
  [layout([{ column: 'notes' }], { internal: true }), NOTES_FIRST, true],
  [{ column_layout: [] }, null, true],
])('the stored layout %j is fitted to the columns', (stored, config, repaired) => {
  expect(repair_module_columns(stored, FIELDS)).toEqual({ config, repaired });
});

const group = (column: string) => ({ group: 'g', label: 'G', columns: [column] });

test.each([
  [layout([], { internal: true }), 'Colonne absente du catalogue : internal'],
  [layout([{ column: 'notes' }, group('notes')]), 'Une colonne figure plusieurs fois'],
  [layout([group('notes'), group('designation')]), 'Un groupe figure plusieurs fois'],
])('the layout %j is not saved', (draft, message) => {
  expect(() => validate_module_columns(draft, FIELDS)).toThrow(message);
});

test('declared groups fill in what a view leaves open, and stay unmerged until the user folds them', () => {
  const declared = { group: 'g', label_key: '', labels: { fr: '', en: '' }, columns: ['own'], merged: false };
  const groups = [{ ...declared, source: 'applicable_relations' as const, default_visible: true }];
  const apply = (is_user_view: boolean) =>
    apply_group_visibility(groups, ['a', 'b'], { a: false }, [], 't', is_user_view);
  expect(apply(false)).toEqual({ columnVisibility: { a: false, b: true }, unmergedFieldKeys: ['own', 'a', 'b'] });
  expect(apply(true).unmergedFieldKeys).toEqual([]);
});

test('the system views of the documents table start from their declared columns', () => {
  const views = table_system_views(DOCUMENTS);
  const config = (slug: string) => views.find(({ id }) => id === `system:documents:${slug}`)?.config;
  const base = table_default_config(DOCUMENTS);
  expect(config('table')?.columnOrder).toEqual(DOCUMENTS.vue_par_defaut?.colonnes);
  expect(config('gallery')).toMatchObject({ template: 'gallery', columnOrder: [] });
  expect(config('en-attente')?.filterTree).toEqual({
    ...{ id: 'root', conjunction: 'and' },
    children: [{ id: 'tile-pending', field: 'status', operator: 'is_any_of', value: ['pending', 'processing'] }],
  });
  const leading = ['title', ...PROCESS_COLUMNS, 'created_at', 'status'];
  expect(config('ingestion-in-progress')?.columnOrder.slice(0, leading.length)).toEqual(leading);
  expect(config('ingestion-in-progress')).toMatchObject({
    columnVisibility: Object.fromEntries(PROCESS_COLUMNS.map((key) => [key, true])),
    unmergedFieldKeys: PROCESS_COLUMNS,
  });
  expect(() => column_variant_config(DOCUMENTS, 'x', base)).toThrow('Variante de disposition inconnue : x');

  const hidden = DOCUMENTS.champs_sql.map((field) => ({ ...field, hidden: true }));
  expect(Object.values(table_default_config({ ...DOCUMENTS, champs_sql: hidden }).columnVisibility)).not.toContain(
    true,
  );
});

test('every view widget of the documentation module finds its view', () => {
  const widgets = declared_view_widgets('documentation');
  expect(widgets.length).toBeGreaterThan(0);
  for (const { id, view } of widgets)
    expect(resolve_widget_view('documentation', id)?.vue.id).toBe(`system:documents:${view}`);
  expect(resolve_widget_view('documentation', 'unknown')).toBeNull();
});
