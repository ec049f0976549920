import { useCallback, useLayoutEffect, useMemo, useReducer, useRef } from 'react';
import type { HeldInput } from '../cells/keep-line.tsx';
import type { Row } from '../model/types.ts';
import type { RowSource } from './types.ts';

/**
 * The caller's rows, and those that have left its list while a cell of theirs holds input: a colleague may have deleted
 * them, or a change may have moved them to another page. They go when that edit has ended. A refused text that the user
 * has left keeps no row that leaves later: the user may have deleted or filtered it out.
 */
export function useHeldRows({ data, getRowId }: Pick<RowSource, 'data' | 'getRowId'>) {
  const holds = useRef<{ line_key: string; input: HeldInput }[]>([]).current;
  const shown = useRef({ data, rows: data });
  const [releases, note_release] = useReducer((count: number) => count + 1, 0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a row that is released leaves the list
  const rows = useMemo(() => {
    const before = shown.current;
    const is_held = (row: Row) =>
      holds.some(
        ({ line_key, input }) =>
          line_key.endsWith(`:${getRowId(row)}`) && (input === 'active' || !before.data.includes(row)),
      );
    let all = data;
    for (const [index, row] of holds.length > 0 ? before.rows.entries() : []) {
      const id = getRowId(row);
      if (is_held(row) && !data.some((other) => getRowId(other) === id)) all = all.toSpliced(index, 0, row);
    }
    return all;
  }, [data, getRowId, holds, releases]);
  useLayoutEffect(() => {
    shown.current = { data, rows };
  }, [data, rows]);

  const hold = useCallback(
    (line_key: string, input: HeldInput) => {
      const held = { line_key, input };
      holds.push(held);
      return () => {
        holds.splice(holds.indexOf(held), 1);
        if (shown.current.rows !== shown.current.data) note_release();
      };
    },
    [holds],
  );
  return { rows, hold };
}
