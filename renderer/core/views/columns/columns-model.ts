/*
 * Turns the state of a view into the rows of its columns panel and the operations on them. The
 * inputs are read once into the order, the visible keys, the folds and the entries, and all
 * operations work from that one result. Nothing is stored here: an operation computes new values
 * and hands them to the host's callbacks. A model describes a single state, so it has to be built
 * again from the host's next inputs.
 */
import {
  type ColumnEntry,
  entry_column_keys,
  order_columns,
  resolve_column_layout_entries,
} from '../model/column-layout.ts';
import { move_entry_by_offset } from '../model/column-moves.ts';
import {
  build_family_column_entries,
  type FamilyFoldState,
  family_anchor_key,
  family_fold_sources,
  gather_family_keys,
  is_entity_table,
  place_after_family_anchor,
  place_member_after_anchor,
  rule_forced_unmerged_keys,
  toggle_family_fold,
  toggle_member_merge,
} from '../model/family-columns.ts';
import {
  find_field,
  is_column_visible,
  strip_unmaskable_visibility,
  visible_fields,
} from '../model/field-descriptor.ts';
import { family_field_keys, field_family } from '../model/field-families.ts';
import type { ColorRule, ColumnVisibility, FieldDescriptor, FieldFamily } from '../model/types.ts';
import { is_locked_column } from './column-catalogue.ts';
import { move_folder_member, pin_range, place_entry } from './column-order.ts';
import type { ColumnsPanelHostProps, PinState } from './panel-props.ts';

/** Each callback receives the complete new value of its keys of the view's configuration. */
export type ColumnsPanelInputs = ColumnsPanelHostProps & {
  descriptors: readonly FieldDescriptor[];
  /** Every column that may be offered; `descriptors` by default. */
  column_catalogue?: readonly FieldDescriptor[];
  columnVisibility: ColumnVisibility;
  onColumnVisibilityChange: (visibility: Record<string, boolean>) => void;
  columnOrder?: readonly string[];
  onColumnOrderChange?: (order: string[]) => void;
  typeDeTable?: string | null;
  /**
   * Must be passed for folders to be available at all; an empty list is enough and means that no
   * column was taken out of its folder.
   */
  unmergedFieldKeys?: readonly string[];
  expandedFieldFamilies?: readonly FieldFamily[];
  onColumnGroupingChange?: (grouping: FamilyFoldState) => void;
  stickyColumnCount?: number;
  onStickyColumnCountChange?: (count: number) => void;
  colorRules?: readonly ColorRule[];
  initial_column_search?: string;
};

type Columns = ReturnType<typeof read_columns>;

/** The entries of the columns panel and the operations on them, for one state of a view. */
export function build_columns_model(inputs: ColumnsPanelInputs) {
  const columns = read_columns(inputs);
  return {
    column_count: columns.catalogue.length,
    allRows: columns.entries,
    identityKey: columns.identity_key,
    groupingEnabled: columns.folding,
    forcedKeys: columns.forced,
    ...visibility_operations(inputs, columns),
    ...order_operations(inputs, columns),
    ...folder_operations(inputs, columns),
    ...pin_operations(inputs, columns),
  };
}

/**
 * Derives everything that the operations share, so that they agree on one order and one set of
 * visible keys.
 */
