/*
 * Loads process runs by id and gives them the form that the provenance answers share. read_runs
 * fetches the runs and their model calls in two queries, matches them in memory, and has to_run
 * build each result according to the member's role. newest_first and PRICED_CALLS are pieces of
 * SQL for other queries to embed: the first ends with `order by`, so only a limit may follow, and
 * the second expects a relation named `run` with an `id`.
 */
import type { ProvenanceRun } from '#contract/workspace/process-runs.ts';
import type { Channel, FirmTransaction } from '../../../database/transaction.ts';
import { CALL_PRICE } from '../../../providers/prices.ts';
import { actor_reference, reference } from './answer.ts';

export type RunStatus = 'pending' | 'running' | 'success' | 'degraded' | 'failed' | 'interrupted';

type RunRow = Pick<ProvenanceRun, 'id' | 'process_code' | 'process_version' | 'created_at' | 'finished_at'> & {
  status: RunStatus;
  reason_code: string | null;
  canal: Channel;
  actor_id: string | null;
  credential: string | null;
};

/**
 * Six stored states become three shown ones. A caller that must tell 'degraded' from 'success', or
 * 'interrupted' from 'failed', needs the stored status.
 */
const STATUSES: Record<RunStatus, ProvenanceRun['status']> = {
  pending: 'running',
  running: 'running',
  success: 'success',
  degraded: 'success',
  failed: 'failed',
  interrupted: 'failed',
};
export const shown_status = (status: RunStatus) => STATUSES[status];

/** The end of a `where` clause that pages through runs: those after the cursor, newest first. */
export const newest_first = (run: string, cursor: string) =>
  `(${cursor}::uuid is null or (${run}.created_at, ${run}.id) < (
     select created_at, id from process_runs where id = ${cursor}
   ))
   order by ${run}.created_at desc, ${run}.id desc`;

/**
 * Compared as a prefix, so a stored reason that adds details after the code still yields the bare
 * code. Other reasons give the run no `error_code`.
 */
const QUOTA_EXHAUSTED = 'PROVIDER_QUOTA_EXHAUSTED';

/** Returns the runs in the given order. Model usage and costs are only returned to administrators. */
export async function read_runs(tx: FirmTransaction, found: { id: string }[]): Promise<ProvenanceRun[]> {
  const ids = found.map(({ id }) => id);
  const rows = await tx.rows<RunRow>('select * from process_runs where id = any ($1)', [ids]);
  const calls = await read_calls(tx, ids);
  const by_id = new Map(rows.map((row) => [row.id, row]));
  // `any` promises no order, so the result is rebuilt from `ids`. An id without a row is skipped,
  // which can make the result shorter than the input.
  return ids.flatMap((id) => {
    const row = by_id.get(id);
    const own_calls = calls.filter(({ run_id }) => run_id === id);
    return row ? [to_run(row, own_calls, tx.identity.role === 'admin')] : [];
  });
}

/**
 * Without `shows_usage` the models are still named, but token counts and costs are absent and the
 * cost status is 'unknown' whatever the calls say.
 */
function to_run(row: RunRow, calls: ModelCalls[], shows_usage: boolean): ProvenanceRun {
  const { id, process_code, process_version, created_at, finished_at } = row;
  return {
    id,
    process_code,
    process_version,
    status: STATUSES[row.status],
    ...(row.reason_code?.startsWith(QUOTA_EXHAUSTED) && { error_code: QUOTA_EXHAUSTED }),
    created_at,
    finished_at,
    channel: row.canal,
    actor: actor_reference(row.canal, row.actor_id),
    credential: reference(row.credential),
    models: calls.map(({ provider, model, prompt_tokens, completion_tokens }) =>
      shows_usage ? { provider, model, prompt_tokens, completion_tokens } : { provider, model },
    ),
    ...(shows_usage
      ? { costs: costs_of(calls), cost_status: cost_status(calls, finished_at !== null) }
      : { cost_status: 'unknown' }),
  };
}

/** All calls of one model in a run and its steps. */
type ModelCalls = {
  /**
   * The run that was asked for, even when one of its steps made the call.
   */
  run_id: string;
  provider: string | null;
  model: string;
  prompt_tokens: number;
  completion_tokens: number;
  /** At today's prices; null when the model has none. */
  amount: number | null;
};

/** The calls of a run and of its steps, as `call`, with their price. Each is noted under the process that made it. */
export const PRICED_CALLS = `
  join lateral (select run.id union all select id from process_runs where parent_run_id = run.id) as part on true
  join ai_usage_ledger as call on call.run_id = part.id ${CALL_PRICE}`;

/**
 * `sum` ignores nulls, so amounts of 0.02 and null would come out as 0.02; the `bool_and` test
 * makes the amount null instead. Runs without calls yield no row.
 */
const read_calls = (tx: FirmTransaction, ids: string[]): Promise<ModelCalls[]> =>
  tx.rows<ModelCalls>(
    `select run.id as run_id, call.provider, call.model, sum(call.prompt_tokens)::integer as prompt_tokens,
       sum(call.completion_tokens)::integer as completion_tokens,
       case when bool_and(amount is not null) then sum(amount) end as amount
     from unnest($1::uuid[]) as run (id) ${PRICED_CALLS}
     group by run.id, call.provider, call.model order by min(call.created_at)`,
    [ids],
  );

/**
 * Adds up the priced models only, so the sum can be partial; cost_status says when it is. `reduce`
 * has no start value and would throw on an empty list, hence the early return.
 */
function costs_of(calls: ModelCalls[]): ProvenanceRun['costs'] {
  const priced = calls.flatMap(({ amount }) => amount ?? []);
  if (priced.length === 0) return [];
  return [{ currency: 'EUR', amount: priced.reduce((sum, amount) => sum + amount), basis: 'current_tariff_estimate' }];
}

/**
 * With two models, both unpriced gives 'unknown' and one unpriced gives 'incomplete'. No calls at
 * all gives 'complete' once the run has finished, which is why `unpriced > 0` is tested: 0 would
 * equal the length.
 */
function cost_status(calls: ModelCalls[], is_finished: boolean): ProvenanceRun['cost_status'] {
  const unpriced = calls.filter(({ amount }) => amount === null).length;
  if (unpriced > 0 && unpriced === calls.length) return 'unknown';
  return unpriced === 0 && is_finished ? 'complete' : 'incomplete';
}
