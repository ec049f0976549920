import { type QueryClient, type QueryKey, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useRef, useState } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import type { SqlReadFacade } from '#renderer/core/records/slots/sql-sources.ts';
import { useStableByJson } from '#renderer/core/records/slots/stable-json.ts';
import type { NoteRefusal } from '#renderer/core/views/cells/left-edits.ts';
import { share_rows_by_id } from '#renderer/core/views/model/row-identity.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useRefreshOnReturn } from '#renderer/shell/state/refresh-on-return.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import type { CommitCell, InlineWriter, TrashMode } from './sql-table-props.ts';

type Rows = readonly Row[];
type Edit = { row: Row; key: string; value: unknown };
/** `before` holds the fields that the edit was to change. While the cell holds the refused value, `is_held` is true. */
type Failure = { error: Error; edit: Edit; before: Row; is_held?: boolean };
/** What an edit has changed on screen. */
type Shown = { id: string; changes: Row; before: Row };

export const row_id_text = ({ id }: Row) => String(id);

/** The active or the trashed rows of a table. While its tab is hidden nothing is read again. */
export function useSqlRows(table_id: string, source: SqlReadFacade, mode: TrashMode) {
  const client = useQueryClient();
  const company_id = useCompanyId();
  const is_tab_active = useRecordPanelActive();
  const active_key = source.cache_key ?? [company_id, 'table-generee-sql', table_id, ...(source.query_key ?? [])];
  const key = useStableByJson<QueryKey>(
    mode === 'actifs' ? active_key : (source.cache_key_corbeille ?? [...active_key, 'corbeille']),
  );
  const is_read = source.external !== true;

  const query = useQuery({
    queryKey: key,
    queryFn: ({ signal }) => {
      // During a later read the rows on screen are whole: a first batch in their place would empty most pages.
      const is_first_read = !client.getQueryState(key)?.dataUpdatedAt;
      const publier = (rows: Rows) => {
        if (is_first_read && !signal.aborted) client.setQueryData(key, rows, { updatedAt: 0 });
      };
      return source.lire(signal, { mode, publier });
    },
    staleTime: source.stale_time,
    structuralSharing: share_rows_by_id,
    refetchInterval: (is_tab_active && source.intervalle_relecture) || false,
    enabled: is_read,
  });

  useRefreshOnReturn(query);

  const { refetch } = query;
  const [settled_key, set_settled_key] = useState<QueryKey>();
  if (!query.isFetching && settled_key !== key) set_settled_key(key);
  // What an earlier visit found empty may have been filled since. Later reads leave what is on screen.
  const may_be_filled = query.isError || (query.isFetching && settled_key !== key);
  const read_rows = query.data?.length === 0 && may_be_filled ? undefined : query.data;
  const rows = is_read ? read_rows : source.rows;
  const error = is_read ? query.error : null;
  const retry = useCallback(() => void refetch(), [refetch]);
  /** The first batches stand in the cache without a time until all have arrived. */
  const is_whole = rows !== undefined && (!is_read || query.dataUpdatedAt > 0);
  return { key, rows, error, is_whole, isLoading: rows === undefined && error === null, retry };
}