function read_columns(inputs: ColumnsPanelInputs) {
  const { column_layout, colorRules, unmergedFieldKeys, expandedFieldFamilies = [] } = inputs;
  const catalogue = visible_fields(inputs.column_catalogue ?? inputs.descriptors);
  const ordered = order_columns(catalogue, inputs.columnOrder ?? []);
  const visible = catalogue.filter((column) => is_column_visible(column, inputs.columnVisibility));
  const visible_keys = new Set(visible.map(({ key }) => key));

  // Folders need a host that can store the grouping, a list of unmerged keys and an entity table.
  // If one of these is missing there are no folds, and the folder operations find nothing to act
  // on.
  const folding = Boolean(inputs.onColumnGroupingChange && unmergedFieldKeys && is_entity_table(inputs.typeDeTable));
  const state = { unmergedFieldKeys: unmergedFieldKeys ?? [], expandedFieldFamilies };
  const folds = folding
    ? family_fold_sources({ descriptors: catalogue, visibleDescriptors: visible, state, colorRules, folding })
    : [];

  // The identity column is the first of the catalogue, not of the stored order. A layout, when
  // there is one, replaces the family folders as the source of the entries.
  return {
    catalogue,
    identity_key: catalogue[0]?.key,
    order: ordered.map(({ key }) => key),
    visible_keys,
    folding,
    state,
    folds,
    forced: rule_forced_unmerged_keys(visible, colorRules, folding),
    entries: column_layout
      ? resolve_column_layout_entries(column_layout, ordered)
      : build_family_column_entries(ordered, folds, visible_keys),
  };
}

function visibility_operations(inputs: ColumnsPanelInputs, { catalogue, identity_key, visible_keys }: Columns) {
  const { descriptors, columnVisibility, onColumnVisibilityChange } = inputs;
  // Locked columns are looked up in both lists, since the descriptors of the view and the offered
  // catalogue may differ.
  const locked_keys = new Set(
    [...descriptors, ...catalogue].filter((column) => is_locked_column(column, identity_key)).map(({ key }) => key),
  );
  const hideable = catalogue.filter((column) => !is_locked_column(column, identity_key));
  // Locked columns are left out here; as they stay visible, counting them would keep the button on
  // hiding all and never offer to show all.
  const anyVisible = hideable.some(({ key }) => visible_keys.has(key));
  // Later keys win, so the changed columns override the stored map, and settings of other columns
  // are carried over.
  const with_columns = (changed: readonly FieldDescriptor[], on: boolean) => ({
    ...columnVisibility,
    ...Object.fromEntries(changed.map(({ key }) => [key, on])),
  });

  // Locked columns are dropped from the request first. If nothing remains, as when hiding the
  // identity column alone, the host is not called.
  function set_visible(chosen: readonly FieldDescriptor[], on: boolean) {
    const changed = chosen.filter(({ key }) => !locked_keys.has(key));
    if (changed.length > 0)
      onColumnVisibilityChange(strip_unmaskable_visibility(descriptors, with_columns(changed, on)));
  }

  return {
    anyVisible,
    isVisible: (column: FieldDescriptor) => is_column_visible(column, columnVisibility),
    onToggleVisibleMany: set_visible,
    onToggleVisible: (column: FieldDescriptor, on: boolean) => set_visible([column], on),
    // Showing all means going back to each column's default.
    onToggleAll: () =>
      onColumnVisibilityChange(anyVisible ? strip_unmaskable_visibility(catalogue, with_columns(hideable, false)) : {}),
  };
}

/**
 * Sends an order only if it differs from the present one at some position, so a move that ends
 * where it began writes nothing. The keys must be the same set of columns as the present order,
 * because only positions are compared.
 */
function send_order(inputs: ColumnsPanelInputs, { order }: Columns, keys: string[]): void {
  if (keys.some((key, index) => key !== order[index])) inputs.onColumnOrderChange?.(keys);
}

function order_operations(inputs: ColumnsPanelInputs, columns: Columns) {
  const { entries, identity_key } = columns;

  // A null result means that the move is not possible. An order that no longer starts with the
  // identity column is refused too, whichever operation produced it.
  function send(moved: readonly ColumnEntry[] | null) {
    const keys = moved && entry_column_keys(moved);
    if (keys && keys[0] === identity_key) send_order(inputs, columns, keys);
  }

  return {
    setColumnRowOrder: (index: number, offset: number) => send(move_entry_by_offset(entries, index, offset, 1)),
    setColumnMemberOrder: (family: FieldFamily, key: string, offset: number) =>
      send(move_folder_member(entries, family, key, offset)),
    place: (source: string, target: string, before: boolean) => send(place_entry(entries, source, target, before)),
  };
}

