import type { KeyboardEvent } from 'react';

const FIELD = ':is(input, textarea, [role="combobox"]):enabled:not([aria-hidden])';
/** Also the fields that open on a button, and checkboxes. */
const ANY_FIELD = `${FIELD}, :is([role="checkbox"], [data-slot="field-cell-plus"], [data-slot="field-edit-trigger"]):enabled`;

export function first_field(form: Element | null): HTMLElement | null {
  return form?.querySelector<HTMLElement>(FIELD) ?? null;
}

/** For `onOpenAutoFocus`: a form opens in its first field, and not on a heading or help button above it. */
export function focus_first_field(opening: Event): void {
  const field = opening.target instanceof Element && first_field(opening.target);
  if (!field) return;
  opening.preventDefault();
  field.focus();
}

/**
 * For a form's `onKeyDown`: Enter goes on to the next field, and submits from the last one only. The browser would submit
 * from any of them, and create a record whose other fields are still empty.
 */
export function go_on_with_enter(event: KeyboardEvent<HTMLFormElement>): void {
  const { target, currentTarget: form } = event;
  if (event.key !== 'Enter' || event.defaultPrevented || !(target instanceof HTMLInputElement)) return;
  const fields = [...form.querySelectorAll<HTMLElement>(ANY_FIELD)].filter((field) => field.checkVisibility());
  const next = fields[fields.indexOf(target) + 1];
  // An input in one of the form's popovers is not among the fields.
  if (!next || !fields.includes(target)) return;
  event.preventDefault();
  next.focus();
}
