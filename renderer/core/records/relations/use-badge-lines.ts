/*
 * Limits a wrapping list of badges by measuring what was drawn instead of estimating widths. The
 * hook first draws every badge, reads their offsets before paint, and passes the resulting count
 * to `split_visible_badges`; each new count is rendered and measured again until it stops
 * changing. The count is stored with a signature of the badge keys, so another list starts afresh,
 * as does a change of width.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';
import type { RelationBadge } from './relation-badges.ts';

export const BADGE_LINES_MAX = 3;

type SplitBadges = [visible: RelationBadge[], hidden: RelationBadge[]];

/** Plain values and proposals are always visible, whatever the count: only approved relations are hidden. */
export function split_visible_badges(badges: readonly RelationBadge[], count: number): SplitBadges {
  const edges = badges.filter((badge) => !badge.source_non_arete);
  const always = [
    ...badges.filter((badge) => badge.source_non_arete),
    ...edges.filter(({ status }) => status === 'proposed'),
  ];
  const approved = edges.filter(({ status }) => status !== 'proposed');
  // With four badges always visible and a count of 3, a room of -1 would make `slice(0, -1)` show
  // all approved badges but the last.
  const room = Math.max(0, count - always.length);
  return [[...always, ...approved.slice(0, room)], approved.slice(room)];
}

/** Cuts a wrapping list of badges to three lines, the button for the others included, before it is painted. */
export function useBadgeLines(
  list: RefObject<HTMLElement | null>,
  badges: readonly RelationBadge[],
  enabled: boolean,
): SplitBadges {
  const signature = badges.map(({ cle }) => cle).join('|');
  const [measured, set_measured] = useState<{ signature: string; count: number } | null>(null);
  const count = measured?.signature === signature ? measured.count : null;
  // Below this number a lower count hides nothing more, so `next_count` stops there.
  const never_hidden = split_visible_badges(badges, 0)[0].length;

  useLayoutEffect(() => {
    if (!enabled || !list.current) return;
    const next = next_count(list.current, count, never_hidden);
    if (next !== count) set_measured({ signature, count: next });
  }, [list, enabled, signature, count, never_hidden]);

  useLayoutEffect(() => {
    const element = list.current;
    if (!enabled || !element) return;
    // An observer also reports when it starts and when the height changes. Comparing widths keeps
    // the hiding of badges from restarting the measurement.
    let last_width = element.clientWidth;
    const observer = new ResizeObserver(() => {
      if (element.clientWidth === last_width) return;
      last_width = element.clientWidth;
      set_measured(null);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [list, enabled]);

  return enabled ? split_visible_badges(badges, count ?? badges.length) : [[...badges], []];
}

/** While `count` is null all badges are drawn. After that, each call hides at most one more. */
function next_count(list: HTMLElement, count: number | null, never_hidden: number): number {
  // A list without a layout has no usable offsets. The constant serves here as a number of badges,
  // until a real width resets the count.
  if (list.clientWidth === 0) return BADGE_LINES_MAX;
  const tops = [...list.querySelectorAll<HTMLElement>('[data-slot="relation-badge"]')].map((badge) => badge.offsetTop);
  const lines = [...new Set(tops)];
  if (count === null) {
    // With tops 0, 0, 24, 48, 72 the fourth line starts at index 4, so four badges stay.
    const first_extra_line = lines[BADGE_LINES_MAX];
    return first_extra_line === undefined ? tops.length : tops.indexOf(first_extra_line);
  }
  const button = list.querySelector<HTMLElement>('[data-slot="relations-plus-autres"]');
  const is_on_extra_line = button !== null && !lines.includes(button.offsetTop) && lines.length >= BADGE_LINES_MAX;
  return is_on_extra_line && count > never_hidden ? count - 1 : count;
}
