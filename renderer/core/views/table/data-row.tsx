/*
 * Draws one data row of the grid: the leading columns, an optional selection box inside the first
 * cell, and a last cell with the action buttons. `DataRow` works out what the whole row shares
 * (its name, its fill, its marks) and hands each `GridCell` only what that cell needs. User
 * actions travel the other way, through `events`, with the row or its id bound in. Both components
 * are memoised, so the shared `layout`, `controls` and `events` objects must keep their identity
 * between renders, or every row is drawn again.
 */
import { clsx } from 'clsx';
import { type CSSProperties, memo, type ReactNode, type Ref, useState } from 'react';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';
import { cut_text } from '../cells/cell-focus.ts';
import { clip_line } from '../cells/cell-rules.ts';
import { KeepLine } from '../cells/keep-line.tsx';
import { useLazyTooltip } from '../cells/lazy-tooltip.tsx';
import { color_rule_fill, match_row_color_rule } from '../model/color-rules.ts';
import { field_value } from '../model/field-descriptor.ts';
import { table_search_text } from '../model/quick-search.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { value_chips } from '../model/value-chips.ts';
import { CHIP_WIDTH_CAP, chip_width } from './column-metrics.ts';
import { row_identity_label } from './family-values.ts';
import { record_gestures } from './row-gestures.ts';
import { type CellLayout, type RowEvents, type RowLayout, uncover_cell_buttons } from './row-layout.ts';
import { focus_next_row } from './row-steps.ts';
import { SelectionBox } from './selection-box.tsx';
import { column_cell } from './table-cell.tsx';
import { column_members } from './table-columns.ts';
import type { InteractiveTableProps } from './types.ts';

/** The caller's part of a row: which buttons there are, and the functions that name or draw them. */
export type RowControls = Pick<
  InteractiveTableProps,
  'rowIdentityLabel' | 'openRowLabel' | 'deleteRowLabel' | 'rowActions'
> & { can_open: boolean; can_open_tab: boolean; can_delete: boolean; can_preview: boolean; has_actions: boolean };

type DataRowProps = {
  ref?: Ref<HTMLDivElement>;
  row: Row;
  id: string;
  /** Among the lines of the page, group headers included. */
  index: number;
  /**
   * Sent with the id to `events.select`. It is kept apart from `index`, which here serves only
   * `data-index` and the stripes.
   */
  displayIndex: number;
  /** The position reported to assistive technology. */
  position: number;
  selected: boolean;
  /** True when no other row is selected: its buttons then stay visible. */
  selectedAlone: boolean;
  /**
   * An active row is coloured like a selected one, shows its preview button as pressed and keeps
   * its `KeepLine` mounted.
   */
  active: boolean;
  /** How many leading columns are drawn. */
  columnCount: number;
  /**
   * `layout.cells` holds the full list of columns, of which `columnCount` draws the first ones.
   */
  layout: RowLayout;
  controls: RowControls;
  events: RowEvents;
};

const REVEAL_CLASSES = hover_reveal_classes({ focusWithin: false, transition: false });
/**
 * The margin centres a height of 16px in the first line: with `--first-line` at 32px it is (32 -
 * 16) / 2 = 8px. The last class reveals the box in every row while the grid carries
 * `data-selecting`.
 */
const ROW_BOX_CLASSES = `${REVEAL_CLASSES} ms-2 mt-[calc((var(--first-line)-16px)/2)] group-data-selecting/grid:revealed`;
const ACTION_REVEAL_CLASSES = `${REVEAL_CLASSES} group-data-shows-actions:revealed -outline-offset-2`;
const BUTTON_CLASSES = merge_classes(icon_button_classes({ row: true }), ACTION_REVEAL_CLASSES);
const DELETE_CLASSES = merge_classes(icon_button_classes({ row: true, destructive: true }), ACTION_REVEAL_CLASSES);
/**
 * Has no reveal classes, unlike the other buttons, so the preview button of the active row stays
 * visible without hover or focus.
 */
