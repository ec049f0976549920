import { useLayoutEffect, useMemo, useRef } from 'react';
import type { RowCallbacks } from '../table/types.ts';

export type RowActions = Pick<RowCallbacks, 'onOpenRow' | 'onCommitCell'>;

/**
 * The host's handlers behind functions that keep their identity. Hosts write handlers inline; if cards and marks received
 * those, editing one value would render them all again.
 */
export function useRowActions(handlers: RowActions): RowActions {
  const latest = useRef(handlers);
  useLayoutEffect(() => {
    latest.current = handlers;
  });
  const can_open = handlers.onOpenRow !== undefined;
  const can_commit = handlers.onCommitCell !== undefined;
  return useMemo<RowActions>(
    () => ({
      onOpenRow: can_open ? (row, options) => latest.current.onOpenRow?.(row, options) : undefined,
      onCommitCell: can_commit ? (row, key, value) => latest.current.onCommitCell?.(row, key, value) : undefined,
    }),
    [can_open, can_commit],
  );
}
