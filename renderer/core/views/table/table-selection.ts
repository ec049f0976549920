import { useEffect, useMemo, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import type { Row } from '../model/types.ts';
import { toggled } from './table-rows.ts';
import type { InteractiveTableProps } from './types.ts';

/** A row as displayed. The index distinguishes the copies of a row that appears in several groups. */
export type RowPlace = { id: string; display_index: number };

type RowId = (row: Row) => string;

const NOTHING: ReadonlySet<string> = new Set();

/** With an anchor, every row from it to the clicked one takes the anchor's state; without, the clicked row toggles. */
function selection_after_click(
  selected: ReadonlySet<string>,
  clicked: RowPlace,
  anchor: RowPlace | null,
  displayed: readonly Row[],
  row_id: RowId,
): ReadonlySet<string> {
  if (!anchor || anchor.id === clicked.id) return toggled(selected, clicked.id);
  const is_anchor = (row: Row | undefined) => row !== undefined && row_id(row) === anchor.id;
  const from = is_anchor(displayed[anchor.display_index]) ? anchor.display_index : displayed.findIndex(is_anchor);
  if (from === -1) return toggled(selected, clicked.id);

  const range = displayed.slice(Math.min(from, clicked.display_index), Math.max(from, clicked.display_index) + 1);
  return with_rows(selected, range.map(row_id), selected.has(anchor.id));
}

function with_rows(selected: ReadonlySet<string>, ids: readonly string[], is_selected: boolean): ReadonlySet<string> {
  const next = new Set(selected);
  for (const id of ids) {
    if (is_selected) next.add(id);
    else next.delete(id);
  }
  return next;
}

export type TableSelection = {
  ids: ReadonlySet<string>;
  /** The state of the select-all box. */
  all: boolean | 'indeterminate';
  click(place: RowPlace, extend: boolean): void;
  toggle_all(): void;
  clear(): void;
};

/** `matching` are the rows that pass the quick search, on all pages; `displayed` those of the page's open groups. */
export function useTableSelection(
  props: InteractiveTableProps,
  enabled: boolean,
  matching: readonly Row[],
  displayed: readonly Row[],
): TableSelection {
  const { data, getRowId, onSelectionChange } = props;
  const t = useTranslate();
  const [chosen, set_chosen] = useState(NOTHING);
  const anchor = useRef<RowPlace | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: an id depends on the row alone, and callers write getRowId inline
  const ids = useMemo(() => {
    if (!enabled) return NOTHING;
    if (chosen.size === 0) return chosen;
    // No action may receive a row that is gone, and none is counted.
    const present = new Set(data.map(getRowId).filter((id) => chosen.has(id)));
    return present.size === chosen.size ? chosen : present;
  }, [enabled, chosen, data]);
  if (ids !== chosen) set_chosen(ids);

  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  const all_selected = useMemo(
    () => matching.length > 0 && matching.every((row) => ids.has(getRowId(row))),
    [ids, matching],
  );

  useEffect(() => {
    if (!enabled) anchor.current = null;
  }, [enabled]);

  const reported = useRef(NOTHING);
  useEffect(() => {
    const before = reported.current;
    if (!onSelectionChange || before === ids) return;
    reported.current = ids;
    const list = [...ids];
    if (before.size !== ids.size || list.some((id) => !before.has(id))) onSelectionChange(list.sort());
  }, [ids, onSelectionChange]);

  useAnnounceOnChange(ids.size > 0 ? t('core.table_view.selected_count', { count: ids.size }) : '');

  return {
    ids,
    all: all_selected || (ids.size > 0 && ids.size < matching.length && 'indeterminate'),
    click(place, extend) {
      set_chosen(selection_after_click(ids, place, extend ? anchor.current : null, displayed, getRowId));
      anchor.current = place;
    },
    toggle_all: () => set_chosen(with_rows(ids, matching.map(getRowId), !all_selected)),
    clear: () => set_chosen(NOTHING),
  };
}