const PRESSED_CLASSES = merge_classes(
  icon_button_classes({ row: true, active: true }),
  'bg-accent-subtle -outline-offset-2',
);
/**
 * The wrapper is revealed as a whole, so it must also stay out while the focus is on something
 * inside it, or while a control inside it has its menu expanded.
 */
const MODULE_ACTIONS_CLASSES = `flex items-center gap-1 ${ACTION_REVEAL_CLASSES} focus-within:revealed has-aria-expanded:revealed`;

/** The ring is drawn once more above the sticky cells, which cover a part of it. It also lies on the row's border. */
const FOCUS_RING_CLASSES =
  '-outline-offset-2 focus-visible:relative focus-visible:after:pointer-events-none focus-visible:after:absolute focus-visible:after:inset-[0_0_-1px] focus-visible:after:z-1 focus-visible:after:-outline-offset-2 focus-visible:after:[outline:inherit]';

export const DataRow = memo(function DataRow(props: DataRowProps) {
  const { ref, row, id, index, selected, active, layout, controls, events } = props;
  const { display, settings, selectable, cells, visible } = layout;
  const t = useTranslate();
  // React's focus and blur events bubble, so this covers the row and everything in it. When the
  // focus moves between two buttons of the row, `relatedTarget` is still inside and the flag stays
  // true; when it goes nowhere, `contains(null)` is false and the flag drops.
  const [has_focus, set_has_focus] = useState(false);
  const [first_field] = visible;
  // `??` falls back only on null or undefined. An empty string from `rowIdentityLabel` is kept,
  // and the buttons then take their generic labels instead of the named ones.
  const row_text = controls.rowIdentityLabel?.(row) ?? (first_field ? table_search_text(first_field)(row) : '');
  const name = clip_line(row_text.trim());
  // The search for a label is made only when some column is a family, since it may walk through
  // all visible fields. Otherwise the cells get an empty string.
  const has_family = cells.some(({ column }) => column.kind === 'family');
  const row_label = has_family ? row_identity_label(row, visible, controls.rowIdentityLabel) : '';

  // The rules are matched against `layout.descriptors`, not against the visible columns.
  const rule = settings.colorRules && match_row_color_rule(settings.colorRules, layout.descriptors, row);
  const fill = rule ? color_rule_fill(rule, 'row') : null;
  // The colour travels as a custom property because the class `bg-(--row-fill)` reads it. On a
  // marked row the property is still set, but that class is left out.
  const fill_style: (CSSProperties & { '--row-fill': string }) | undefined = fill ? { '--row-fill': fill } : undefined;
  // One background wins, in this order: mark, rule fill, horizontal stripe, plain surface.
  // Vertical stripes are drawn only without a mark and without a fill, and give way on hover.
  const is_marked = selected || active;
  // `index` also counts group headers, so the stripes alternate by line on the page. With a header
  // at index 0, the data row at 1 is striped (1 % 2 = 1) and the one at 2 is plain.
  const is_striped = display.horizontalStripes && index % 2 === 1;

  // This is a new element at each render, so the first cell of a selectable row is always drawn
  // again with its row. The other cells get `false` as `leading` and can be skipped when only the
  // selection changes.
  const selection_box = selectable && (
    <SelectionBox
      checked={selected}
      label={t(name ? 'core.table_view.select_named' : 'core.table_view.select_row', { name })}
      onClick={(event) => events.select({ id, display_index: props.displayIndex }, event.shiftKey)}
      className={ROW_BOX_CLASSES}
    />
  );

  // React would write a false `data-*` value as the text "false", which presence selectors such as
  // `group-data-shows-actions` would still match; `|| undefined` leaves the attribute out.
  // `aria-selected` does keep its false, to tell an unselected row from one that cannot be
  // selected.
  return (
    <div
      ref={ref}
      role="row"
      data-slot="data-row"
      data-index={index}
      data-row-id={id}
      data-selected={selected || undefined}
      data-active={active || undefined}
      data-shows-actions={props.selectedAlone || undefined}
      aria-rowindex={props.position}
      aria-selected={selectable ? selected : undefined}
      {...record_gestures({
        active,
        can_open: controls.can_open,
        can_preview: controls.can_preview,
        // The same event as the preview button in the actions cell, so both ways toggle the same
        // state.
        toggle_active: () => events.toggle_active(row),
        follow_focus: () => events.follow_focus(row),
        open: (new_tab) => events.open(row, new_tab),
        open_pressed: events.open_pressed,
        step: focus_next_row,
      })}
      onFocus={() => set_has_focus(true)}
      onBlur={({ currentTarget, relatedTarget }) => set_has_focus(currentTarget.contains(relatedTarget))}
      onPointerEnter={() => events.enter(row)}
      onPointerLeave={() => events.leave(row)}
      style={fill_style}
      className={clsx(
        // Isolated, a row is painted once and reused while the grid scrolls.
        `group isolate grid grid-cols-(--table-columns) ${FOCUS_RING_CLASSES}`,
        settings.hauteurAuContenu ? 'min-h-(--row-h)' : 'h-(--row-h) grid-rows-[100%] contain-layout contain-size',
        display.horizontalBorders && 'border-border-subtle border-b',
        is_marked ? 'bg-accent-subtle' : 'hover:bg-surface-raised',
        !is_marked && (fill ? 'bg-(--row-fill)' : is_striped ? 'bg-surface-structure' : 'bg-surface-core'),
        !is_marked && !fill && display.verticalStripes && 'not-hover:[--column-stripe:var(--color-surface-structure)]',
        controls.can_preview && 'cursor-pointer',
      )}
    >
      {cells.slice(0, props.columnCount).map((cell, column_index) => (
        <GridCell
          key={cell.column.descriptor.key}
          cell={cell}
          index={column_index}
          row={row}
          rowLabel={row_label}
          layout={layout}
          leading={column_index === 0 && selection_box}
        />
      ))}
      {controls.has_actions && row_actions_cell(props, name, t)}
      {/* Scrolled out of view, it would pass the focus to another row, which Enter would then open. */}
      {(active || has_focus) && <KeepLine />}
    </div>
  );
});

