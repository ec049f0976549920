import { useState } from 'react';
import type { Row } from '../model/types.ts';
import type { InteractiveTableProps } from './types.ts';

type ActiveRowProps = Pick<InteractiveTableProps, 'activeRowId' | 'onActiveRowChange' | 'getRowId'>;

/** A press marks its row in every table and on every card; where the caller shows a preview, it keeps the row. */
export function useActiveRowId({ activeRowId = null, onActiveRowChange, getRowId }: ActiveRowProps) {
  const [marked_id, set_marked_id] = useState<string | null>(null);
  if (onActiveRowChange) return { active_id: activeRowId, set_active: onActiveRowChange };
  return {
    active_id: activeRowId ?? marked_id,
    set_active: (row: Row | null) => set_marked_id(row && getRowId(row)),
  };
}
