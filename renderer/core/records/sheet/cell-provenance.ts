/*
 * Works out which cells have a traced origin and reads those origins. The manifest says which
 * fields are traced; combined with row ids they become targets, which `useCurrentCellProvenance`
 * cuts into batches and reads as parallel queries. Within a batch, `read_batch` takes fresh cells
 * from the cache and requests the rest. The result is a map by cell key, and
 * `reconcile_cell_origin` can then drop an origin that no longer fits the value on screen.
 */
import {
  type QueryClient,
  type QueryKey,
  type UseQueryResult,
  useQueries,
  useQueryClient,
} from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { runs_of } from '#contract/kit/lists.ts';
import type { CellProvenanceTarget, ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import { PROVENANCE_LIMITS } from '#contract/workspace/provenance-fields.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useCurrentUserId } from '#renderer/app/clients/auth-identity.ts';
import { cell_provenance_read } from '#renderer/app/clients/cell-provenance.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { useStableByJson } from '../slots/stable-json.ts';

/** Where the value of one cell comes from, as far as it is known. */
export type CellOrigin =
  | { state: 'ready'; cell: ProvenanceCell }
  | { state: 'unavailable' }
  | { state: 'loading' }
  | { state: 'error'; retry?: () => void };

type Targets = readonly CellProvenanceTarget[];
/**
 * Pairs and not a Map, because React Query keeps the identity of unchanged plain arrays but not
 * that of a Map.
 */
type BatchOrigins = [key: string, origin: CellOrigin][];

const UNAVAILABLE: CellOrigin = { state: 'unavailable' };
const LOADING: CellOrigin = { state: 'loading' };

/**
 * The fixed order of the array makes the key independent of the order of the target's properties.
 * The JSON quoting keeps ids apart that a plain join could confuse, such as 'a|b', 'c' and 'a',
 * 'b|c'.
 */
export function cell_provenance_key({ table_id, row_id, field_id }: CellProvenanceTarget): string {
  return JSON.stringify([table_id, row_id, field_id]);
}

/**
 * The first declaration of a table wins, and a table that no module declares gives undefined.
 */
export function provenance_declaration(table_name: string) {
  return MODULE_MANIFEST.flatMap((module) => module.cell_provenance ?? []).find(({ table }) => table === table_name);
}

/** Links the descriptors to the fields that the manifest declares as traced. */
export function attach_cell_provenance(
  table_name: string,
  descriptors: readonly FieldDescriptor[],
): readonly FieldDescriptor[] {
  const declaration = provenance_declaration(table_name);
  if (!declaration) return descriptors;
  return descriptors.map((descriptor) => {
    // A descriptor whose key differs from the declared code names that code in
    // `cell_provenance_code`. A descriptor without a match is returned as it is and later yields
    // no target.
    const field = declaration.fields.find(({ code }) => code === (descriptor.cell_provenance_code ?? descriptor.key));
    return field ? { ...descriptor, cell_provenance: { table_id: declaration.id, field_id: field.id } } : descriptor;
  });
}

/**
 * Expects descriptors that went through `attach_cell_provenance`. The targets go row by row: two
 * rows with three traced fields give six, the first three for the first row.
 */
export function cell_provenance_targets(descriptors: readonly FieldDescriptor[], row_ids: readonly string[]): Targets {
  const traced = descriptors.flatMap(({ cell_provenance }) => cell_provenance ?? []);
  return row_ids.flatMap((row_id) => traced.map(({ table_id, field_id }) => ({ table_id, row_id, field_id })));
}

/** Every readable traced field of the rows, except those whose code `switches` maps to false. */
export function declared_cell_provenance_targets(
  table_name: string,
  row_ids: readonly string[],
  switches: Readonly<Record<string, boolean>> = {},
): Targets {
  const declaration = provenance_declaration(table_name);
  if (!declaration) return [];
  // A code that `switches` does not mention counts as on, and a field without a `read` entry
  // counts as readable.
  const fields = declaration.fields.filter(
    ({ code, read }) => switches[code] !== false && read?.exposure !== 'excluded',
  );
  return row_ids.flatMap((row_id) => fields.map(({ id }) => ({ table_id: declaration.id, row_id, field_id: id })));
}

/** A known origin only holds for the value that was recorded with it. A date with a precision is compared by its date. */
export function reconcile_cell_origin(origin: CellOrigin, shown: unknown): CellOrigin {
  // Only a known origin makes a claim about a value, so the other states pass unchanged.
  if (origin.state !== 'ready' || origin.cell.provenance_state !== 'known') return origin;
  const { value_state, value } = origin.cell;
  // { date: '2024-03-01', precision: 'jour' } is compared as '2024-03-01'.
  const compared = is_record(shown) && 'date' in shown ? shown.date : shown;
  // Comparing the JSON texts also handles lists and objects, but their keys must come in the same
  // order. A shown undefined does not match a recorded null.
  return value_state === 'included' && JSON.stringify(value) === JSON.stringify(compared) ? origin : UNAVAILABLE;
}

/** The origin of each target, by `cell_provenance_key`. The list may be a new one at every render. */
export function useCurrentCellProvenance(
  targets: Targets,
  permission_scope = 'member',
): ReadonlyMap<string, CellOrigin> {
  const client = useQueryClient();
  const keys = useQueryKeys();
  // Without a stable list, each render would build new batches and a new request id.
  const stable_targets = useStableByJson(targets);
  const user = useCurrentUserId(targets.length > 0);
  const user_id = user.data ?? null;

  // The user and the scope are part of every key, so origins cached for one user or scope are not
  // shown to another. The request id is shared by all batches of the same list.
  const { batches, base, request_id } = useMemo(
    () => ({
      batches: batches_of(stable_targets),
      base: [...keys.cellProvenance.root, JSON.stringify([user_id, permission_scope])],
      request_id: crypto.randomUUID(),
    }),
    [stable_targets, keys, user_id, permission_scope],
  );

  const { isError: user_failed, isSuccess: user_answered, refetch: refetch_user } = user;
  // React Query calls `combine` again when the function itself changes, so its identity is tied to
  // the values it reads.
  const combine = useCallback(
    (results: UseQueryResult<BatchOrigins>[]) => {
      // The order of the checks matters. Data counts only while the user is known. A failed batch
      // retries just that batch, whereas a failed user lookup retries the lookup, since no batch
      // can run before it succeeds. A lookup that succeeds without a user is an error with nothing
      // to retry, and anything else is still loading.
      const origins_of = (batch: Targets, result: UseQueryResult<BatchOrigins> | undefined): BatchOrigins => {
        if (result?.isSuccess && user_id !== null) return result.data;
        const all = (origin: CellOrigin): BatchOrigins => batch.map((target) => [cell_provenance_key(target), origin]);
        if (result?.isError) return all({ state: 'error', retry: () => void result.refetch() });
        if (user_failed) return all({ state: 'error', retry: () => void refetch_user() });
        return all(user_answered && user_id === null ? { state: 'error' } : LOADING);
      };
      // Results come in the order of the queries, so the index links each one to its batch.
      return batches.flatMap((batch, index) => origins_of(batch, results[index]));
    },
    [batches, user_id, user_failed, user_answered, refetch_user],
  );

  const origins = useQueries({
    queries: batches.map((batch) => ({
      queryKey: [...base, 'current', batch],
      queryFn: ({ signal }: { signal: AbortSignal }) => read_batch(client, base, batch, { signal, request_id }),
      staleTime: QUERY_FRESHNESS.detail,
      enabled: user_id !== null,
    })),
    combine,
  });
  return useMemo(() => new Map(origins), [origins]);
}

/** The distinct targets, cut to the size of a request. */
function batches_of(targets: Targets): Targets[] {
  // A Map keeps one entry per key at the position of its first occurrence, so repeats do not
  // change the order of the batches.
  const distinct = [...new Map(targets.map((target) => [cell_provenance_key(target), target])).values()];
  return runs_of(distinct, PROVENANCE_LIMITS.targets);
}

/** Cells are also cached one by one, so that two sheets that overlap share their reads. */
async function read_batch(
  client: QueryClient,
  base: QueryKey,
  batch: Targets,
  options: { signal: AbortSignal; request_id: string },
): Promise<BatchOrigins> {
  // These entries share `base` with the batch queries, so invalidating that prefix marks both. If
  // only the batches were marked, they would be answered again from the old cells.
  const cell_key = (target: CellProvenanceTarget) => [...base, 'current_cell', cell_provenance_key(target)];
  // Invalidation marks an entry but leaves its data, so checking for data alone would serve old
  // origins. A cached 'unavailable' is data too and is not requested again while it is fresh.
  const stale = batch.filter((target) => {
    const cached = client.getQueryState(cell_key(target));
    return !cached?.data || cached.isInvalidated || Date.now() - cached.dataUpdatedAt >= QUERY_FRESHNESS.detail;
  });

  if (stale.length > 0) {
    // A failure throws here, before anything is written: the whole batch becomes an error, and the
    // cells already cached stay as they were.
    const { cells } = await cell_provenance_read({ mode: 'current', targets: stale }, options);
    const by_key = new Map(cells.map((cell) => [cell_provenance_key(cell.target), cell]));
    // The loop goes over what was asked and not over what was answered. A cell that the answer
    // leaves out is thus stored as unavailable.
    for (const target of stale) {
      const cell = by_key.get(cell_provenance_key(target));
      client.setQueryData<CellOrigin>(cell_key(target), cell ? { state: 'ready', cell } : UNAVAILABLE);
    }
  }
  // Reading back from the cache joins the fresh cells and the new ones in the order of the batch.
  // The fallback covers an entry that left the cache during the request.
  return batch.map((target) => [
    cell_provenance_key(target),
    client.getQueryData<CellOrigin>(cell_key(target)) ?? UNAVAILABLE,
  ]);
}