type GridCellProps = {
  cell: CellLayout;
  index: number;
  row: Row;
  rowLabel: string;
  layout: RowLayout;
  leading: ReactNode;
};

const GridCell = memo(function GridCell({ cell, index, row, rowLabel, layout, leading }: GridCellProps) {
  const { column } = cell;
  // Set only in an adaptive layout. The cell then becomes a tab stop, so that the keyboard can
  // reach the tooltip.
  const long_labels = layout.adaptive ? long_chip_labels(column.descriptor, row) : undefined;
  // Called even when there are no long labels, because hooks must run in the same order at each
  // render.
  const { triggers, tooltip } = useLazyTooltip(long_labels);
  // Computed from the cell's element when the mouse enters, so drawing the rows does not wait for
  // it. It serves as the title only when `cell_title` returns undefined.
  const [whole_text, set_whole_text] = useState<string>();
  return (
    <div
      role="gridcell"
      aria-colindex={index + 1}
      title={cell_title(cell, row) ?? whole_text}
      tabIndex={long_labels ? 0 : undefined}
      onMouseEnter={({ currentTarget }) => set_whole_text(cut_text(currentTarget))}
      {...triggers}
      onPointerOver={uncover_cell_buttons}
      onFocusCapture={uncover_cell_buttons}
      className={long_labels && !cell.style ? `${cell.className} relative` : cell.className}
      style={cell.style}
    >
      {leading}
      {column_cell({ column, row, rowLabel, settings: layout.settings })}
      {tooltip}
    </div>
  );
});

function cell_title({ column, is_narrow }: CellLayout, row: Row): string | undefined {
  // A descriptor with its own title function has the last word here: a null from it becomes
  // undefined and the text of a narrow column is not tried.
  if (column.descriptor.cellTitleFor) return column.descriptor.cellTitleFor(row) ?? undefined;
  if (!is_narrow) return undefined;
  // A column can have several members. Empty texts are dropped before joining, so "Open", "" and
  // "Paris" give "Open, Paris"; if all are empty, the result is undefined rather than an empty
  // title.
  const texts = column_members(column).map((member) => table_search_text(member)(row));
  return clip_line(texts.filter(Boolean).join(', ')) || undefined;
}

