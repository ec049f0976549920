import type { KeyboardEvent } from 'react';

const STEPS: Partial<Record<string, 'previousElementSibling' | 'nextElementSibling'>> = {
  ArrowUp: 'previousElementSibling',
  ArrowDown: 'nextElementSibling',
};

/** Controls in which the arrows have a meaning of their own. */
const TEXT_CONTROLS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/** Whether an arrow was pressed on the row itself, which is where `focus_next_row` leads. */
export const is_row_step = ({ key, target, currentTarget }: KeyboardEvent) => key in STEPS && target === currentTarget;

/** Where an arrow up or down leads, if it is meant for the row or card. */
function wanted_step(event: KeyboardEvent<HTMLElement>) {
  const { target, currentTarget: row } = event;
  const has_modifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
  if (has_modifier || event.defaultPrevented) return undefined;
  const is_inside = target instanceof Element && row.contains(target) && !target.closest(TEXT_CONTROLS);
  return is_inside ? STEPS[event.key] : undefined;
}

/** An arrow up or down moves the focus to the next row in that direction. */
export function focus_next_row(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget: row } = event;
  const step = wanted_step(event);
  if (!step) return;

  let next = row[step];
  while (next && !next.matches('[data-slot="data-row"], [aria-hidden="true"]')) next = next[step];
  if (next instanceof HTMLElement) event.preventDefault();
  // The rows beside one that has left the view aren't drawn: the first arrow brings it back.
  if (next instanceof HTMLElement && !next.ariaHidden) next.focus();
  else row.scrollIntoView({ block: 'nearest' });
}

/** The same among cards, which may stand side by side: the next one above or below. */
export function focus_next_card(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget: card } = event;
  const step = wanted_step(event);
  if (!step) return;

  const { left } = card.getBoundingClientRect();
  const cards = card.closest('[role="list"]')?.querySelectorAll<HTMLElement>('[data-slot="row-card"]') ?? [];
  const column = [...cards].filter((other) => Math.abs(other.getBoundingClientRect().left - left) < 1);
  const next = column[column.indexOf(card) + (step === 'nextElementSibling' ? 1 : -1)];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
