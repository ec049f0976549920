import { beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { sanitize_panel_host } from './record-panel-entry.ts';
import { same_view_signature } from './view-signature.ts';
import {
  declare_slot_widgets,
  parse_widget_id,
  type SlotWidget,
  type WidgetContribution,
} from './widget-contribution.ts';
import * as registry from './widget-registry.ts';

const SIZE = { span: 3, rows: 5 };
const all_active = () => true;
const widget = (id: string, ...former_ids: string[]): SlotWidget => ({
  id,
  former_ids,
  renderer: { kind: 'stat_tile', label: id, grid: SIZE, render: () => id },
});
const contribution = (more: Partial<WidgetContribution>): WidgetContribution => ({
  entries: [{ id: 'block', label: 'Bloc' }],
  render: (id) => `drawn ${id}`,
  ...more,
});
const PANEL = { id: 'p', renderer: { render: () => null } };
const ACTION = { id: 'a', renderer: { render: () => null, scope: () => null } };
const DIRECTORY = contribution({
  slot_widgets: [widget('count', 'annuaire:old', 'seo:moved')],
  record_panels: [PANEL],
});

beforeEach(() => {
  registry.WIDGET_REGISTRY.clear();
  registry.register_widget_contribution('annuaire', DIRECTORY);
});

test.each<[string, Partial<WidgetContribution>, string]>([
  ['view', {}, 'est RÉSERVÉ'],
  ['seo', { record_panels: [PANEL, PANEL] }, 'Panneau déclaré deux fois : seo'],
  ['seo', { contextual_actions: [ACTION, ACTION] }, 'Action contextuelle déclarée deux fois : seo'],
  ['seo', { slot_widgets: [widget('entites:x')] }, 'id courant étranger « entites:x »'],
  ['seo', { slot_widgets: [widget('block'), widget('block')] }, '« seo:block » désigne à la fois'],
  ['seo', { slot_widgets: [widget('x'), widget('seo:x')] }, '« seo:x » est déclaré deux fois'],
  ['seo', { slot_widgets: [widget('moved')] }, 'ancien id en collision « seo:moved »'],
  ['seo', { slot_widgets: [widget('x', 'annuaire:old')] }, 'ancien id en collision « annuaire:old »'],
  ['seo', { slot_widgets: [widget('x', 'annuaire:block')] }, 'ancien id en collision « annuaire:block »'],
])('an ambiguous contribution of %s is refused and not stored (%#)', (module_id, more, message) => {
  const version = registry.widget_registry_version();
  expect(() => registry.register_widget_contribution(module_id, contribution(more))).toThrow(message);
  expect([[...registry.WIDGET_REGISTRY.keys()], registry.widget_registry_version()]).toEqual([['annuaire'], version]);
});

test('registering a module again replaces it and tells the subscribers', () => {
  const listener = vi.fn();
  const unsubscribe = registry.subscribe_widget_registry(listener);
  registry.register_widget_contribution('annuaire', DIRECTORY);
  unsubscribe();
  registry.register_widget_contribution('documentation', contribution({}));
  expect(listener).toHaveBeenCalledOnce();
  expect(registry.registered_module_ids()).toEqual(['documentation', 'annuaire']);
});

test('widgets, panels and blocks are found under former ids', () => {
  for (const id of ['annuaire:count', 'entites:count', 'annuaire:old', 'entites:old', 'seo:moved']) {
    expect(registry.find_slot_widget_renderer(id)?.label).toBe('count');
  }
  expect(registry.find_record_panel_renderer('entites:p')).toBe(PANEL.renderer);
  expect(['annuaire', ':x', 'annuaire:', 'nobody:x'].map(parse_widget_id)).toEqual([null, null, null, null]);
  expect(registry.render_registry_block('entites:block', SIZE, all_active)).toBe('drawn block');
  expect(registry.render_registry_block('entites:block', SIZE, all_active, ['annuaire:block'])).toBeNull();
  expect(registry.render_registry_block('annuaire:block', SIZE, () => false)).toBeNull();
});

test('blocks are labelled with their module, unless it is inactive', () => {
  expect(registry.registry_dashboard_entries(all_active)).toEqual([
    { id: 'annuaire:block', group: 'Annuaire', group_id: 'annuaire', menu_label: 'Bloc', label: 'Annuaire — Bloc' },
  ]);
  expect(registry.block_label('annuaire:view:1')).toBe('Annuaire — Vue enregistrée');
  expect(registry.block_label('annuaire:block', () => false)).toBe('Bloc masqué (module inactif ou widget retiré)');
});

test('a catalogue keeps its labels live and loses what the manifest does not declare', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const places = { id: 'place_count', label: 'Lieux' };
  const widgets = declare_slot_widgets('annuaire', [{ id: 'ghost', label: '' }, places], (id) => id);
  places.label = 'Places';
  expect(widgets).toMatchObject([{ id: 'place_count', renderer: { kind: 'stat_tile', label: 'Places', grid: SIZE } }]);
  expect(logged).toHaveBeenCalledWith('Widget non déclaré : annuaire:ghost');
  logged.mockRestore();
});

const SORTS = [{ key: 'title', desc: true }];
test.each<[object, object, boolean]>([
  [{}, { density: 'comfy', columnOrder: ['a'] }, true],
  [{ filterTree: { id: '1', a: 1, b: 2 } }, { filterTree: { b: 2, a: 1, id: '2' } }, true],
  [{ template: 'stat' }, { template: 'stat', sorts: SORTS }, true],
  [{}, { sorts: SORTS }, false],
  [{ future: 1 }, { future: 1 }, false],
])('views %j and %j are the same: %s', (a, b, same) => {
  const signature = (more: object) => ({ source: 'documents', config: { ...DEFAULT_VIEW_CONFIG, ...more } });
  expect(same_view_signature(signature(a), signature(b))).toBe(same);
});

test('malformed members of a host never reach a panel', () => {
  const fallback = () => {};
  const host = {
    title: 'Bail',
    edit_permission: { writable: false, locked_reason: 3 },
    reading_position: { subscribe: fallback },
    process_selection: { record: { table_id: 't' }, process_run_id: 'r', permission_scope: 's' },
    on_navigate: 'no',
    view_sources: new Map(),
  };
  expect(sanitize_panel_host(host, fallback)).toEqual({ title: 'Bail', on_navigate: fallback });
});
