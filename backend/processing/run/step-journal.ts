import { randomUUID } from 'node:crypto';
import type { FirmTransaction } from '../../database/transaction.ts';
import { find_process } from '../run-plan.ts';
import { DUPLICATE_TO_CONFIRM, PARTIAL_TEXT, SCAN_TOO_LONG } from '../runs.ts';
import type { Outcome } from './process.ts';

/** One process in one run. It has no outcome while it runs. */
export type Step = { id: string; process_code: string; started_at: string; finished_at?: string; outcome?: Outcome };

export const new_step = (process_code: string, id: string = randomUUID()): Step => ({
  id,
  process_code,
  started_at: new Date().toISOString(),
});

/** Their results live in memory until the last step saves them: a run that is taken up again repeats them. */
const KEPT_IN_MEMORY = ['chunking', 'embeddings'];
/** A process was chosen that only a model can carry out, and the firm has none for it. */
export const NO_MODEL = 'MODELE_ABSENT';
/** The reasons that indicate a model that should have answered and did not. They make the whole run `degraded`. */
const MODEL_FAILURES = [
  ...['PROVIDER_ERROR', 'PROVIDER_QUOTA_EXHAUSTED', 'PROVIDER_KEY_REFUSED', 'PROVIDER_REQUEST_REFUSED'],
  ...['DATE_SORTIE_INVALIDE', 'CLASSEMENT_SORTIE_INVALIDE', 'THEMES_RESUME_SORTIE_INVALIDE', NO_MODEL],
];

export const is_done = ({ outcome, process_code }: Step) =>
  outcome !== undefined && !KEPT_IN_MEMORY.includes(process_code);
export const failure_of = ({ outcome }: Step) => MODEL_FAILURES.find((reason) => reason === outcome?.reason_code);
/** So do these, unless a model has failed as well. */
const TEXT_ISSUES = [PARTIAL_TEXT, SCAN_TOO_LONG, DUPLICATE_TO_CONFIRM];
/** A run that is `degraded` for one of these has done all that it could. Any other reason comes before them. */
export const LESSER_ISSUES = [NO_MODEL, DUPLICATE_TO_CONFIRM];

/** Saves the results of these steps, each under its own run id, then their run rows and the progress of the run. */
export async function save_steps(tx: FirmTransaction, run_id: string, steps: readonly Step[]): Promise<void> {
  const rows = [];
  for (const { outcome, ...step } of steps) {
    const amended = await outcome?.save?.({ ...tx, identity: { ...tx.identity, run_id: step.id } });
    const { status = outcome ? 'success' : 'running', reason_code, metrics = {} } = { ...outcome, ...amended };
    rows.push({ ...step, status, reason_code, metrics, version: find_process(step.process_code)?.current_version });
  }
  const done = steps.filter(is_done);
  const reasons = rows.map(({ reason_code }) => reason_code);
  const failures = steps.map(failure_of);
  const degrades_run =
    MODEL_FAILURES.find((reason) => failures.includes(reason)) ??
    TEXT_ISSUES.find((reason) => reasons.includes(reason));
  await tx.run(
    `with run as (
       update process_runs set plan = jsonb_set(plan, '{fait}', (plan -> 'fait') || $3::jsonb),
         reason_code = case when reason_code = any ($5) then coalesce($4, reason_code) else coalesce(reason_code, $4) end
       where id = $1 returning *
     )
     insert into process_runs (id, company_id, parent_run_id, process_code, process_version, status, reason_code, metrics,
       started_at, finished_at, record_table, row_id, record_label, canal, actor_id, credential, created_at)
     select step.id, company_id, run.id, step.process_code, step.version, step.status, step.reason_code, step.metrics,
       step.started_at, step.finished_at, record_table, row_id, record_label, canal, actor_id, credential, clock_timestamp()
     from run, jsonb_to_recordset($2) as step (id uuid, process_code text, version text, status text, reason_code text,
       metrics jsonb, started_at timestamptz, finished_at timestamptz)
     on conflict (id) do update set status = excluded.status, reason_code = excluded.reason_code,
       metrics = excluded.metrics, finished_at = excluded.finished_at`,
    [run_id, rows, done.map(({ process_code }) => process_code), degrades_run, LESSER_ISSUES],
  );
}
