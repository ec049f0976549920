/*
 * Checks slots from reference to display: a reference is followed to its newest version, modules'
 * widgets are gathered for it, the context is reduced to plain values, and a firm's stored layout
 * is merged with the placements. The last tests cover record panels and contextual actions. Most
 * cases pass their own small declarations or modules; the one about documents and search passes
 * none, so it depends on the real manifest.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { contextual_action_for_surface, record_panel_for_role, record_panels_for_context } from './record-panels.ts';
import { sample_module } from './sample-module.ts';
import { type FirmLayoutItem, layout_for_resolution, merge_firm_layout } from './slot-layouts.ts';
import {
  resolveSlot,
  SlotContextError,
  type SlotDeclaration,
  type SlotPlacement,
  serialize_slot_context,
  slot_declarations,
  slot_placements,
} from './slots.ts';
import type { OpenedSlotDeclaration, WidgetDeclaration } from './types/module-entry.ts';
import type { RecordPanelDeclaration } from './types/table.ts';

// Undoes the console.warn spy even when its test fails halfway, so later tests get the real
// console back.
afterEach(() => void vi.restoreAllMocks());

/**
 * Without a second argument the spread adds nothing, so the slot has no replaces key at all.
 */
const slot = (version: number, replaces?: number): SlotDeclaration => ({
  id: 'x.y',
  opener: 'x',
  version,
  accepts: ['view'],
  accepts_firm_layout: false,
  context: [],
  ...(replaces && { replaces: { version: replaces } }),
});

// When several versions replace the same one, the highest wins: 2 and 3 both replace 1, so the
// chain goes from 1 straight to 3. In the last case version 1 isn't declared, yet the request
// still reaches 2, because only the end of the chain needs a declaration.
test.each<[string, SlotDeclaration[], string[]]>([
  ['x.y@1', [slot(1)], ['x.y@1']],
  ['x.y@1', [slot(1), slot(2, 1), slot(3, 1)], ['x.y@1', 'x.y@3']],
  ['x.y@2', [slot(1), slot(2, 1), slot(3, 1)], ['x.y@2']],
  ['x.y@1', [slot(1), slot(2, 1), slot(3, 2)], ['x.y@1', 'x.y@2', 'x.y@3']],
  ['x.y@1', [slot(2, 1)], ['x.y@1', 'x.y@2']],
])('%s leads to the newest version, case %#', (requested, declarations, chain) => {
  expect(resolveSlot(requested, declarations)).toMatchObject({ requested, chain, reference: chain.at(-1) });
});

// The first is well formed but names an undeclared version. x.y@01 has to fail at the pattern,
// since Number('01') is 1 and would otherwise reach the declared slot.
test.each(['x.y@2', 'X.y@1', 'x.y@01', 'x.y@0', 'x.y', 'x.y.z@1'])('%s leads nowhere', (reference) => {
  expect(resolveSlot(reference, [slot(1)])).toBeUndefined();
});

test.each([
  [
    [slot(1, 2), slot(2, 1)],
    ['x.y@1', 'x.y@2', 'x.y@1'],
  ],
  [[slot(1, 1)], ['x.y@1', 'x.y@1']],
])('versions that replace each other are refused, case %#', (declarations, chain) => {
  expect(() => resolveSlot('x.y@1', declarations)).toThrow(
    expect.objectContaining({
      code: 'SLOT_REPLACES_CYCLE',
      chain,
      message: `slot replacement cycle: ${chain.join(' -> ')}`,
    }),
  );
  // The same cycle doesn't throw here: current_slot_reference turns it into undefined, which
  // matches no reference, so a stored layout is left out instead of breaking the display.
  expect(layout_for_resolution({ reference: 'x.y@1' }, { slot: 'x.y@1', items: [] }, declarations)).toBeUndefined();
});

