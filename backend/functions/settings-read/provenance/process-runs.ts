/*
 * Describes one process: the models it would use, a page of its runs and a summary of its history.
 * The model lines are worked out for each request, and a request for the 'models' frame ends there
 * without touching the runs. Otherwise the run ids are paged, read_runs fills them in, and
 * read_summary counts over the whole history, independent of the page. The registry entry may be
 * missing throughout, which removes model lines and costs but not the runs.
 */
import { PROCESS_USAGE_LINES } from '#contract/ai/process-models.ts';
import type { CellProvenanceRequest, ProcessRunsRead } from '#contract/workspace/cell-provenance.ts';
import type { ProcessModelLine, ProcessModelLines, ProcessRunSummary } from '#contract/workspace/process-runs.ts';
import { PROCESS_REGISTRY, type ProcessRegistryEntry } from '#renderer/manifest/registries/processes.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import { read_model_settings } from '../../../providers/model-settings.ts';
import { resolve_model } from '../../../providers/resolve-model.ts';
import { EMPTY_ANSWER, take_page } from './answer.ts';
import { freshness_of } from './process-versions.ts';
import { newest_first, PRICED_CALLS, type RunStatus, read_runs, shown_status } from './runs.ts';

type Request = Extract<CellProvenanceRequest, { mode: 'process_runs' }>;

/** The runs of one process in the firm. A process that is no longer declared is known by its runs. */
export async function read_process_runs(tx: FirmTransaction, request: Request): Promise<ProcessRunsRead> {
  const { process_id, frames, limit, cursor = null } = request;
  const entry = PROCESS_REGISTRY.find(({ id }) => id === process_id);
  const answer = { ...EMPTY_ANSWER, mode: 'process_runs', model_lines: await read_model_lines(tx, entry) } as const;
  // Only the registry can attest the process on this path, since no runs are read: a process known
  // by its runs alone gets null here but its id in the full answer.
  if (frames === 'models') {
    return { ...answer, attested_process_id: entry?.id ?? null, process_summary: { state: 'unsupported' } };
  }

  const found = await tx.rows<{ id: string }>(
    `select run.id from process_runs as run where run.process_code = $1 and ${newest_first('run', '$2')} limit $3`,
    [process_id, cursor, limit + 1],
  );
  const { page, next_cursor } = take_page(found, limit);
  // A cursor counts as proof because it comes from an earlier page that had runs; the page after
  // it may be empty without making the process unknown.
  const is_known = entry !== undefined || page.length > 0 || cursor !== null;
  const run_rows = await read_runs(tx, page);
  return {
    ...answer,
    runs: Object.fromEntries(run_rows.map((run) => [run.id, run])),
    run_rows,
    next_cursor,
    attested_process_id: is_known ? process_id : null,
    process_summary: await read_summary(tx, process_id, entry),
    resource: is_known ? 'available' : 'unavailable',
  };
}

/** The models that the process would call now. */
async function read_model_lines(
  tx: FirmTransaction,
  entry: ProcessRegistryEntry | undefined,
): Promise<ProcessModelLines> {
  if (!entry) return { state: 'unsupported' };
  if (entry.modeles_requis.length === 0) return { state: 'available', lines: [] };
  const settings = await read_model_settings(tx);
  const lines = entry.modeles_requis.map((usage): ProcessModelLine => {
    const { choix, effective, cle, verdict, verrou } = resolve_model(settings, entry.id, usage);
    // Whether a model is optional depends on the process and the usage together, so both must
    // match the same line.
    const is_optional = PROCESS_USAGE_LINES.some(
      (line) => line.process_id === entry.id && line.usage === usage && line.optionnel,
    );
    const missing = is_optional ? 'not_required' : 'provider_not_configured';
    const found = verrou === null ? 'resolved' : 'locked';
    // An effective model decides first, then the lock. A locked line without an effective model
    // thus has `locked` true but the reason 'not_required' or 'provider_not_configured', never
    // 'locked'.
    const reason = effective ? found : missing;
    const locked = verrou !== null;
    return { usage, choice: choix, effective, origin: cle, verdict, locked, lock_reason: verrou, reason };
  });
  return { state: 'available', lines };
}

