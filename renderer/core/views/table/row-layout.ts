import { clsx } from 'clsx';
import type { FieldDescriptor, Row, TableDisplay } from '../model/types.ts';
import type { CellSettings } from './table-cell.tsx';
import { sticky_cell_style } from './table-columns.ts';
import type { RowPlace } from './table-selection.ts';
import type { TableColumnEntry } from './types.ts';

/** What the cells of one column share, worked out once for all rows. */
export type CellLayout = {
  column: TableColumnEntry;
  className: string;
  style?: { left: string };
  /** The column is narrower than its own header: its values are repeated in a tooltip. */
  is_narrow: boolean;
};

/** Keeps its identity while widths, rows or the selection change, so that cells are not rendered again. */
export type RowLayout = {
  cells: readonly CellLayout[];
  settings: CellSettings;
  adaptive: boolean;
  /** All descriptors given to the table, and those that are not hidden. */
  descriptors: readonly FieldDescriptor[];
  visible: readonly FieldDescriptor[];
  display: TableDisplay;
  selectable: boolean;
};

/** The same functions for the life of the table; each calls the caller's latest handler. */
export type RowEvents = {
  select(place: RowPlace, extend: boolean): void;
  open(row: Row, new_tab: boolean): void;
  /** Opens the row on which a double click began, if it began on one. */
  open_pressed(new_tab: boolean): void;
  remove(row: Row): void;
  toggle_active(row: Row): void;
  /** Selects the row that the keyboard has reached, if another one was selected. */
  follow_focus(row: Row): void;
  enter(row: Row): void;
  leave(row: Row): void;
  toggle_group(path: string): void;
};

export function cell_layouts(
  columns: readonly TableColumnEntry[],
  sticky_count: number,
  display: TableDisplay,
  is_narrow: (index: number) => boolean,
): CellLayout[] {
  return columns.map((column, index) => {
    const is_sticky = index < sticky_count;
    const has_border = index === sticky_count - 1 || (display.verticalBorders && index < columns.length - 1);
    return {
      column,
      className: clsx(
        'flex min-w-0 overflow-clip -outline-offset-2 has-data-[slot=provenance-valeur]:overflow-visible',
        index === 0 && 'font-medium',
        is_sticky && 'sticky z-1 bg-inherit',
        has_border && 'border-border-subtle border-e',
        !is_sticky && display.verticalStripes && index % 2 === 1 && 'bg-(--column-stripe)',
      ),
      style: is_sticky ? sticky_cell_style(index) : undefined,
      is_narrow: is_narrow(index),
    };
  });
}

/** The height that a row's check box and buttons are centred in: the row without its rule, or a tall cell's first line. */
export function first_line_style(content_height: boolean): Record<string, string> {
  return { '--first-line': content_height ? 'calc(1lh + 2 * var(--spacing-1) + 2px)' : 'calc(var(--row-h) - 1px)' };
}

const CONTROLS =
  'button, a, input, textarea, select, [role="button"], [role="checkbox"], [contenteditable]:not([contenteditable="false"]), [role="menu"], [role="listbox"], [role="option"], [role="dialog"]';

type Gesture = { target: EventTarget; currentTarget: Element };

/** False for a gesture on a control, or in a pop-up opened from the element. */
export function is_on_element_itself({ target, currentTarget }: Gesture): boolean {
  if (!(target instanceof Element) || !currentTarget.contains(target)) return false;
  // The table itself may be inside a dialog.
  return !currentTarget.contains(target.closest(CONTROLS));
}

/** The same for a click, which may also only have ended a text selection. */
export function is_plain_click(event: Gesture): boolean {
  return is_on_element_itself(event) && !window.getSelection()?.toString();
}

const CELL_BUTTON_ROOM = 32;

/** Moves the buttons at the end of a cell to the left of the row's actions, where these lie over the cell. */
export function uncover_cell_buttons({ currentTarget: cell }: { currentTarget: HTMLElement }) {
  const actions = cell.parentElement?.querySelector(':scope > [data-slot="row-actions"]');
  if (!actions) return;
  const { left, right } = cell.getBoundingClientRect();
  const covered = right - actions.getBoundingClientRect().left;
  const fits = covered > 0 && right - covered - left >= CELL_BUTTON_ROOM;
  if (fits) cell.style.setProperty('--cell-button-end', `${covered + 1}px`);
  else cell.style.removeProperty('--cell-button-end');
}

/** The browser takes a control that lies under the sticky columns for visible, and would leave the focus hidden there. */
export function uncover_focused_control({ target, currentTarget: area }: { target: Element; currentTarget: Element }) {
  const cell = target.closest('[aria-colindex]');
  if (area.scrollLeft === 0 || !cell?.parentElement || !area.contains(cell) || !target.matches(':focus-visible'))
    return;
  const sticky_cells = [...cell.parentElement.querySelectorAll(':scope > [style*="--table-start-"]')];
  if (sticky_cells.includes(cell)) return;
  const edge = Math.max(...sticky_cells.map((sticky) => sticky.getBoundingClientRect().right));
  const covered = edge - cell.getBoundingClientRect().left;
  if (covered > 0) area.scrollLeft -= covered;
}