test('a stored layout follows its slot to a newer version, and fits no other slot', () => {
  const declarations = [slot(1), slot(2, 1)];
  const layout = { slot: 'x.y@1', items: [] };
  // The very same object comes back, so its slot still reads x.y@1 although it now serves version
  // 2.
  expect(layout_for_resolution({ reference: 'x.y@2' }, layout, declarations)).toBe(layout);
  expect(layout_for_resolution({ reference: 'x.z@1' }, layout, declarations)).toBeUndefined();
});

test('a module opens slots in its own name and places its own widgets, under its former ids too', () => {
  const opened = (id: string): OpenedSlotDeclaration => ({ ...slot(1), id, description_key: 'm.slot.grid' });
  const widget: WidgetDeclaration = { id: 'w', type: 'stat_tile', source: 'm.t', label_key: '', span: 1, rows: 1 };
  // Of the four widgets that m uses, old:w becomes m:w, n:w is dropped as another module's, m:gone
  // stays with an empty kind and source because m declares no such widget, and w is dropped for
  // lack of a module id. The placement by n is lost too: version 2 of the slot doesn't exist.
  const modules = [
    sample_module('m', {
      anciens_ids: ['old'],
      slots_opened: [opened('m.grid'), opened('other.grid')],
      widgets: [widget],
      slots_used: ['old:w', 'n:w', 'm:gone', 'w'].map((name) => ({ slot: 'm.grid@1', widget: name })),
    }),
    sample_module('n', { widgets: [widget], slots_used: [{ slot: 'm.grid@2', widget: 'n:w' }] }),
  ];
  expect(slot_declarations(modules).map(({ id }) => id)).toEqual(['shell.record_panel', 'shell.action_menu', 'm.grid']);
  expect(slot_placements('m.grid@1', modules)).toEqual([
    { id: 'm:w', module_id: 'm', widget_id: 'w', kind: 'stat_tile', source: 'm.t', slot: 'm.grid@1' },
    { id: 'm:gone', module_id: 'm', widget_id: 'gone', kind: '', source: '', slot: 'm.grid@1' },
  ]);
});

test('a slot hands on its own fields, and plain values only', () => {
  const fields = { context: ['entity_id', 'table', 'entity_type'] };
  // A null is a value and is kept, an undefined field is left out, and other is dropped because
  // the slot doesn't list it.
  expect(serialize_slot_context(fields, { entity_id: 'a', table: null, other: 1, entity_type: undefined })).toEqual({
    entity_id: 'a',
    table: null,
  });
  // Infinity is a number, but JSON would turn it into null, so it is refused like objects and
  // arrays.
  for (const table of [Number.POSITIVE_INFINITY, {}, []]) {
    expect(() => serialize_slot_context(fields, { table })).toThrow(new SlotContextError('table'));
  }
});

const placement = (id: string, module_id = 'm'): SlotPlacement => ({
  id: `${module_id}:${id}`,
  module_id,
  widget_id: id,
  kind: 'view',
  source: '',
  slot: 'x.y@1',
});

// In the first case the refused m:a doesn't reserve its id, so the later plain m:a is still taken
// in, and is hidden for want of a placement. In the second, old:c becomes m:c and the first
// mention wins, so the later hidden m:c has no effect. In the third, a has no module id and
// therefore can't be shown, even as an addition.
test.each<[string, boolean, FirmLayoutItem[], Record<'entries' | 'hidden' | 'refused', string[]>]>([
  [
    'an addition to a slot that takes none',
    false,
    [{ id: 'm:a', added: true }, { id: 'm:b' }, { id: 'm:a' }],
    { entries: ['m:b', 'm:c'], hidden: ['m:a', 'off:d'], refused: ['m:a'] },
  ],
  [
    'an addition, a repetition and a former module id',
    true,
    [{ id: 'm:a', added: true }, { id: 'old:c' }, { id: 'm:c', hidden: true }],
    { entries: ['m:a', 'm:c', 'm:b'], hidden: ['off:d'], refused: [] },
  ],
  [
    'what is hidden, or of no module that is on',
    true,
    [
      { id: 'm:b', hidden: true },
      { id: 'off:a', added: true },
      { id: 'a', added: true },
    ],
    { entries: ['m:c'], hidden: ['m:b', 'off:a', 'a', 'off:d'], refused: [] },
  ],
])('a firm arranges a slot: %s', (_, accepts_firm_layout, items, expected) => {
  const modules = [sample_module('m', { anciens_ids: ['old'] })];
  const placements = [placement('b'), placement('c'), placement('d', 'off')];
  const layout = { slot: 'x.y@1', items };
  // Placements that the layout doesn't mention are appended, which is why off:d is in every hidden
  // list: its module is switched off here.
  const merged = merge_firm_layout({ accepts_firm_layout }, layout, placements, (id) => id !== 'off', modules);
  const ids = (entries: { id: string }[]) => entries.map(({ id }) => id);
  expect({ entries: ids(merged.entries), hidden: ids(merged.hidden), refused: ids(merged.refused) }).toEqual(expected);
});

