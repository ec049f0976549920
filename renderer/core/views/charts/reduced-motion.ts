/*
 * Reads the system's reduced-motion setting as an external store, so that a component renders
 * again when the setting changes; without `matchMedia` the answer is false.
 */
import { useSyncExternalStore } from 'react';

export const REDUCED_MOTION_QUERY = '(prefers-reduced-motion: reduce)';

export function usePrefersReducedMotion(): boolean {
  return useSyncExternalStore(subscribe, () => globalThis.matchMedia?.(REDUCED_MOTION_QUERY).matches ?? false);
}

function subscribe(notify: () => void): () => void {
  const query = globalThis.matchMedia?.(REDUCED_MOTION_QUERY);
  query?.addEventListener('change', notify);
  return () => query?.removeEventListener('change', notify);
}
