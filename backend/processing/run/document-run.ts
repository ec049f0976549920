import { server_failure_code, unreadable_file_code } from '#contract/documents/uploads.ts';
import type { Work } from '../../database/open.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { known_refusal, Refusal } from '../../http/refusals.ts';
import { open_model } from '../../providers/model-access.ts';
import type { ModelSettings } from '../../providers/model-settings.ts';
import { ProviderError } from '../../providers/provider-error.ts';
import { resolve_model } from '../../providers/resolve-model.ts';
import { next_turn } from '../next-turn.ts';
import { is_patient, remove_task, type TaskContext, TaskCrashes, type TaskHandler, TaskLost } from '../queue.ts';
import { find_process } from '../run-plan.ts';
import { follow_article_run, review_article } from '../seo/articles.ts';
import { TextTooHeavy, work_on_text } from '../work-on-text.ts';
import { chunking } from './chunking.ts';
import { classement_categories_etiquettes } from './classification.ts';
import { date_par_modele } from './date-by-model.ts';
import { datation_auteurs } from './dating.ts';
import { embeddings } from './embeddings.ts';
import { graph } from './graph.ts';
import { hash, source_extraction } from './hash.ts';
import { type Outcome, type Process, type Run, RunFailure } from './process.ts';
import { type BegunRun, begin_run, fail_run, finish_run } from './run-ends.ts';
import { failure_of, is_done, NO_MODEL, new_step, type Step, save_steps } from './step-journal.ts';
import { structure } from './structure.ts';
import { themes_resume } from './themes-and-summary.ts';

/** Every process of the chain, in the order in which they end: a step after its sub-processes. */
const PROCESSES: Record<string, Process> = {
  source_extraction,
  hash,
  structure,
  datation_auteurs,
  date_par_modele,
  classement_categories_etiquettes,
  themes_resume,
  semantic: async () => ({}),
  chunking,
  embeddings,
  graph,
};
export const PROCESS_ORDER = Object.keys(PROCESSES);

/** Counted from when a run is taken up: the time for which the application was closed doesn't count. */
const RUN_MAX_MS = 30 * 60_000;
/** How long a run computes before waiting requests get their turn. */
const TURN_MS = 10;
const UNKNOWN_FAILURE = 'ERREUR_NON_CLASSEE';
const CRASHES = 'WORKER_ARRETS_REPETES';
const TEXT_TOO_HEAVY = 'TEXTE_TROP_LOURD';

/** Carries out a document's run, or goes on with it from its last saved step. */
export const document_run: TaskHandler = {
  async run(context) {
    const run_id = context.task.run_id ?? '';
    const begun = await context.transact((tx) => begin_run(tx, run_id));
    if (!begun) return;
    const overdue = new AbortController();
    const timer = setTimeout(() => overdue.abort(), RUN_MAX_MS);
    try {
      await run_processes(context, run_id, begun, overdue.signal);
    } catch (error) {
      const reason = final_reason(error);
      if (!reason && !overdue.signal.aborted) throw error;
      await context.transact((tx) => fail_run(tx, run_id, reason ?? UNKNOWN_FAILURE));
    } finally {
      clearTimeout(timer);
    }
  },
  give_up: (tx, task, error) => fail_run(tx, task.run_id ?? '', lasting_reason(error)),
};

/** Why the last of several tries has failed too. */
function lasting_reason(error: unknown): string {
  if (error instanceof TaskCrashes) return CRASHES;
  const refusal = known_refusal(error);
  return (refusal && server_failure_code(refusal)) ?? UNKNOWN_FAILURE;
}

/** Why trying again would change nothing. Undefined if it may help. */
function final_reason(error: unknown): string | undefined {
  if (error instanceof RunFailure) return error.reason_code;
  if (error instanceof TextTooHeavy) return TEXT_TOO_HEAVY;
  if (!(error instanceof Refusal) || Object(error.details).retryable !== false) return undefined;
  return unreadable_file_code(error.details) ?? server_failure_code(error) ?? 'ENVOI_EXTRACTION';
}

/**
 * Finished steps wait for the next transaction that is needed anyway: without a model, most runs take only two. After a
 * crash each is saved before the next begins: a run that is killed again and again still gets to its end, and one that
 * is itself the cause shows the step.
 */
