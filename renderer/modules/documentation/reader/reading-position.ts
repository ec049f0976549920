/*
 * Works out under which headings a reader is and shares that path between components.
 * useReadingBreadcrumb measures the headings of a scrolling body, at most once per frame, and
 * breadcrumb_at turns them into a path. A host can publish such a path to a store, from which
 * useReadingPosition reads it and ends_with_path matches it against full paths. Paths are compared
 * by content before they replace one another, so an unchanged position causes no render.
 */
import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react';
import { same_list } from '#contract/kit/lists.ts';
import { long_text_in } from '#renderer/core/files/long-texts.ts';
import { type MarkdownSlice, type SourceHeading, source_headings } from '#renderer/core/files/markdown-slices.ts';
import type { ReadingPositionStore } from '#renderer/core/records/slots/record-panel-entry.ts';
import { document_headings, heading_text } from './heading-navigation.ts';

/** Heading texts, the outermost first. */
export type HeadingPath = readonly string[];
/**
 * The top is counted in pixels from the start of the scrolled content, on the same scale as
 * scrollTop.
 */
export type BreadcrumbHeading = SourceHeading & { top: number };

/**
 * One shared, frozen empty path keeps its identity, so going from empty to empty is no change for
 * React.
 */
const EMPTY_PATH: HeadingPath = Object.freeze([]);
const BREADCRUMB_LEVELS = 3;
/** A heading this far below the top of the body already counts as reached. */
const REACHED_WITHIN_PX = 8;

/**
 * The check for an empty position matters: slice(-0) returns the whole path, and no position must
 * mean no match.
 */
export function ends_with_path(path: HeadingPath, current: HeadingPath): boolean {
  return current.length > 0 && same_list(path.slice(-current.length), current);
}

export function split_breadcrumb(path: HeadingPath): { ancestors: HeadingPath; current: string | null } {
  return { ancestors: path.slice(0, -1), current: path.at(-1) ?? null };
}

export function create_reading_position_store(): ReadingPositionStore {
  const listeners = new Set<() => void>();
  let snapshot = EMPTY_PATH;
  return {
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    // useSyncExternalStore compares snapshots by identity, so this returns the same array until
    // publish replaces it.
    getSnapshot: () => snapshot,
    publish(path) {
      if (same_list(path, snapshot)) return;
      // The copy is frozen so that a publisher who later changes its own array can't alter the
      // snapshot unnoticed.
      snapshot = path.length === 0 ? EMPTY_PATH : Object.freeze([...path]);
      for (const listener of listeners) listener();
    },
  };
}

const NO_POSITION = create_reading_position_store();

export function useReadingPosition(store: ReadingPositionStore = NO_POSITION): HeadingPath {
  return useSyncExternalStore(store.subscribe, store.getSnapshot);
}

/**
 * Expects the headings in document order. It walks back from the last one reached and takes each
 * heading of a higher rank than the one before. With levels 1, 2, 3, 4, 2 all reached, it takes
 * the last and the first.
 */
export function breadcrumb_at(headings: readonly BreadcrumbHeading[], scroll: number): HeadingPath {
  const first_below = headings.findIndex(({ top }) => top > scroll + REACHED_WITHIN_PX);
  // Above the first heading that one is taken all the same, so a text with headings always has a
  // breadcrumb. An index of -1 means that all are reached.
  const reached = first_below === -1 ? headings : headings.slice(0, Math.max(first_below, 1));
  const path: string[] = [];
  let level = Number.POSITIVE_INFINITY;
  for (const heading of reached.toReversed()) {
    if (heading.level >= level) continue;
    path.unshift(heading.text);
    level = heading.level;
  }
  return path.slice(-BREADCRUMB_LEVELS);
}

/** The headings above the top of a scrolling body. Empty while not enabled. */
export function useReadingBreadcrumb(body: RefObject<HTMLElement | null>, enabled: boolean): HeadingPath {
  const [path, set_path] = useState(EMPTY_PATH);

  // The ref is read when the effect runs, and filling it later doesn't run the effect again. The
  // body must therefore be mounted by the time enabled turns true.
  useEffect(() => {
    const element = body.current;
    if (!enabled || !element) return;
    let frame: number | undefined;
    const schedule = () => {
      // Scroll and resize events within one frame share a single measurement. The handle is
      // cleared first, so that the next event can schedule again even when this one measures
      // nothing.
      frame ??= requestAnimationFrame(() => {
        frame = undefined;
        // In a hidden tab every heading would measure zero.
        if (element.clientHeight === 0) return;
        const next = breadcrumb_at(measure_headings(element), element.scrollTop);
        set_path((current) => (same_list(current, next) ? current : next));
      });
    };
    // The text also moves without scrolling: when it arrives, is replaced or is laid out in another width.
    const observer = new ResizeObserver(schedule);
    // The content is observed, not the scrolling box, whose size need not change when its text
    // grows.
    observer.observe(element.firstElementChild ?? element);
    element.addEventListener('scroll', schedule, { passive: true });
    schedule();
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', schedule);
      if (frame !== undefined) cancelAnimationFrame(frame);
    };
  }, [body, enabled]);

  // The state keeps its last path when the hook is disabled, so the result is masked here.
  return enabled ? path : EMPTY_PATH;
}

const SLICE_HEADINGS = new WeakMap<MarkdownSlice, BreadcrumbHeading[]>();

/** Of a long text only the slice being read is measured; the headings above it come from its source. */
function measure_headings(body: HTMLElement): BreadcrumbHeading[] {
  // Adding the scroll offset back makes positions independent of it. With the body at 50 and
  // scrolled by 200 the origin is -150, and a heading seen at 150 lies at 300.
  const origin = body.getBoundingClientRect().top - body.scrollTop;
  const top_of = (element: Element) => element.getBoundingClientRect().top - origin;
  const measured = (root: Element) =>
    document_headings(root).map((heading) => ({
      level: Number(heading.tagName.slice(1)),
      text: heading_text(heading),
      top: top_of(heading),
    }));

  const long_text = long_text_in(body);
  if (!long_text) return measured(body);
  const elements = [...long_text.element.children];
  // A binary search for the last slice that starts at or above the reading line, so few slices are
  // measured. It relies on the children standing in order, one for each slice. Slice 0 is the
  // answer when no later one is reached.
  let [current, beyond] = [0, elements.length];
  while (beyond - current > 1) {
    const middle = Math.floor((current + beyond) / 2);
    if (top_of(elements[middle] ?? body) <= body.scrollTop + REACHED_WITHIN_PX) current = middle;
    else beyond = middle;
  }
  return [...long_text.slices.slice(0, current).flatMap(passed_headings), ...measured(elements[current] ?? body)];
}

/**
 * Zero serves as the top because these headings lie above the reading line and need only count as
 * reached. The weak map spares reading a slice's source again on each scroll and lets go of it
 * with the slice.
 */
function passed_headings(slice: MarkdownSlice): BreadcrumbHeading[] {
  const headings = SLICE_HEADINGS.get(slice) ?? source_headings(slice).map((heading) => ({ ...heading, top: 0 }));
  SLICE_HEADINGS.set(slice, headings);
  return headings;
}
