/*
 * Checks the operations of the columns model and the pure layout functions without rendering
 * anything. Most tests build a model from a small set of columns, run one operation and compare
 * what reached the host's callbacks. The layout tests call their functions directly on a stored
 * layout with one group.
 */
import { expect, test } from 'vitest';
import type { ColumnLayoutItem, FieldDescriptor } from '../model/types.ts';
import { build_columns_model, type ColumnsPanelInputs } from './columns-model.ts';
import { move_column, move_group, with_format } from './layout-drop.ts';

const text = (key: string): FieldDescriptor => ({ key, label: key, type: 'text' });
const tags = (key: string): FieldDescriptor => ({ key, label: key, type: 'text_array', group: 'classification' });
/**
 * id comes first and so is the identity column, x and y share a family and form a folder, and b
 * cannot be hidden.
 */
const COLUMNS = [text('id'), text('a'), tags('x'), tags('y'), { ...text('b'), non_masquable: true }];

type Model = ReturnType<typeof build_columns_model>;

/** What an operation hands to the host. */
function sent_by(operation: (model: Model) => void, inputs?: Partial<ColumnsPanelInputs>) {
  // Starts empty, so an expected empty object proves that the operation called none of the
  // recording callbacks.
  const sent: Record<string, unknown> = {};
  operation(
    build_columns_model({
      descriptors: COLUMNS,
      columnVisibility: {},
      typeDeTable: 'entites',
      unmergedFieldKeys: [],
      announce: () => {},
      onColumnVisibilityChange: (visibility) => Object.assign(sent, { visibility }),
      onColumnOrderChange: (order) => Object.assign(sent, { order: order.join(' ') }),
      onColumnGroupingChange: (grouping) => Object.assign(sent, { unmerged: grouping.unmergedFieldKeys }),
      onStickyColumnCountChange: (sticky) => Object.assign(sent, { sticky }),
      ...inputs,
    }),
  );
  return sent;
}

// The start is id, a, the folder of x and y, then b. Dropping a on the upper half of y puts it
// behind the whole folder, which it cannot split. An undefined order means that nothing was sent:
// the move changes nothing, takes y out of its folder or would displace id.
test.each([
  ['a', 'x', true, undefined],
  ['a', 'y', true, 'id x y a b'],
  ['b', 'x', true, 'id a b x y'],
  ['b', 'folder:classification', true, 'id a b x y'],
  ['folder:classification', 'b', false, 'id a b x y'],
  ['folder:classification', 'y', false, undefined],
  ['y', 'x', true, 'id a y x b'],
  ['y', 'a', true, undefined],
  ['b', 'id', true, undefined],
])('dragging %s over %s (upper half: %s) gives the order %s', (source, target, before, order) => {
  expect(sent_by((model) => model.place(source, target, before)).order).toBe(order);
});

test('locked columns are never hidden, and showing all goes back to the defaults', () => {
  expect(sent_by((model) => model.onToggleVisibleMany([text('id'), text('b')], false))).toEqual({});
  const hidden = { a: false, x: false, y: false };
  expect(sent_by((model) => model.onToggleAll())).toEqual({ visibility: hidden });
  expect(sent_by((model) => model.onToggleAll(), { columnVisibility: hidden })).toEqual({ visibility: {} });
});

// With all of id, a, x, y, b visible, 3 sticky columns cover only half of the folder, so its pin
// extends them to 4. At 4 the folder is wholly frozen, and its pin goes back to the 2 columns
// before it. A folder without a visible member has no pin.
test.each([
  [3, {}, 4],
  [4, {}, 2],
  [1, { a: false, y: false }, 2],
  [1, { x: false, y: false }, undefined],
])('with %i sticky columns and the visibility %j, the pin of a folder sets %s', (count, columnVisibility, sticky) => {
  const toggle = (model: Model) => model.pinOfFolder([tags('x'), tags('y')])?.toggle();
  expect(sent_by(toggle, { stickyColumnCount: count, columnVisibility }).sticky).toBe(sticky);
});

test('folder operations keep the folder in its place, and the setting of an absent column', () => {
  const unmergedFieldKeys = ['absent', 'a'];
  // The key absent stays because the catalogue does not know it, while a is dropped because it is
  // known and has no family. y is now alone in the folder, and x goes right behind it.
  expect(sent_by((model) => model.setColumnOutOfGroup(tags('x')), { unmergedFieldKeys })).toEqual({
    unmerged: ['absent', 'x'],
    order: 'id a y x b',
  });
  const columnOrder = ['x', 'a', 'b', 'y'];
  expect(sent_by((model) => model.setColumnIntoGroup(tags('x')), { unmergedFieldKeys: ['x'], columnOrder })).toEqual({
    unmerged: [],
    order: 'id a b y x',
  });
  const separate = (model: Model) => model.setColumnFamilySeparated('classification');
  expect(sent_by(separate, { columnOrder })).toEqual({ unmerged: ['x', 'y'], order: 'id x y a b' });
  expect(sent_by(separate, { typeDeTable: 'documents' })).toEqual({});
});

const GROUP = { group: 'group_a', label: 'Parties', columns: ['x'] };
const LAYOUT: ColumnLayoutItem[] = [{ column: 'b' }, { column: 'id' }, { column: 'a' }, GROUP];

// A group may not come before id, which rules out the first two drops. After a it already stands,
// and the centre of a column does not take a group.
test.each([
  ['b', 'after', false],
  ['id', 'before', false],
  ['id', 'after', true],
  ['a', 'after', false],
  ['a', 'center', false],
] as const)('a group may be dropped at %s, %s: %s', (target, zone, allowed) => {
  expect(move_group(LAYOUT, { source: 'group:group_a', target, zone }, 'id') !== null).toBe(allowed);
});

test('only a new group is given a name, also when an older one has the id that it would take', () => {
  // String serves as the naming function: it gets the number of the new group, so the second group
  // is labelled 2.
  const drop = (source: string, target: string) => move_column(LAYOUT, { source, target, zone: 'center' }, String);
  expect(drop('b', 'x')).toEqual({ layout: [LAYOUT[1], LAYOUT[2], { ...GROUP, columns: ['x', 'b'] }] });
  const created = drop('b', 'a');
  expect(created.layout).toEqual([LAYOUT[1], { group: created.new_group, label: '2', columns: ['a', 'b'] }, GROUP]);
});

test('a format is also stored for a column that the stored layout does not list yet', () => {
  // The first list is the stored layout and the second the one in effect; a and y are added from
  // the latter, and absent is kept.
  expect(with_format([{ column: 'absent' }, GROUP], [GROUP, { column: 'a' }, { column: 'y' }], 'y', 'text')).toEqual([
    { column: 'absent' },
    GROUP,
    { column: 'a' },
    { column: 'y', format: 'text' },
  ]);
});
