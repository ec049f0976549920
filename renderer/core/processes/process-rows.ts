/*
 * Runs a process over its rows and collects a result for each. A row is checked, then its main
 * writer runs, either create or republish, and then the relations writer if the row has relations.
 * Rows run one after another unless the caller supplies a scheduler, which then decides when a row
 * starts. A result keeps the writes made and says whether a retry is allowed. A later run resumes
 * a partial result after its main writer, while a failed one starts over.
 */
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { DecisionRequiseProcessus, is_row_decision_skipped } from '#renderer/manifest/runtime/row-decision.ts';
import type { ProcessStep, RowWriters } from '#renderer/manifest/types/projection.ts';
import { check_process_file } from './process-files.ts';
import { as_error, has_valid_identity, type RowContext, run_process_steps } from './process-steps.ts';
import { check_process_row } from './row-checks.ts';
import type {
  ProcessContext,
  ProcessRowResult,
  ProcessRun,
  ProcessWrite,
  RowOperation,
  RowScheduler,
  RunRow,
} from './types.ts';

type WriterSteps = { create: ProcessStep; republish: ProcessStep; relations?: ProcessStep; identity_key: string };

/** One result for each row. A row's failure becomes its result; only a faulty declaration or scheduler throws. */
export async function run_process_rows(run: ProcessRun, declared: RowWriters): Promise<readonly ProcessRowResult[]> {
  const writers = writer_steps(run, declared);
  if (run.options.schedule_rows) return run_scheduled_rows(run, writers, run.options.schedule_rows);
  const results: ProcessRowResult[] = [];
  for (const index of run.rows.keys()) results.push(await run_process_row(run, writers, index));
  return results;
}

/**
 * Step ids are resolved before the first row starts, so a wrong declaration throws before anything
 * is written.
 */
function writer_steps({ process }: ProcessRun, { create, republish, relations, identity_key }: RowWriters) {
  const step_of = (step_id: string) => {
    const step = process.steps.find(({ id }) => id === step_id);
    if (!step) throw new Error(`Écrivain de ligne absent : ${step_id}`);
    return step;
  };
  return {
    create: step_of(create),
    republish: step_of(republish),
    relations: relations === undefined ? undefined : step_of(relations),
    identity_key,
  };
}

async function run_scheduled_rows(run: ProcessRun, writers: WriterSteps, schedule_rows: RowScheduler) {
  const { process, files, active_indices, options } = run;
  const results = new Map<number, ProcessRowResult>();
  const running = new Set<number>();

  const run_row: RunRow = async (index, extra_context) => {
    // An index cannot run twice at the same time, since both runs could write the same row. As the
    // function is async, the scheduler sees a rejected promise.
    if (!Number.isInteger(index) || index < 0 || index >= files.length || running.has(index)) {
      throw new Error(`Indice de ligne invalide ou déjà en cours : ${process.id}`);
    }
    const stored = results.get(index);
    // Once the main writer has succeeded, a second call gets the stored result, even if the
    // relations failed. A row whose main writer failed is run again.
    if (stored && has_succeeded(stored.writes, writers.create, writers.republish)) return stored;
    running.add(index);
    // The index is released even when the row rejects; otherwise it would stay blocked for the
    // rest of the schedule.
    const result = await run_process_row(run, writers, index, extra_context).finally(() => running.delete(index));
    results.set(index, result);
    return result;
  };

  const rows = run.rows.map((row, index) => ({ ...row, decision: options.decisions?.[index] }));
  const report = await schedule_rows(
    { files, active_indices, previous_results: options.previous_results, rows },
    run_row,
  );
  // The report must hold one result for each file, in file order. For three files, results with
  // the indices 0, 2, 1 are refused.
  if (report.length !== files.length || files.some((_, position) => report[position]?.index !== position)) {
    throw new Error(`Rapport de lignes désaligné : ${process.id}`);
  }
  return report;
}