test('search borrows the metadata and the outline of a document, and no other panel', () => {
  // The stub keeps the expected refusals out of the test output while recording them.
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const panels_for = (consumer?: string) =>
    record_panels_for_context({ table: 'documents', entity_type: 'document' }, consumer).map(({ id }) => id);
  expect(panels_for('documentation')).toEqual(['metadata', 'structure', 'actions', 'preview']);
  expect(warn).not.toHaveBeenCalled();
  expect(panels_for('search')).toEqual(['metadata', 'structure']);
  expect(warn).toHaveBeenLastCalledWith('Panneau documentation:preview refusé : consommation non déclarée pour search');
  // Without a consumer every panel is refused, and the warning calls the consumer "inconnu".
  expect(panels_for()).toEqual([]);
  expect(warn).toHaveBeenLastCalledWith(
    'Panneau documentation:preview refusé : consommation non déclarée pour inconnu',
  );

  // Only the role and the entity id go in; the consumer, table and entity type are filled in by
  // the lookup.
  expect(record_panel_for_role('record_structure', 'd1')).toEqual({
    module_id: 'documentation',
    panel_id: 'structure',
    consumer_id: 'search',
    context: { entity_id: 'd1', table: 'documents', entity_type: 'document' },
  });
  expect(record_panel_for_role('record_actions', 'd1')).toBeUndefined();
  expect(warn).toHaveBeenLastCalledWith('Panneau de rôle record_actions absent ou ambigu');
});

test('a panel is offered with one content, in the slot of record panels', () => {
  const panel = (id: string, declared: Partial<RecordPanelDeclaration>): RecordPanelDeclaration => ({
    id,
    slot: 'shell.record_panel@1',
    label_key: '',
    icon: 'Table',
    ...declared,
  });
  const view = { table: 't', filtre_sur: 'id' };
  // Only the last qualifies: the first has two contents, the second none, and the third sits in
  // the action menu's slot.
  const record_panels = [
    panel('both', { component: 'c', view }),
    panel('neither', {}),
    panel('elsewhere', { component: 'c', slot: 'shell.action_menu@1' }),
    panel('view', { view }),
  ];
  const modules = [
    sample_module('m', { projections: [{ id: 'p', source: { kind: 'rpc', name: 'r' }, record_panels }] }),
  ];
  // toMatchObject ignores extra fields but still compares array lengths, so this also shows that
  // the other three panels are gone.
  expect(record_panels_for_context({ entity_type: 'p' }, 'm', modules)).toMatchObject([
    { id: 'view', module_id: 'm', owner_projection: 'p' },
  ]);
});

test('a surface named by two modules has no action', () => {
  const action = { id: 'a', surface: 's', gestures: [] };
  const declaring = (id: string) => sample_module(id, { contextual_actions: [action] });
  expect(contextual_action_for_surface('s', [declaring('m')])).toEqual({ module_id: 'm', action });
  // Two declarations make the surface ambiguous, and the order of the modules doesn't decide
  // between them.
  expect(contextual_action_for_surface('s', [declaring('m'), declaring('n')])).toBeUndefined();
});