type Totals = { retained_count: number; running_count: number; read_at: string };
type Latest = { id: string; status: RunStatus; process_version: string | null; created_at: string };

async function read_summary(
  tx: FirmTransaction,
  process_id: string,
  entry: ProcessRegistryEntry | undefined,
): Promise<ProcessRunSummary> {
  const totals = await tx.row<Totals>(
    `select count(*)::integer as retained_count, now() as read_at,
       (count(*) filter (where status in ('pending', 'running')))::integer as running_count
     from process_runs where process_code = $1`,
    [process_id],
  );
  // An aggregate without `group by` yields a row even when nothing matches, so a process without
  // runs has counts of 0 and does not end up here.
  if (!totals) return { state: 'error', code: 'SUMMARY_UNAVAILABLE' };
  const latest = await tx.row<Latest>(
    `select id, status, process_version, created_at from process_runs where process_code = $1
     order by created_at desc, id desc limit 1`,
    [process_id],
  );
  // Costs are added for administrators only, and only for a declared process that can cause model
  // calls. For others the cost keys are absent.
  const is_charged = tx.identity.role === 'admin' && entry !== undefined && calls_models(entry);
  return {
    state: 'available',
    ...totals,
    ...(is_charged && (await read_average_cost(tx, process_id))),
    latest_run_id: latest?.id ?? null,
    latest_status: latest ? shown_status(latest.status) : null,
    latest_at: latest?.created_at ?? null,
    freshness: freshness_of(process_id, latest?.process_version ?? null),
    current_version: entry?.current_version ?? null,
    coverage: 'retained_authorized',
    history_completeness: 'unknown',
    high: null,
  };
}

/**
 * An orchestrateur counts even with no models of its own, because PRICED_CALLS also takes in the
 * calls of a run's steps.
 */
const calls_models = ({ kind, modeles_requis }: ProcessRegistryEntry) =>
  modeles_requis.length > 0 || kind === 'orchestrateur';

/** The average cost is taken over this many of the latest runs: summing all of them would be slow. */
const AVERAGED_RUNS = 1000;

/** Excludes runs that called no model, or an unpriced one, since they would skew the average. */
async function read_average_cost(tx: FirmTransaction, process_id: string) {
  // The join drops runs without calls and `having` drops those with an unpriced one; `excluded` is
  // what remains of the finished runs looked at. Of 10 runs, 2 without calls and 1 unpriced leave
  // a denominator of 7 and 3 excluded. If the 7 cost 1.40 together, the average is 0.20.
  const cost = await tx.row<{ numerator: number | null; denominator: number; excluded: number; tariff: string | null }>(
    `with run as materialized (
       select id from process_runs where process_code = $1 and status not in ('pending', 'running')
       order by created_at desc limit $2
     ),
     priced as (
       select sum(amount) as amount from run ${PRICED_CALLS} group by run.id having bool_and(amount is not null)
     )
     select sum(amount) as numerator, count(*)::integer as denominator,
       ((select count(*) from run) - count(*))::integer as excluded,
       (select max(verifie_le)::text from ai_pricing_grid) as tariff
     from priced`,
    [process_id, AVERAGED_RUNS],
  );
  if (!cost) return {};
  // A sum over no rows is null, so a null numerator goes with a denominator of 0. Testing it first
  // avoids the division and gives an empty list of averages.
  const { numerator, denominator, excluded, tariff } = cost;
  const averages =
    numerator === null
      ? []
      : [
          {
            currency: 'EUR',
            numerator,
            denominator,
            amount: numerator / denominator,
            basis: 'current_tariff_estimate' as const,
          },
        ];
  return { averages, excluded_cost_count: excluded, ...(tariff && { tariff_version: tariff }) };
}
