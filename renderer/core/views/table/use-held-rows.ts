import { useCallback, useLayoutEffect, useMemo, useReducer, useRef } from 'react';
import type { Row } from '../model/types.ts';
import type { RowSource } from './types.ts';

/**
 * The caller's rows, and those that have left its list while a cell of theirs holds input: a colleague may have deleted
 * them, or a change may have moved them to another page. They go when that edit has ended.
 */
export function useHeldRows({ data, getRowId }: Pick<RowSource, 'data' | 'getRowId'>) {
  const held_lines = useRef<string[]>([]).current;
  const shown = useRef({ data, rows: data });
  const [releases, note_release] = useReducer((count: number) => count + 1, 0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a row that is released leaves the list
  const rows = useMemo(() => {
    const is_held = (row: Row) => held_lines.some((line_key) => line_key.endsWith(`:${getRowId(row)}`));
    let all = data;
    for (const [index, row] of held_lines.length > 0 ? shown.current.rows.entries() : []) {
      const id = getRowId(row);
      if (is_held(row) && !data.some((other) => getRowId(other) === id)) all = all.toSpliced(index, 0, row);
    }
    return all;
  }, [data, getRowId, held_lines, releases]);
  useLayoutEffect(() => {
    shown.current = { data, rows };
  }, [data, rows]);

  const hold = useCallback(
    (line_key: string) => {
      held_lines.push(line_key);
      return () => {
        held_lines.splice(held_lines.indexOf(line_key), 1);
        if (shown.current.rows !== shown.current.data) note_release();
      };
    },
    [held_lines],
  );
  return { rows, hold };
}
