import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

/** How near the end, in pixels, a list still counts as "at the bottom". */
export const FOLLOW_OUTPUT_THRESHOLD = 80;

/** User interactions; after one, only new output may scroll the list. */
const READER_ACTIONS = ['wheel', 'pointerdown', 'keydown', 'touchmove'] as const;

type FollowOutput = {
  follow: boolean;
  /** A change to any of these means new output. */
  items: unknown;
  output_key: unknown;
  /** A change means a different list, which starts at the bottom. */
  reset_key: unknown;
  /** Height of all rows: grows once more when new rows are measured. */
  rows_height: number;
};

/** Keeps a scrolling list at its bottom while new output arrives, unless the reader has scrolled up. */
export function useFollowOutput(
  scroller: RefObject<HTMLElement | null>,
  { follow, items, output_key, reset_key, rows_height }: FollowOutput,
): void {
  // Recorded before new output arrives, whose height would otherwise count as distance from the bottom.
  const at_bottom = useRef(true);
  const settling = useRef(false);

  useEffect(() => {
    const element = scroller.current;
    if (!follow || !element) return;

    const note_position = () => {
      at_bottom.current = is_at_bottom(element) ?? at_bottom.current;
      if (!at_bottom.current) settling.current = false;
    };
    const stop_settling = () => {
      settling.current = false;
    };
    element.addEventListener('scroll', note_position, { passive: true });
    for (const action of READER_ACTIONS) element.addEventListener(action, stop_settling, { passive: true });
    return () => {
      element.removeEventListener('scroll', note_position);
      for (const action of READER_ACTIONS) element.removeEventListener(action, stop_settling);
    };
  }, [scroller, follow]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when another list is shown
  useLayoutEffect(() => {
    if (follow) at_bottom.current = true;
  }, [reset_key, follow]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when there is new output
  useLayoutEffect(() => {
    if (!follow || !at_bottom.current) return;
    settling.current = true;
    scroll_to_bottom(scroller.current);
  }, [scroller, follow, items, output_key, reset_key]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when rows turn out higher than estimated
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!follow || !element) return;
    if (settling.current) scroll_to_bottom(element);
    else at_bottom.current = is_at_bottom(element) ?? at_bottom.current;
  }, [scroller, follow, rows_height]);
}

/** Undefined while the list is hidden (in an inactive tab, say), since it then has no height. */
function is_at_bottom({ scrollHeight, scrollTop, clientHeight }: HTMLElement): boolean | undefined {
  return clientHeight === 0 ? undefined : scrollHeight - scrollTop - clientHeight <= FOLLOW_OUTPUT_THRESHOLD;
}

function scroll_to_bottom(element: HTMLElement | null): void {
  if (element) element.scrollTop = element.scrollHeight;
}
