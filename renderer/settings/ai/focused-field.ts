import type { FocusEvent } from 'react';

/** A scroll area's focus handler: shows the focused field with its outline, and with its label when both fit. */
export function keep_focused_field_visible({ currentTarget: area, target: field }: FocusEvent<HTMLElement>): void {
  // React also reports the focus of a select's list, which is drawn outside the area.
  if (!area.contains(field)) return;
  requestAnimationFrame(() => {
    if (!field.isConnected || document.activeElement !== field) return;
    const view = area.getBoundingClientRect();
    const box = field.getBoundingClientRect();
    const label = label_of(field, area)?.getBoundingClientRect();
    const top = label && box.bottom - label.top < view.height ? Math.min(label.top, box.top) : box.top;
    const { outlineWidth, outlineOffset } = getComputedStyle(field);
    const margin = positive_pixels(outlineWidth) + positive_pixels(outlineOffset);

    if (top - margin < view.top) area.scrollTop -= view.top - (top - margin);
    else if (box.bottom + margin > view.bottom) area.scrollTop += box.bottom + margin - view.bottom;
  });
}

function label_of(field: Element, area: HTMLElement): Element | null {
  const label = [...area.querySelectorAll('label')].find(({ htmlFor }) => field.id !== '' && htmlFor === field.id);
  const [named_by] = field.getAttribute('aria-labelledby')?.trim().split(/\s+/) ?? [];
  return label ?? (named_by ? document.getElementById(named_by) : null);
}

const positive_pixels = (length: string) => Math.max(0, Number.parseFloat(length) || 0);
