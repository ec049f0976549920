/*
 * Reads the latest process records for the rows of the current page and merges them into those
 * rows as process state values. The caller reports its rows through `onPageRowsChange`; the stored
 * page determines the query key, the query reads the ids in batches, and `enrichir` joins the
 * answer to rows by id. A reread comes from polling while a row awaits processing, from new data
 * in the cached rows query, or from a new `external_rows` array. The last two share one timer, so
 * a burst of changes ends in a single reread.
 */
import { hashKey, keepPreviousData, type QueryKey, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { RecordsLatestRead } from '#contract/workspace/cell-provenance.ts';
import { PROVENANCE_LIMITS } from '#contract/workspace/provenance-fields.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_records_latest_provenance } from '#renderer/app/clients/cell-provenance.ts';
import { is_awaiting_processing, process_state_values } from '#renderer/core/processes/process-states.ts';
import { provenance_declaration } from '#renderer/core/records/sheet/cell-provenance.ts';
import { row_extender } from '#renderer/core/views/model/row-identity.ts';
import type { Row } from '#renderer/core/views/model/types.ts';

/** Rows arrive in bursts of batches; the states are read again once, after the last. */
const REREAD_DELAY_MS = 100;

export type ProcessStateRead = {
  /** The ids that were really read: those of a failed batch are missing. */
  row_ids: string[];
  records: RecordsLatestRead['records'];
  failed_batches: number;
};

type Page = { ids: readonly string[]; has_unfinished_row: boolean };

/** The state of each declared process for the rows of the current page. */
export function useProcessStateReads(
  table_id: string,
  enabled: boolean,
  rows_key?: QueryKey,
  polling_interval: number = QUERY_FRESHNESS.liste,
  external_rows?: readonly unknown[],
) {
  const client = useQueryClient();
  const [page, set_page] = useState<Page>({ ids: [], has_unfinished_row: false });
  const has_page_rows = page.ids.length > 0;
  // The declaration is checked here because `read_process_states` throws for a table without one.
  const is_active = enabled && has_page_rows && provenance_declaration(table_id) !== undefined;

  const queryKey = useQueryKeys().processStates.read(table_id, page.ids);
  // While a new page loads, `data` can still be the answer for the previous page. This is harmless
  // because `state_merger` changes a row only if its id is among those read.
  const lecture = useQuery({
    queryKey,
    queryFn: ({ signal }) => read_process_states(table_id, page.ids, signal),
    enabled: is_active,
    staleTime: QUERY_FRESHNESS.liste,
    placeholderData: keepPreviousData,
    refetchInterval: ({ state }) => (page.has_unfinished_row && state.status !== 'error' ? polling_interval : false),
    refetchIntervalInBackground: false,
  });

  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // An effect event sees the latest `queryKey` and `is_active` without being a dependency, so a
  // page change does not renew the cache subscription below.
  const reread_soon = useEffectEvent(() => {
    if (!is_active) return;
    clearTimeout(timer.current);
    timer.current = setTimeout(async () => {
      // The read in progress may have started before the rows changed, so it is dropped before the
      // key is invalidated.
      await client.cancelQueries({ queryKey });
      await client.invalidateQueries({ queryKey });
    }, REREAD_DELAY_MS);
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  const rows_hash = rows_key && hashKey(rows_key);
  useEffect(() => {
    if (rows_hash === undefined) return;
    const cache = client.getQueryCache();
    // The cache also notifies for events that leave the data alone, such as a fetch starting.
    // Comparing references with the last data seen lets only new rows through.
    let rows = cache.get(rows_hash)?.state.data;
    return cache.subscribe(({ query }) => {
      if (query.queryHash !== rows_hash || query.state.data === rows) return;
      rows = query.state.data;
      reread_soon();
    });
  }, [client, rows_hash]);

  const seen_rows = useRef(external_rows);
  useEffect(() => {
    if (external_rows !== undefined && external_rows !== seen_rows.current) reread_soon();
    seen_rows.current = external_rows;
  }, [external_rows]);

  // After a failed reread the query can still hold older data. It is withheld here, and `enrichir`
  // then returns the rows as they came.
  const read = lecture.isError ? undefined : lecture.data;
  const enrichir = useMemo(() => state_merger(table_id, read), [table_id, read]);

  const onPageRowsChange = useCallback((ids: readonly string[], rows: readonly Row[] = []) => {
    // Sorted, distinct ids make the key independent of row order: `['b', 'a', 'b']` becomes `['a',
    // 'b']`, so sorting the same page again causes no new read.
    const next = {
      ids: [...new Set(ids)].sort(),
      has_unfinished_row: rows.some((row) => is_awaiting_processing(status_of(row))),
    };
    set_page((current) => (JSON.stringify(current) === JSON.stringify(next) ? current : next));
  }, []);

  return { lecture, enrichir, onPageRowsChange, has_page_rows };
}

const with_states = row_extender();

function state_merger(table_id: string, read: ProcessStateRead | undefined) {
  const read_ids = new Set(read?.row_ids);
  const runs = new Map(read?.records.map(({ row_id, processes }) => [row_id, processes]));
  return <Item extends Row>(rows: readonly Item[]): readonly Item[] => {
    if (!read) return rows;
    return rows.map((row) => {
      const id = String(row.id);
      // A row that was read but has no record still gets its states, computed from `undefined`
      // runs. A row whose batch failed stays untouched, so a failure is not shown as an absence of
      // runs.
      return read_ids.has(id) ? with_states(row, process_state_values(table_id, status_of(row), runs.get(id))) : row;
    });
  };
}

function status_of({ status }: Row): string | undefined {
  return typeof status === 'string' ? status : undefined;
}

/** A failed batch is counted and the others are kept; the read fails only when all of them do. */
async function read_process_states(
  table_id: string,
  ids: readonly string[],
  signal?: AbortSignal,
): Promise<ProcessStateRead> {
  const declaration = provenance_declaration(table_id);
  if (!declaration) throw new Error('Table de provenance absente');
  const read: ProcessStateRead = { row_ids: [], records: [], failed_batches: 0 };
  for (let start = 0; start < ids.length; start += PROVENANCE_LIMITS.records) {
    signal?.throwIfAborted();
    const batch = ids.slice(start, start + PROVENANCE_LIMITS.records);
    const answer = await read_records_latest_provenance(declaration.id, batch, signal).catch(() => undefined);
    // The `catch` above also swallows an abort. Without this second check, a cancelled read would
    // be counted as a failed batch.
    signal?.throwIfAborted();
    if (answer?.resource !== 'available') {
      read.failed_batches += 1;
      continue;
    }
    read.row_ids.push(...batch);
    read.records.push(...answer.records);
  }
  if (read.failed_batches > 0 && read.row_ids.length === 0) throw new Error('Lecture des processus indisponible');
  return read;
}