/**
 * A chip exactly as wide as the cap still counts as fitting.
 */
const is_long_chip = ({ label }: { label: string }) => chip_width(label) > CHIP_WIDTH_CAP;

/** All labels of the cell, when one of them is too wide for a chip. */
function long_chip_labels(descriptor: FieldDescriptor, row: Row): string | undefined {
  // Other field types, and fields without a list of values, get no tooltip. A cell without chips
  // gets none either, as `some` is false on an empty list.
  const { type, enumValues } = descriptor;
  if ((type !== 'enum' && type !== 'text_array') || !enumValues?.length) return undefined;
  const chips = value_chips(descriptor, field_value(descriptor, row));
  return chips.some(is_long_chip) ? chips.map(({ label }) => label).join(', ') : undefined;
}

/**
 * The cell only covers the columns that scroll under it while the pointer or the focus brings its buttons out. The
 * preview button of the active row, which stays, covers no more than its own place.
 */
const ACTIONS_CELL_CLASSES = clsx(
  'sticky right-0 z-1 -col-start-2 flex items-start justify-end gap-1 px-2 pt-[calc((var(--first-line)-var(--row-btn-size))/2)]',
  'focus-within:bg-inherit group-hover:bg-inherit group-data-shows-actions:bg-inherit',
  'has-data-[state=open]:bg-inherit [@media(hover:none)]:bg-inherit',
);

/**
 * Called as a plain function, not rendered as a component, so it must not use hooks; `t` is passed
 * in for that reason. Its column index follows all the columns, not just the drawn ones: with 5
 * columns it is 6, however many are drawn.
 */
function row_actions_cell({ row, active, layout, controls, events }: DataRowProps, name: string, t: Translate) {
  // Also serves as the name inside the label of the new-tab button, so both buttons speak of the
  // same target.
  const open_label =
    controls.openRowLabel?.(row) ?? t(name ? 'core.table_view.open_named' : 'core.table_view.open_row', { name });
  // Evaluated once, then tested: when nothing would be drawn, the wrapper is left out too and adds
  // no gap between the buttons.
  const module_actions = controls.rowActions?.(row);
  return (
    <div
      role="gridcell"
      aria-colindex={layout.cells.length + 1}
      data-slot="row-actions"
      className={ACTIONS_CELL_CLASSES}
    >
      {controls.can_open && (
        <>
          <button
            type="button"
            aria-label={open_label}
            onClick={(event) => events.open(row, event.ctrlKey || event.metaKey)}
            className={BUTTON_CLASSES}
          >
            <Icon.Eye />
          </button>
          {controls.can_open_tab && (
            <button
              type="button"
              aria-label={t('core.table_view.open_in_new_tab', { name: open_label })}
              onClick={() => events.open(row, true)}
              className={BUTTON_CLASSES}
            >
              <Icon.ExternalLink />
            </button>
          )}
        </>
      )}
      {has_renderable_content(module_actions) && <div className={MODULE_ACTIONS_CLASSES}>{module_actions}</div>}
      {controls.can_delete && (
        <button
          type="button"
          aria-label={
            controls.deleteRowLabel?.(row) ??
            t(name ? 'core.table_view.delete_named' : 'core.table_view.delete_row', { name })
          }
          onClick={() => events.remove(row)}
          className={DELETE_CLASSES}
        >
          <Icon.Trash />
        </button>
      )}
      {controls.can_preview && (
        <button
          type="button"
          aria-label={t(name ? 'core.table_view.preview_named' : 'core.table_view.preview_row', { name })}
          aria-pressed={active}
          onClick={() => events.toggle_active(row)}
          className={active ? PRESSED_CLASSES : BUTTON_CLASSES}
        >
          <Icon.PanelRight />
        </button>
      )}
    </div>
  );
}
