const FIELD = ':is(input, textarea, [role="combobox"]):enabled:not([aria-hidden])';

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
