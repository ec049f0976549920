import type { KeyboardEvent } from 'react';

const STEPS: Partial<Record<string, 'previousElementSibling' | 'nextElementSibling'>> = {
  ArrowUp: 'previousElementSibling',
  ArrowDown: 'nextElementSibling',
};

/** Controls in which the arrows have a meaning of their own. */
const TEXT_CONTROLS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/** Whether an arrow was pressed on the row itself, which is where `focus_next_row` leads. */
export const is_row_step = ({ key, target, currentTarget }: KeyboardEvent) => key in STEPS && target === currentTarget;

/** An arrow up or down moves the focus to the next row in that direction. */
export function focus_next_row(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: row } = event;
  const step = STEPS[key];
  const has_modifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
  if (!step || has_modifier || event.defaultPrevented) return;
  if (!(target instanceof Element) || !row.contains(target) || target.closest(TEXT_CONTROLS)) return;

  let next = row[step];
  while (next && !next.matches('[data-slot="data-row"], [aria-hidden="true"]')) next = next[step];
  if (!(next instanceof HTMLElement)) return;
  event.preventDefault();
  // The rows beside one that has left the view aren't drawn: the first arrow brings it back.
  if (next.ariaHidden) row.scrollIntoView({ block: 'nearest' });
  else next.focus();
}