/** Shows an edit at once, and takes back its own fields when the write fails. Without a writer every edit fails. */
export function useInlineEdits(rows_key: QueryKey, rows: Rows | undefined, writer: InlineWriter | undefined) {
  const client = useQueryClient();
  const mutationKey = useMemo(() => [...rows_key, 'edit'], [rows_key]);
  // The mutation only remembers its latest call, but an earlier edit may fail after it, or still stand refused.
  const [failures, set_failures] = useState<readonly Failure[]>([]);
  const drop_failures = (is_over: (failure: Failure) => boolean) =>
    set_failures((list) => (list.some(is_over) ? list.filter((failure) => !is_over(failure)) : list));
  // Only the answer was lost, somebody has changed the value since, or the row is gone.
  const is_outdated = ({ before, edit }: Failure) => {
    const row = rows?.find((held) => row_id_text(held) === row_id_text(edit.row));
    return Object.keys(before).some((key) => JSON.stringify(row?.[key]) !== JSON.stringify(before[key]));
  };
  if (failures.some(is_outdated)) drop_failures(is_outdated);
  const outdated = useRef({ edits: [] as Shown[], all: false });
  const { mutateAsync } = useMutation({
    mutationKey,
    onMutate: async ({ row, key, value }: Edit) => {
      const id = row_id_text(row);
      drop_failures(({ edit, is_held }) => !is_held || is_same_cell(edit, { row, key }));
      const read = client.getQueryState(rows_key);
      // The edit cancels a read that is due or under way, which must then be made again.
      if (read?.fetchStatus !== 'idle' || read.isInvalidated || !read.dataUpdatedAt) outdated.current.all = true;
      await client.cancelQueries({ queryKey: rows_key, exact: true });
      const changes = { [key]: value, ...writer?.optimiste?.(row, key, value) };
      const held = client.getQueryData<Rows>(rows_key)?.find((held) => row_id_text(held) === id);
      const before = Object.fromEntries(Object.keys(changes).map((name) => [name, held?.[name]]));
      change_row(client, rows_key, id, () => changes);
      const shown: Shown = { id, changes, before };
      outdated.current.edits.push(shown);
      return shown;
    },
    mutationFn: async ({ row, key, value }: Edit) => writer?.commit(row, key, value),
    onError: (error, edit, shown) => {
      if (!shown) return;
      const { id, changes, before } = shown;
      // A field that a later edit has changed again is that edit's to keep or take back.
      const is_unchanged = (row: Row, key: string) => JSON.stringify(row[key]) === JSON.stringify(changes[key]);
      const taken_back = (row: Row) =>
        Object.fromEntries(Object.keys(changes).flatMap((key) => (is_unchanged(row, key) ? [[key, before[key]]] : [])));
      change_row(client, rows_key, id, taken_back);
      // That edit began with a value that was never stored.
      for (const later of outdated.current.edits)
        if (later.id === id) Object.assign(later.before, taken_back(later.before));
      // The cell shows a conflict itself.
      if (error instanceof ValueConflict) return;
      set_failures((list) => [...list.filter((failure) => !is_same_cell(failure.edit, edit)), { error, edit, before }]);
    },
    onSettled: (_result, _error, { key, value }) => {
      writer?.apres?.(key, value);
      // Until this returns, the edit still counts as running, like any other that is answered at the same moment.
      setTimeout(() => {
        const { edits, all } = outdated.current;
        // A read made while another edit is on its way would undo that one on screen.
        if (edits.length === 0 || client.isMutating({ mutationKey }) > 0) return;
        outdated.current = { edits: [], all: false };
        if (writer?.refresh_rows && !all) void writer.refresh_rows([...new Set(edits.map(({ id }) => id))]);
        else void client.invalidateQueries({ queryKey: rows_key, exact: true }, { cancelRefetch: false });
      });
    },
  });

  const can_write = writer !== undefined;
  const commit = useCallback<CommitCell>(
    async (row, key, value) => {
      if (!can_write) throw new Error(translate('core.relation_fields.read_only'));
      await mutateAsync({ row, key, value });
    },
    [can_write, mutateAsync],
  );
  const note_refusal = useCallback<NoteRefusal>((reason, is_held) => {
    set_failures((list) =>
      list.flatMap((failure) => (failure.error !== reason ? failure : is_held ? { ...failure, is_held } : [])),
    );
  }, []);
  return { commit, note_refusal, error: failures.at(-1)?.error ?? null };
}

const is_same_cell = (one: Omit<Edit, 'value'>, other: Omit<Edit, 'value'>) =>
  one.key === other.key && row_id_text(one.row) === row_id_text(other.row);

function change_row(client: QueryClient, key: QueryKey, id: string, changes_of: (row: Row) => Row): void {
  client.setQueryData<Rows>(key, (rows) =>
    rows?.map((row) => (row_id_text(row) === id ? { ...row, ...changes_of(row) } : row)),
  );
}
