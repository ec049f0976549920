/*
 * Gathers what the rows need into a layout, a set of controls and a set of event handlers, each
 * memoised on its own. Handlers reach the current props and inputs through a ref that is refreshed
 * after each render, so they can stay the same objects while the caller's functions change. Values
 * that affect drawing are reduced to booleans or short text first, and only a change in these, or
 * in the other listed dependencies, gives the rows a new object.
 */
import { useLayoutEffect, useMemo, useRef } from 'react';
import { wraps_in_table } from '../model/field-descriptor.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { DEFAULT_TABLE_DISPLAY } from '../model/view-settings.ts';
import { header_label_width } from './column-metrics.ts';
import { header_label } from './column-widths.ts';
import type { RowControls } from './data-row.tsx';
import { cell_layouts, type RowEvents, type RowLayout } from './row-layout.ts';
import { row_action_count } from './table-columns.ts';
import type { InteractiveTableProps, TableColumnEntry } from './types.ts';

type LayoutInputs = Pick<RowEvents, 'select' | 'toggle_group'> & {
  active_id: string | null;
  set_active: (row: Row | null) => void;
  pressed_row: () => Row | undefined;
  columns: readonly TableColumnEntry[];
  visible: readonly FieldDescriptor[];
  widths: ReadonlyMap<string, number>;
  sticky_count: number;
  adaptive: boolean;
  selectable: boolean;
};

/**
 * What all rows share, in three objects that keep their identity as long as they can. Callers write their handlers
 * inline; if rows received those, editing one cell would render every row again.
 */
export function useRowLayout(props: InteractiveTableProps, inputs: LayoutInputs) {
  const { descriptors, relation_inputs, colorRules, tableDisplay: display = DEFAULT_TABLE_DISPLAY } = props;
  const { columns, visible, widths, sticky_count, adaptive, selectable } = inputs;

  // Filled after each commit, hence no dependency list on the effect. Code that runs during render
  // must not rely on it, as it still holds the previous props then.
  const latest = useRef({ props, inputs });
  useLayoutEffect(() => {
    latest.current = { props, inputs };
  });

  // Built once, so everything in here has to go through the ref; a prop captured directly would
  // stay that of the first render.
  const events = useMemo<RowEvents>(
    () => ({
      select: (place, extend) => latest.current.inputs.select(place, extend),
      toggle_group: (path) => latest.current.inputs.toggle_group(path),
      open: (row, newTab) => latest.current.props.onOpenRow?.(row, { newTab }),
      // Opens the row on which the press began, which may differ from the one now under the
      // pointer. Without such a row nothing happens.
      open_pressed(newTab) {
        const { props, inputs } = latest.current;
        const row = inputs.pressed_row();
        if (row) props.onOpenRow?.(row, { newTab });
      },
      remove: (row) => latest.current.props.onDeleteRow?.(row),
      enter: (row) => latest.current.props.onRowPointerEnter?.(row),
      leave: (row) => latest.current.props.onRowPointerLeave?.(row),
      // With row 7 active, toggling row 7 clears the mark and toggling row 8 moves it there.
      toggle_active(row) {
        const { props, inputs } = latest.current;
        inputs.set_active(props.getRowId(row) === inputs.active_id ? null : row);
      },
      // Focus only moves a mark that exists already: with no active row it marks nothing, and
      // within the active row it sets nothing again.
      follow_focus(row) {
        const { props, inputs } = latest.current;
        if (inputs.active_id !== null && props.getRowId(row) !== inputs.active_id) inputs.set_active(row);
      },
    }),
    [],
  );

  // A column is narrow when its header label, with its icon unless hidden, no longer fits. A label
  // needing 95 in a column of 80 is narrow; a column without a known width counts as 0. Outside
  // adaptive mode no column is.
  const is_narrow = ({ descriptor }: TableColumnEntry) => {
    const with_icon = !props.hiddenIconFieldKeys?.includes(descriptor.key);
    return adaptive && (widths.get(descriptor.key) ?? 0) < header_label_width(header_label(descriptor), with_icon);
  };
  // One digit a column: as a text it stays equal while widths change without any column crossing its limit.
  const narrow_columns = columns.map((column) => Number(is_narrow(column))).join('');

  // Only the presence of the handler matters to the layout. A new inline function leaves this
  // boolean equal, and the wrapper below finds the new one through the ref.
  const can_commit = props.onCommitCell !== undefined;
  const layout = useMemo<RowLayout>(() => {
    const commit = (row: Row, key: string, value: unknown) => latest.current.props.onCommitCell?.(row, key, value);
    return {
      cells: cell_layouts(columns, sticky_count, display, (index) => narrow_columns[index] === '1'),
      settings: {
        onCommitCell: can_commit ? commit : undefined,
        relation_inputs,
        colorRules,
        hauteurAuContenu: visible.some(wraps_in_table),
      },
      adaptive,
      descriptors,
      visible,
      display,
      selectable,
    };
  }, [
    columns,
    sticky_count,
    display,
    narrow_columns,
    can_commit,
    relation_inputs,
    colorRules,
    adaptive,
    descriptors,
    visible,
    selectable,
  ]);

  const { rowIdentityLabel, openRowLabel, deleteRowLabel, rowActions } = props;
  // These flags stand for the handlers among the dependencies below, for the same reason as above.
  const can_open = props.onOpenRow !== undefined;
  // On unless the caller turns it off explicitly; an undefined value counts as yes.
  const can_open_tab = props.opensTabs !== false;
  const can_delete = props.onDeleteRow !== undefined;
  const can_preview = props.onActiveRowChange !== undefined;
  const has_actions = row_action_count(props) !== undefined;
  const controls = useMemo<RowControls>(
    () => ({
      rowIdentityLabel,
      openRowLabel,
      deleteRowLabel,
      rowActions,
      can_open,
      can_open_tab,
      can_delete,
      can_preview,
      has_actions,
    }),
    [
      rowIdentityLabel,
      openRowLabel,
      deleteRowLabel,
      rowActions,
      can_open,
      can_open_tab,
      can_delete,
      can_preview,
      has_actions,
    ],
  );

  return { layout, controls, events };
}