function folder_operations(inputs: ColumnsPanelInputs, columns: Columns) {
  const { catalogue, entries, order, visible_keys, folds, forced, state } = columns;

  // Members come in the order of the entries, which the anchor computations below rely on. The
  // list is empty when the family has no folder at present.
  const folder_members = (family: FieldFamily | null) =>
    entries.flatMap((entry) => (entry.kind === 'folder' && entry.family === family ? entry.members : []));

  // May call two callbacks for one operation, the grouping first and then the order. The host has
  // to apply the second on top of the first, or one of the changes is lost.
  function send(next: FamilyFoldState, new_order?: string[]) {
    // A column that is absent for now, such as one of the other relation mode, keeps its setting.
    const is_absent = (key: string) => state.unmergedFieldKeys.includes(key) && !find_field(catalogue, key);
    inputs.onColumnGroupingChange?.({
      ...next,
      unmergedFieldKeys: family_field_keys(next.unmergedFieldKeys, catalogue, is_absent),
    });
    if (new_order) send_order(inputs, columns, new_order);
  }

  // Taking a column out and putting it back are the same toggle of its merge state; only the
  // function that finds its new place differs. With id, a, x, y, b and a folder of x and y, taking
  // out x gives id, a, y, x, b.
  function toggle_member(column: FieldDescriptor, place: typeof place_after_family_anchor) {
    const family = field_family(column);
    const fold = folds.find((found) => found.family === family);
    if (!fold) return;
    const family_columns = fold.sources.map(({ descriptor }) => descriptor);
    // The column itself is left out, so that its place is found relative to the members that it
    // leaves or joins.
    const others = folder_members(family).filter(({ key }) => key !== column.key);
    send(toggle_member_merge(column, state, family_columns, forced), place(order, column.key, others, visible_keys));
  }

  return {
    setColumnOutOfGroup: (column: FieldDescriptor) => toggle_member(column, place_after_family_anchor),
    setColumnIntoGroup: (column: FieldDescriptor) => toggle_member(column, place_member_after_anchor),
    // Acts only on a grouped family. Its members are gathered at the anchor so that they stay
    // together without the folder: id, x, a, b, y becomes id, x, y, a, b.
    setColumnFamilySeparated(family: FieldFamily) {
      const fold = folds.find((found) => found.family === family && found.grouped);
      if (!fold) return;
      const members = folder_members(family);
      const keys = members.map(({ key }) => key);
      send(toggle_family_fold(fold, state), gather_family_keys(order, keys, family_anchor_key(members, visible_keys)));
    },
    // The reverse for a family that is not grouped. Only the grouping is sent; the stored order
    // stays as it is.
    setColumnFamilyRegrouped(family: FieldFamily) {
      const fold = folds.find((found) => found.family === family && !found.grouped);
      if (fold) send(toggle_family_fold(fold, state));
    },
  };
}

function pin_operations(inputs: ColumnsPanelInputs, { entries, identity_key, visible_keys }: Columns) {
  const { stickyColumnCount = 1, onStickyColumnCountChange } = inputs;
  // Sticky columns are counted along the visible columns only. The identity column counts even if
  // the visibility map says that it is hidden.
  const visible_order = entry_column_keys(entries).filter((key) => key === identity_key || visible_keys.has(key));

  // Gives undefined when the host cannot store the count or the members have no range to pin, and
  // then no pin can be offered. Otherwise the toggle sends a complete new count: for a folder at
  // positions 3 and 4, a count of 3 becomes 4, and a count of 4 becomes 2.
  function pin_state(members: readonly FieldDescriptor[]): PinState | undefined {
    if (!onStickyColumnCountChange) return undefined;
    const keys = members.map(({ key }) => key);
    const range = pin_range(visible_order, keys, stickyColumnCount);
    return range && { frozen: range.frozen, toggle: () => onStickyColumnCountChange(range.toggled_count) };
  }

  return { pinOfFolder: pin_state, pinOf: (column: FieldDescriptor) => pin_state([column]) };
}
