import { useCallback, useLayoutEffect, useMemo, useReducer, useRef } from 'react';
import type { HeldInput } from '../cells/keep-line.tsx';
import type { Row } from '../model/types.ts';
import { is_line_of } from './table-rows.ts';
import type { RowSource } from './types.ts';

type Held = { line_key: string; input: HeldInput };

/** The cells of a table that hold input, and the lists that keep a row for them. `releases` grows when such a row may go. */
export type RowHolds = { held: Held[]; keeping: Set<object>; releases: number };

/**
 * The caller's rows, and those that have left its list while a cell of theirs holds input: a colleague may have deleted
 * them. They go when that edit has ended.
 */
export function useHeldRows({ data, getRowId }: Pick<RowSource, 'data' | 'getRowId'>) {
  const { held, keeping } = useRef<Omit<RowHolds, 'releases'>>({ held: [], keeping: new Set() }).current;
  const [releases, note_release] = useReducer((count: number) => count + 1, 0);
  const holds = useMemo(() => ({ held, keeping, releases }), [held, keeping, releases]);
  const rows = useRowsInPlace(data, { holds, getRowId, arrangement: '' });

  const hold = useCallback(
    (line_key: string, input: HeldInput) => {
      const one = { line_key, input };
      held.push(one);
      return () => {
        held.splice(held.indexOf(one), 1);
        if (keeping.size > 0) note_release();
      };
    },
    [held, keeping],
  );
  return { rows, hold, holds };
}

type Place = {
  holds: RowHolds;
  getRowId: RowSource['getRowId'];
  /** What the user has chosen to see: another page or search shows nothing of the former one. */
  arrangement: string;
  /** Where the present values of a row stand that has left the list. */
  source?: readonly Row[];
};

/**
 * The rows of a list, and those that have left it while they are edited, where they stood. A refused text that the user
 * has left keeps no row that leaves later: the user may have deleted or filtered it out.
 */
export function useRowsInPlace(list: readonly Row[], { holds, getRowId, arrangement, source = [] }: Place) {
  const shown = useRef({ list, rows: list, arrangement });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the source changes whenever the list does
  const rows = useMemo(() => {
    const before = shown.current;
    if (holds.held.length === 0 || before.arrangement !== arrangement) return list;
    const is_held = (row: Row) =>
      holds.held.some(
        ({ line_key, input }) =>
          is_line_of(line_key, getRowId(row)) && (input === 'active' || !before.list.includes(row)),
      );
    let all = list;
    for (const [index, row] of before.rows.entries()) {
      const is_same = (other: Row) => getRowId(other) === getRowId(row);
      if (is_held(row) && !all.some(is_same)) all = all.toSpliced(index, 0, source.find(is_same) ?? row);
    }
    return all;
  }, [list, getRowId, holds, arrangement]);
  useLayoutEffect(() => {
    shown.current = { list, rows, arrangement };
    if (rows === list) holds.keeping.delete(shown);
    else holds.keeping.add(shown);
  }, [holds, list, rows, arrangement]);
  return rows;
}
