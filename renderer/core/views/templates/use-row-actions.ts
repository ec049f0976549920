import { useLayoutEffect, useMemo, useRef } from 'react';
import type { Row } from '../model/types.ts';
import type { InteractiveTableProps, RowCallbacks } from '../table/types.ts';
import { useActiveRowId } from '../table/use-active-row-id.ts';
import { usePressedRow } from '../table/use-pressed-row.ts';

/** How cards are selected and opened. Without it a card only shows its values. */
export type CardSelection = {
  can_preview: boolean;
  toggle_active(row: Row): void;
  /** Selects the card that the keyboard has reached, if another one was selected. */
  follow_focus(row: Row): void;
  /** Opens the card on which a double click began, if it began on one. */
  open_pressed(new_tab: boolean): void;
};

export type RowActions = Pick<RowCallbacks, 'onOpenRow' | 'onCommitCell'> & { card_selection?: CardSelection };

type Handlers = Pick<
  InteractiveTableProps,
  'getRowId' | 'onOpenRow' | 'onCommitCell' | 'activeRowId' | 'onActiveRowChange'
> & { data?: readonly Row[] };

/**
 * The host's handlers behind functions that keep their identity. Hosts write handlers inline; if cards and marks received
 * those, editing one value would render them all again.
 */
export function useRowActions(handlers: Handlers): { actions: RowActions; active_id: string | null } {
  const { active_id, set_active } = useActiveRowId(handlers);
  const pressed_id = usePressedRow();
  const latest = useRef({ ...handlers, active_id, set_active });
  useLayoutEffect(() => {
    latest.current = { ...handlers, active_id, set_active };
  });
  const can_open = handlers.onOpenRow !== undefined;
  const can_commit = handlers.onCommitCell !== undefined;
  const can_preview = handlers.onActiveRowChange !== undefined;
  const actions = useMemo<RowActions>(
    () => ({
      onOpenRow: can_open ? (row, options) => latest.current.onOpenRow?.(row, options) : undefined,
      onCommitCell: can_commit ? (row, key, value) => latest.current.onCommitCell?.(row, key, value) : undefined,
      card_selection: {
        can_preview,
        toggle_active(row) {
          const { getRowId, active_id: active, set_active: set } = latest.current;
          set(getRowId(row) === active ? null : row);
        },
        follow_focus(row) {
          const { getRowId, active_id: active, set_active: set } = latest.current;
          if (active !== null && getRowId(row) !== active) set(row);
        },
        open_pressed(newTab) {
          const { data, getRowId, onOpenRow } = latest.current;
          const row = data?.find((candidate) => getRowId(candidate) === pressed_id());
          if (row) onOpenRow?.(row, { newTab });
        },
      },
    }),
    [can_open, can_commit, can_preview, pressed_id],
  );
  return { actions, active_id };
}