async function run_processes(context: TaskContext, run_id: string, begun: BegunRun, overdue: AbortSignal) {
  const { backend, task } = context;
  const { plan, document, labels, settings, step_ids } = begun;
  let { markdown } = begun;
  const memory: Run['memory'] = {};
  const unsaved: Step[] = [];
  const has_crashed = task.crashes > 0;
  let has_failed = false;

  async function after_saving<T>(steps: Step[], work: Work<FirmTransaction, T>, step_id?: string): Promise<T> {
    return context.transact(
      async (tx) => {
        if (steps.length > 0) await save_steps(tx, run_id, steps);
        // After a model has used up its tries, the following ones get one each: the passages must not wait for long.
        if (steps.some(is_done) && !has_failed) await context.note_progress(tx);
        return work(tx);
      },
      { run_id: step_id },
    );
  }

  const turn = { firm: task.company_id, patient: true };

  function tools_of(step: Step): Run {
    const usage = find_process(step.process_code)?.modeles_requis[0];
    const transact: Run['transact'] = (work) => after_saving(unsaved.splice(0), work, step.id);
    const announcing: Run['transact'] = (work) => after_saving([...unsaved.splice(0), step], work, step.id);
    return {
      backend,
      plan,
      document,
      labels,
      memory,
      read: (job, ...given) => work_on_text(turn, job, markdown, ...given),
      replace_text(text) {
        markdown = text;
      },
      transact,
      look: (work) => backend.database.as_system({ company_id: task.company_id }, work),
      company_id: task.company_id,
      has_model: usage !== undefined && has_model(settings, step.process_code, usage),
      announce: () => announcing(async () => {}),
      async hand_over(add_next) {
        await transact(async (tx) => {
          await remove_task(tx, task);
          await add_next(tx, run_id);
        });
        throw new TaskLost();
      },
      async ask(source, call) {
        await announcing(async () => {});
        try {
          const model = usage && (await transact((tx) => open_model(tx, backend.secrets, step.process_code, usage)));
          if (!model) throw new ProviderError('no_key');
          const value = await call(model, {
            source,
            run_id: step.id,
            document_id: document.id,
            signal: AbortSignal.any([context.signal, overdue]),
            // Not the task's own transactions: a call that was paid for is recorded even if the run is interrupted.
            transact: (work) => backend.database.as_system({ company_id: task.company_id }, work),
          });
          return { ok: true, value, model };
        } catch (error) {
          overdue.throwIfAborted();
          if (!(error instanceof ProviderError) || (error.is_transient && !context.is_last_try())) throw error;
          return { ok: false, error };
        }
      },
    };
  }

  let turn_start = performance.now();
  for (const [process_code, process] of Object.entries(PROCESSES)) {
    if (!plan.processes.includes(process_code) || plan.fait.includes(process_code)) continue;
    // Not at every step: during an import each turn goes to a deposit, and the runs would fall far behind.
    if (performance.now() - turn_start > TURN_MS)
      turn_start = await next_turn(is_patient(task)).then(() => performance.now());
    const step = new_step(process_code, step_ids[process_code]);
    const tools = tools_of(step);
    if (has_crashed) await tools.announce();
    const needs_model = find_process(process_code)?.modeles_requis.length && !tools.has_model;
    const nothing_done: Outcome | undefined =
      needs_model && plan.chosen?.includes(process_code) ? { status: 'failed', reason_code: NO_MODEL } : undefined;
    const outcome = (await process(tools).catch(keep_what_is_done(tools.announce))) ?? nothing_done;
    if (!outcome) {
      if (has_crashed) await context.transact((tx) => tx.run('delete from process_runs where id = $1', [step.id]));
      continue;
    }
    const finished = { ...step, outcome, finished_at: new Date().toISOString() };
    has_failed ||= failure_of(finished) !== undefined;
    unsaved.push(finished);
  }
  const save_finished = () => after_saving(unsaved.splice(0), async () => {});
  const review = document.is_article
    ? await review_article(context.transact, document.id, turn).catch(keep_what_is_done(save_finished))
    : undefined;
  await after_saving(unsaved, async (tx) => {
    await finish_run(tx, run_id, memory.vectors?.space);
    if (review) await follow_article_run(tx, review);
  });
}

/** What earlier processes have found stays, although the run fails with this one. */
const keep_what_is_done = (save: () => Promise<void>) => async (error: unknown) => {
  if (final_reason(error)) await save();
  throw error;
};

/** A chosen model that has lost its key counts too: its call must fail, not be skipped in silence. */
function has_model(settings: ModelSettings, process_id: string, usage: Parameters<typeof resolve_model>[2]): boolean {
  const { choix, effective } = resolve_model(settings, process_id, usage);
  return choix !== null || effective !== null;
}
