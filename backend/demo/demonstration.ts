import { setTimeout as wait } from 'node:timers/promises';
import type { Backend } from '../http/backend.ts';
import { Refusal } from '../http/refusals.ts';
import { next_turn } from '../processing/next-turn.ts';
import { DOCUMENT_RUN } from '../processing/runs.ts';
import { make_step, remember, type UnfinishedFirm } from './make-step.ts';
import { open_demonstration_firm } from './open-firm.ts';
import type { Step } from './step.ts';
import { STEPS } from './steps.ts';

const RUNS_PAUSE_MS = 250;

export type Demonstration = {
  /** Resolves when the firm is complete, or the work was stopped. */
  ended: Promise<void>;
  /** The next start resumes where this one stopped. */
  stop(): Promise<void>;
};

/**
 * Creates the demonstration firm if it is wanted and the database has no account. It can be used at once: its content is
 * added in the background, and later starts resume that work, whatever they want: half a firm has documents that wait.
 */
export async function start_demonstration(backend: Backend, { wants_firm = true } = {}): Promise<Demonstration> {
  if (wants_firm) await open_demonstration_firm(backend);
  const stopping = new AbortController();
  const quiet = { ...backend, is_quiet: true };
  const ended = go_on(quiet, stopping.signal).catch((error: unknown) => console.error('démonstration', error));
  return {
    ended,
    stop() {
      stopping.abort();
      return ended;
    },
  };
}

async function go_on(backend: Backend, stopping: AbortSignal): Promise<void> {
  const firm = await find_unfinished(backend);
  if (!firm) return;
  for (const step of STEPS) {
    if (firm.made.has(step.name)) continue;
    await next_turn();
    while (step.needs_passages && !stopping.aborted && (await has_runs(backend, firm))) await wait(RUNS_PAUSE_MS);
    if (stopping.aborted) return;
    await make_step(backend, firm, step).catch((error: unknown) => leave_out(backend, firm, step, error));
  }
  await backend.database.as_owner((tx) => tx.run('delete from demonstration'));
}

const has_runs = ({ database }: Backend, firm: UnfinishedFirm) =>
  database.as_system(firm, (tx) => tx.row('select from taches where genre = $1 limit 1', [DOCUMENT_RUN]));

async function find_unfinished({ database }: Backend): Promise<UnfinishedFirm | undefined> {
  const steps = await database.as_owner((tx) =>
    tx.rows<{ company_id: string; step: string; record_id: string | null }>(
      'select company_id, step, record_id from demonstration',
    ),
  );
  const [first] = steps;
  return (
    first && { company_id: first.company_id, made: new Map(steps.map(({ step, record_id }) => [step, record_id])) }
  );
}

/** Skips a step that cannot be done: users may already have deleted what it builds on. */
async function leave_out(backend: Backend, firm: UnfinishedFirm, { name }: Step, error: unknown): Promise<void> {
  if (!(error instanceof Refusal)) throw error;
  console.error(`démonstration, « ${name} » : ${error.message}`);
  await backend.database.as_system(firm, (tx) => remember(tx, firm, name));
}
