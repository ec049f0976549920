import { useCallback, useMemo, useState } from 'react';
import type { Row } from '../model/types.ts';
import { type DisplayList, item_key } from './table-rows.ts';

/** The indexes to draw: those in view, and the lines that hold an unfinished edit, in the order of the list. */
export function useKeptLines(list: DisplayList, row_id: (row: Row) => string, in_view: readonly number[]) {
  // A line appears once for each of its cells that keeps it.
  const [keys, set_keys] = useState<readonly string[]>([]);
  const keep = useCallback((key: string) => {
    set_keys((held) => [...held, key]);
    return () => set_keys((held) => held.toSpliced(held.indexOf(key), 1));
  }, []);

  function key_at(index: number): string {
    const item = list.item_at(index);
    return item ? item_key(item, row_id) : '';
  }

  // The whole list is searched only once a kept line has left the view, and not again at each scroll.
  const some_left_view = keys.some((key) => !in_view.some((index) => key_at(index) === key));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key of a line depends on the list alone
  const kept = useMemo(() => {
    const indexes = Array.from({ length: some_left_view ? list.count : 0 }, (_, index) => index);
    return indexes.filter((index) => keys.includes(key_at(index)));
  }, [list, keys, some_left_view]);

  return {
    keep,
    keys,
    indexes: kept.length === 0 ? in_view : [...new Set([...in_view, ...kept])].sort((a, b) => a - b),
  };
}
