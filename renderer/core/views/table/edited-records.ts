/*
 * Provides a lookup from a line key to its record: a clipped label, the row id, the table and the
 * tab. It gives null when no row in the current `data` belongs to that line.
 */
import { useCallback, useContext, useLayoutEffect, useRef } from 'react';
import { useRecordPanelTabId } from '#renderer/shell/state/tab-context.ts';
import { clip_line } from '../cells/cell-rules.ts';
import { type EditedRecord, EditedTableContext } from '../cells/left-edits.ts';
import { table_search_text } from '../model/quick-search.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { is_line_of } from './table-rows.ts';
import type { InteractiveTableProps } from './types.ts';

type NamedRows = Pick<InteractiveTableProps, 'data' | 'getRowId' | 'rowIdentityLabel'>;

/** Names the row of a line, for what was typed there and not stored. The function never changes. */
export function useEditedRecords(rows: NamedRows, first_field: FieldDescriptor | undefined) {
  const table = useContext(EditedTableContext);
  const tab_id = useRecordPanelTabId();
  const latest = useRef({ ...rows, table, tab_id, first_field });
  // Without a dependency list this runs after each committed render, before the browser paints.
  // The callback below reads the ref instead of closing over values, so it can keep one identity
  // and still see the latest rows.
  useLayoutEffect(() => {
    latest.current = { ...rows, table, tab_id, first_field };
  });
  return useCallback((line_key: string): EditedRecord | null => {
    const { data, getRowId, rowIdentityLabel, table, tab_id, first_field } = latest.current;
    const row = data.find((held) => is_line_of(line_key, getRowId(held)));
    if (!row) return null;
    const label = rowIdentityLabel?.(row) ?? (first_field ? table_search_text(first_field)(row) : '');
    return { label: clip_line(label.trim()), row_id: getRowId(row), table, tab_id };
  }, []);
}
