import { useCallback, useMemo, useState } from 'react';

export const row_id = ({ id }: { id: string }) => id;

/** The selected row of a table, with the `ViewWidget` props that select it. A row that leaves the list is deselected. */
export function useActiveRow<Item>(rows: readonly Item[], getRowId: (row: Item) => string) {
  const [id, set_id] = useState<string | null>(null);
  const active = useMemo(
    () => (id === null ? undefined : rows.find((row) => getRowId(row) === id)),
    [rows, id, getRowId],
  );
  if (id !== null && !active) set_id(null);
  const onActiveRowChange = useCallback((row: Item | null) => set_id(row ? getRowId(row) : null), [getRowId]);
  return { active, selection: { getRowId, activeRowId: id, onActiveRowChange } };
}