async function run_process_row(
  run: ProcessRun,
  writers: WriterSteps,
  index: number,
  extra_context?: ProcessContext,
): Promise<ProcessRowResult> {
  const { process, options } = run;
  const previous = options.previous_results?.[index];
  // An inactive row keeps its earlier result. Without one, it goes on and is run like the others.
  if (previous && !run.active_indices.includes(index)) return previous;
  const row = row_context(run, index, extra_context);
  if (row.decision && is_row_decision_skipped(row.decision))
    return { index, state: 'skipped', writes: [], error: null };

  // A partial row has its record already: it resumes after that writer, so that a retry never writes a second one.
  const resumed = previous?.state === 'partial' ? previous : undefined;
  if (resumed && !can_resume(run, writers, resumed, row)) {
    return { ...resumed, retryable: false, error: new Error(`Identité de reprise invalide : ${process.id}`) };
  }
  // A process with a target always replaces; otherwise only a duplicate with the choice
  // 'republish' does. A resumed row keeps its earlier operation, whatever this says.
  const replaces = process.target || (row.decision?.state === 'duplicate' && row.decision.choice === 'republish');
  const operation = resumed?.operation ?? (replaces ? 'republish' : 'create');

  try {
    // A resumed row skips the file check, because its main writer does not run again. The row
    // itself is checked each time.
    if (!resumed && process.file_input) check_process_file(process.id, process.file_input, row.file);
    check_process_row(process, run.rows[index]);
  } catch (failure) {
    // No writer has run in this attempt yet, so the earlier value and writes are carried over.
    const kept = { value: previous?.value, writes: previous?.writes ?? [] };
    return {
      index,
      operation,
      state: resumed ? 'partial' : 'failed',
      ...kept,
      error: as_error(failure),
      retryable: true,
    };
  }
  return { index, operation, ...(await write_row(run, writers, row, operation, resumed)) };
}

async function write_row(
  run: ProcessRun,
  writers: WriterSteps,
  row: RowContext,
  operation: RowOperation,
  resumed: ProcessRowResult | undefined,
): Promise<Omit<ProcessRowResult, 'index'>> {
  const steps = resumed ? [] : [writers[operation]];
  if (writers.relations && has_relations(writers.relations, row)) steps.push(writers.relations);
  const { step_error: error, writes: new_writes } = await run_process_steps(run, steps, row, resumed?.value);
  // Failed writes of the earlier attempt are dropped. If create succeeded and relations failed,
  // only the create write is kept, and the new relations write is added after it.
  const writes = [...(resumed?.writes.filter((write) => write.error === null) ?? []), ...new_writes];
  // On a first run the main writer is the first step, and its value becomes the row's value. A
  // resumed row keeps the value it had.
  const value = resumed ? resumed.value : new_writes[0]?.value;

  if (!error) return { state: 'success', value, writes, error, retryable: false };
  // Without a successful main write, a retry starts the row over. If the error asks for a
  // decision, that decision is passed up with the result.
  if (!has_succeeded(writes, writers[operation])) {
    const decision = error instanceof DecisionRequiseProcessus && { decision: error.decision };
    return { state: 'failed', value, writes, error, retryable: true, ...decision };
  }
  if (is_identified(writers, operation, value, row)) return { state: 'partial', value, writes, error, retryable: true };
  // The writer ran but did not name the expected record. Running it again could write the file a second time.
  return { state: operation === 'republish' ? 'failed' : 'partial', value, writes, error, retryable: false };
}

function row_context({ process, context, rows, files, options }: ProcessRun, index: number, extra?: ProcessContext) {
  const decision = options.decisions?.[index];
  const duplicate_id = decision?.state === 'duplicate' ? decision.existing_id : undefined;
  // The id of a target comes from the context and takes precedence over that of a duplicate.
  const existing_id = process.target ? context[process.target.context_key] : duplicate_id;
  return { row: rows[index] ?? {}, file: files[index], decision, existing_id, context: { ...context, ...extra } };
}

/**
 * A process with a target can resume only a republish. The main write must also have succeeded and
 * its value must still identify the record.
 */
function can_resume({ process }: ProcessRun, writers: WriterSteps, result: ProcessRowResult, row: RowContext): boolean {
  const { operation, value, writes } = result;
  if (!operation || (process.target && operation !== 'republish')) return false;
  return has_succeeded(writes, writers[operation]) && is_identified(writers, operation, value, row);
}

/**
 * Only a republish hands over the row, and with it the existing_id. After a create, the value is
 * tested without it.
 */
function is_identified(writers: WriterSteps, operation: RowOperation, value: unknown, row: RowContext): boolean {
  return has_valid_identity(value, writers.identity_key, operation === 'republish' ? row : undefined);
}

function has_succeeded(writes: readonly ProcessWrite[], ...steps: ProcessStep[]): boolean {
  return writes.some(({ writer_id, error }) => error === null && steps.some(({ id }) => id === writer_id));
}

/**
 * An absent, empty or non-list value does not count, so the relations writer is not called for a
 * row that has nothing to link.
 */
function has_relations({ inputs }: ProcessStep, { row }: RowContext): boolean {
  return inputs.some(({ from, key }) => {
    const relations = row[key];
    return from === 'row_relations' && is_list(relations) && relations.length > 0;
  });
}
