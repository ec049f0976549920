/*
 * Covers the functions behind saved views, pins and dashboard layouts with literal input, without
 * rendering or a back end. Some cases pass one function's output to another, so that what is
 * written must also be readable. Damaged entries sit among sound ones to show what is dropped and
 * what is repaired.
 */
import { expect, test } from 'vitest';
import { condition } from '../model/sample-fields.ts';
import { parse_view_config } from '../model/view-config.ts';
import {
  add_block,
  type DashboardLayout,
  move_block_before,
  move_block_by,
  parse_dashboard_layout,
} from './dashboard-layout.ts';
import {
  impose_filter_conditions,
  pinned_views,
  saved_view_descriptors,
  strip_filter_nodes,
  system_view_descriptors,
  view_configs_differ,
  with_pinned,
} from './saved-views.ts';
import { parse_view_pins, pinned_view_ids, toggle_pin_entries } from './view-pins.ts';

const config = parse_view_config({});

test('a pin is stored only while it differs from the default', () => {
  const [recent, all] = ['system:documents:recent', 'system:documents:all'];
  // `recent` is a default pin, so unpinning it needs an entry, and pinning it again removes that
  // entry. For `v`, which is no default, it is the other way round.
  const unpinned = toggle_pin_entries([], recent, false, [recent]);
  expect(unpinned).toEqual([{ view_id: null, system_view_id: recent, pinned: false }]);
  expect(toggle_pin_entries(unpinned, recent, true, [recent])).toEqual([]);
  expect(toggle_pin_entries(toggle_pin_entries([], 'v', true), 'v', false)).toEqual([]);

  // A bare string counts as a pinned view id, while the entry without an id and the number are
  // dropped. `recent` is stored as unpinned, so its default does not bring it back.
  const stored = ['old', ...unpinned, { view_id: null, system_view_id: all, pinned: true }, { view_id: null }, 7];
  expect([...pinned_view_ids(parse_view_pins(stored), [recent])]).toEqual(['old', all]);
});

test('pinned views start with the default ones, and their names keep following the language', () => {
  let name = 'Tout';
  const first = {
    slug: 'a',
    config,
    get name() {
      return name;
    },
  };
  const views = system_view_descriptors('k', [first, ...['b', 'c'].map((slug) => ({ slug, name: slug, config }))]);
  // The defaults come as c, b and only a and c are pinned, so b drops out and a follows c.
  const pinned = pinned_views(views, ['system:k:c', 'system:k:b'], new Set(['system:k:a', 'system:k:c']));
  const copies = pinned.map((view) => with_pinned(view, true));
  // Changed after the copies were made: a plain spread would have frozen 'Tout' in them, whereas a
  // getter passed on at each step reads 'All'.
  name = 'All';
  expect(copies.map((view) => view.name)).toEqual(['c', 'All']);
  expect(() => pinned_views(views, ['x'], new Set())).toThrow('Vue système épinglée inconnue : x');
});

test('a personal view belongs to its author and a firm view to the administrators', () => {
  const rows = [
    { id: 'own', scope: 'perso', author_id: 'me', config: 'damaged' },
    { id: 'other', scope: 'perso', author_id: 'her' },
    { id: 'firm', scope: 'tenant', author_id: 'me' },
    { id: 'odd', scope: 'global' },
  ];
  const rights = (kind: string, role: 'admin' | 'membre') =>
    saved_view_descriptors(kind, rows, { userId: 'me', role }).map(({ canDelete }) => canDelete);
  // The reader is the author of `firm`, yet only the admin role allows its deletion. Four rows
  // give three answers because the scope `global` is skipped.
  expect(rights('k', 'membre')).toEqual([true, false, false]);
  expect(rights('k', 'admin')).toEqual([true, false, true]);
  expect(['dashboard', 'dashboard:seo', 'module_columns:x'].flatMap((kind) => rights(kind, 'admin'))).toEqual([]);
});

test('a screen adds its conditions to a filter, and takes them away at any depth', () => {
  const [imposed, a, b] = [condition('is', 'now', 'imposed'), condition('is', 'x', 'a'), condition('is', 'y', 'b')];
  const all = { id: 'root', conjunction: 'and', children: [a, b] } as const;
  const any = { ...all, conjunction: 'or' } as const;
  expect(impose_filter_conditions(all, [imposed])).toEqual({ ...all, children: [imposed, a, b] });
  // Adding the condition straight into an `or` group would let through rows that match only a or
  // b, so that group moves one level down under its own id.
  const both = impose_filter_conditions(any, [imposed]);
  expect(both).toEqual({ ...all, children: [imposed, { ...any, id: 'root-own' }] });
  expect(impose_filter_conditions({ ...any, children: [] }, [imposed]).children).toEqual([imposed]);

  const nested = { ...all, children: [{ ...any, id: 'g', children: [a, imposed] }] };
  const stripped = strip_filter_nodes({ ...config, filterTree: nested }, ['imposed']).filterTree;
  expect(stripped).toEqual({ ...all, children: [{ ...any, id: 'g', children: [a] }] });
});

test('the order of object keys is no change, the order of a list is', () => {
  const differ = (a: object, b: object) => view_configs_differ(parse_view_config(a), parse_view_config(b));
  expect(differ({ columnSizing: { a: 1, b: 2 } }, { columnSizing: { b: 2, a: 1 } })).toBe(false);
  expect(differ({ columnOrder: ['a', 'b'] }, { columnOrder: ['b', 'a'] })).toBe(true);
});

test('a stored layout keeps what is readable', () => {
  // The second `a`, the empty id and null are dropped. The first `a` stays, but its span of 8
  // becomes 6 and its 10 rows are left out.
  const blocks = [{ id: 'a', span: 8, rows: 10 }, { id: 'a' }, { id: '' }, null, { id: 'b', span: 12, rows: 5 }];
  expect(parse_dashboard_layout({ blocks, slot: 'seo.home@1' })).toEqual({
    blocks: [
      { id: 'a', span: 6 },
      { id: 'b', span: 12, rows: 5 },
    ],
    slot: 'seo.home@1',
  });
  expect(parse_dashboard_layout({ blocks: [], slot: 'seo.home@0' })).toEqual({ blocks: [], slot_invalid: true });
  expect(parse_dashboard_layout({ blocks: {} })).toBeNull();
});

test('blocks move within the list, and none is added that would not be read back', () => {
  const layout: DashboardLayout = { blocks: ['a', 'b', 'c'].map((id) => ({ id, span: 6 })) };
  const order = ({ blocks }: DashboardLayout) => blocks.map(({ id }) => id).join('');
  const moves = [
    move_block_before(layout, 'a', 'c'),
    move_block_before(layout, 'c', 'a'),
    move_block_by(layout, 'b', 1),
    move_block_by(layout, 'a', -1),
    move_block_by(layout, 'x', 1),
  ];
  // A block that moves down lands behind its target, so a onto c gives bca. A move past the edge
  // or of an unknown id leaves the order alone.
  expect(moves.map(order)).toEqual(['bca', 'cab', 'acb', 'abc', 'abc']);

  let grown = layout;
  for (let index = 0; index < 70; index += 1) grown = add_block(grown, { id: `n${index}`, span: 3 });
  // 3 blocks and 70 additions would make 73, but adding stops at 60, and the full layout then
  // survives parsing unchanged.
  expect(grown.blocks).toHaveLength(60);
  expect(parse_dashboard_layout(grown)).toEqual(grown);
});
