import type { FieldDescriptor } from '../model/types.ts';

type EditedField = Pick<FieldDescriptor, 'type' | 'provenance_valeurs'>;

export const CELL_SELECTOR = '[data-slot="field-cell"], [data-slot="family-cell"]';
const CELL_BUTTON_SELECTOR =
  '[data-slot="field-cell-plus"], [data-slot="family-cell-plus"], [data-slot="field-edit-trigger"]';

/** A dialog takes the focus itself when its focused control is removed. A popover, which has a side, does not. */
const DIALOG_SELECTOR = '[role="dialog"]:not([data-side])';

/** The focused element was removed, or nothing has the focus. */
export function focus_is_lost(): boolean {
  const focused = document.activeElement;
  return focused === null || focused === document.body || !focused.isConnected || focused.matches(DIALOG_SELECTOR);
}

/** Focuses any element; one that cannot take the focus is first made focusable by script. */
export function force_focus(element: HTMLElement): void {
  if (element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}

/** Focuses the add or edit button of a cell, else the cell itself. Tells whether the focus went there. */
export function focus_cell(cell: HTMLElement | null): boolean {
  const target = cell?.querySelector<HTMLElement>(CELL_BUTTON_SELECTOR) ?? cell;
  target?.focus({ preventScroll: true });
  return document.activeElement === target;
}

/**
 * After an edit. In a row that opens, the cell itself gets the focus: Enter then opens the row, and F2 edits again. A
 * cell whose values have more to offer gives it to its button.
 */
export function focus_edited_cell(cell: HTMLElement | null, { type, provenance_valeurs }: EditedField): void {
  const keeps_button = provenance_valeurs !== undefined || type === 'date_precision';
  if (cell && row_opens(cell) && !keeps_button) force_focus(cell);
  else focus_cell(cell);
}

/** A press that ends a text selection is no request to open anything. */
export function has_text_selection(): boolean {
  return Boolean(window.getSelection()?.toString());
}

const OWN_PRESS_SELECTOR = 'button, a, [data-slot="chips-overflow"], [data-slot="chips-overflow-panel"]';

/** Whether an event of a cell comes from a control that handles it itself, or from a popover that the cell opened. */
export function comes_from_control(event: { target: EventTarget; currentTarget: Element }): boolean {
  const { target, currentTarget: cell } = event;
  if (!(target instanceof Element) || !cell.contains(target)) return true;
  const control = target.closest(OWN_PRESS_SELECTOR);
  return control !== null && cell.contains(control);
}

/** In a table whose rows open or have a preview, a press on a cell that only shows its value is meant for the row. */
export function row_takes_press(cell: Element): boolean {
  return cell.closest('[data-takes-press~="open"], [data-takes-press~="preview"]') !== null;
}

/** A press on a row that isn't selected yet only selects it. */
export function row_is_selected_first(cell: Element): boolean {
  return cell.closest('[data-takes-press]:not([aria-current])') !== null;
}

/** Whether the cell is in a row that can be opened: Enter is then for the row. */
export function row_opens(cell: Element): boolean {
  return cell.closest('[data-takes-press~="open"]') !== null;
}

const is_cut = ({ scrollWidth, clientWidth }: Element) => scrollWidth > clientWidth;

/** The whole text of a cell that has no room for it. It is measured, so ask only about a cell that is in use. */
export function cut_text(cell: Element): string | undefined {
  const box = cell.matches('[data-slot="field-cell"]') ? cell : cell.querySelector('[data-slot="field-cell"]');
  const text = box?.querySelector(':scope > span:first-child:not([data-slot])');
  return text && is_cut(text) ? (text.textContent ?? undefined) : undefined;
}

/** Whether a cell hides a part of its text, or some of its chips. */
export function hides_values(cell: Element): boolean {
  return [...cell.querySelectorAll('span:not(.sr-only)')].some(
    (part) => part.matches('[data-slot="chips-overflow"]') || (part.clientWidth > 0 && is_cut(part)),
  );
}
