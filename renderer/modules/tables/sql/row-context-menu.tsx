import { type MouseEvent, type ReactNode, useState } from 'react';
import { EntityContextMenu } from '#renderer/core/records/inspector/entity-context-menu.tsx';
import type { ObjectAction, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';

const SECONDARY_BUTTON = 2;

type RowContextMenuProps = {
  /** Receives the id of the row under the pointer, or null outside the rows. */
  menuOf: (row_id: string | null) => { subject: ObjectRef | null; actions: readonly ObjectAction[] };
  slot?: string;
  children: ReactNode;
};

/** The body of a table screen, with one context menu for all its rows. */
export function RowContextMenu({ menuOf, slot, children }: RowContextMenuProps) {
  const [row_id, set_row_id] = useState<string | null>(null);
  const { subject, actions } = menuOf(row_id);

  function note_row({ target, currentTarget }: MouseEvent) {
    // Events of the menu itself and of the cells' popovers also arrive here, through their portals.
    if (!(target instanceof Element) || !currentTarget.contains(target)) return;
    set_row_id(target.closest('[data-row-id]')?.getAttribute('data-row-id') ?? null);
  }

  return (
    <EntityContextMenu entityRef={subject} actions={actions}>
      <div
        data-slot={slot}
        className="flex min-h-0 min-w-0 flex-1 flex-col"
        onPointerDownCapture={(event) => (event.button === SECONDARY_BUTTON || event.ctrlKey) && note_row(event)}
        onContextMenuCapture={note_row}
      >
        {children}
      </div>
    </EntityContextMenu>
  );
}
