/*
 * Reads the window's size class and orientation from media queries and exposes them as one React
 * store. A change in any query makes React read a snapshot, which is the previous object unless a
 * value differs. The drawer policy is then derived from that snapshot.
 */
import { useSyncExternalStore } from 'react';

/**
 * The first three ranges don't overlap. `narrow` cuts across them and counts only together with
 * portrait.
 */
export const LAYOUT_MEDIA_QUERIES = {
  tiny: '(max-width: 767px)',
  drawer: '(min-width: 768px) and (max-width: 1023px)',
  limited: '(min-width: 1024px) and (max-width: 1279px)',
  portrait: '(orientation: portrait)',
  narrow: '(max-width: 1100px)',
} as const;

export type LayoutBreakpoints = {
  width: 'tiny' | 'drawer' | 'limited' | 'full';
  orientation: 'portrait' | 'landscape';
  isCompact: boolean;
  isNarrowPortrait: boolean;
};

/**
 * Used where `matchMedia` doesn't exist: a wide landscape window with docked panels.
 */
export const DEFAULT_LAYOUT_BREAKPOINTS: LayoutBreakpoints = {
  width: 'full',
  orientation: 'landscape',
  isCompact: false,
  isNarrowPortrait: false,
};

export function useLayoutBreakpoints(): LayoutBreakpoints {
  return useSyncExternalStore(subscribe, read_breakpoints);
}

export type DrawerPolicy = { explorerAsDrawer: boolean; inspectorAsDrawer: boolean };

/** Which side panels are drawers rather than docked. */
export function drawer_policy({ isCompact, isNarrowPortrait }: LayoutBreakpoints): DrawerPolicy {
  // A portrait window 1080 pixels wide is `limited`, not compact: the explorer stays docked while
  // the inspector becomes a drawer.
  return { explorerAsDrawer: isCompact, inspectorAsDrawer: isCompact || isNarrowPortrait };
}

/**
 * Shared by all users of the hook. React compares snapshots by identity, so a fresh object on
 * every read would make it render without end.
 */
let last_read = DEFAULT_LAYOUT_BREAKPOINTS;

/** Returns the previous object when nothing changed. */
function read_breakpoints(): LayoutBreakpoints {
  if (typeof globalThis.matchMedia !== 'function') return DEFAULT_LAYOUT_BREAKPOINTS;
  const matches = (name: keyof typeof LAYOUT_MEDIA_QUERIES) => matchMedia(LAYOUT_MEDIA_QUERIES[name]).matches;
  // 900 pixels match `drawer`; 1300 match none of the three and give `full`.
  const width = (['tiny', 'drawer', 'limited'] as const).find(matches) ?? 'full';
  const orientation = matches('portrait') ? 'portrait' : 'landscape';
  const isNarrowPortrait = orientation === 'portrait' && matches('narrow');

  // `isCompact` needs no comparison because it follows from the width.
  if (
    width !== last_read.width ||
    orientation !== last_read.orientation ||
    isNarrowPortrait !== last_read.isNarrowPortrait
  ) {
    last_read = { width, orientation, isCompact: width === 'tiny' || width === 'drawer', isNarrowPortrait };
  }
  return last_read;
}

function subscribe(on_change: () => void): () => void {
  if (typeof globalThis.matchMedia !== 'function') return () => {};
  // These query objects are kept for the cleanup, since a listener must be removed from the object
  // it was added to.
  const queries = Object.values(LAYOUT_MEDIA_QUERIES).map((query) => matchMedia(query));
  for (const query of queries) query.addEventListener('change', on_change);
  return () => {
    for (const query of queries) query.removeEventListener('change', on_change);
  };
}
