/*
 * Runs a declared process in a fixed order: access, alignment of a retry, decisions, files, rows,
 * target, and only then the writers. The findings are gathered in one `ProcessRun` object that the
 * later checks and the runners share. A process with row writers reports one result for each row;
 * any other runs its steps once for the whole input.
 */
import { CapabilityError, new_capability_error } from '#renderer/app/errors/capability-error.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { confirmed_process_by_id } from '#renderer/manifest/projection-lookups.ts';
import { assert_secret_process_inputs } from '#renderer/manifest/runtime/confirmed-process-inputs.ts';
import { check_process_file } from './process-files.ts';
import { run_process_rows } from './process-rows.ts';
import { run_process_steps } from './process-steps.ts';
import { check_process_row } from './row-checks.ts';
import { check_row_decisions } from './row-decisions.ts';
import type {
  ConfirmedProcess,
  DecidedRow,
  DeclaredProcessOptions,
  DeclaredProcessOutcome,
  ProcessContext,
  ProcessRun,
  WriterAdapters,
} from './types.ts';
import { is_filled_text } from './writer-adapters.ts';

/**
 * Checks the inputs against the process's declaration, then runs it. Rejects when nothing was written; a failure after
 * a write, and the failure of a row, resolve with `ok` false.
 */
export async function run_declared_process(
  process_id: string,
  context: ProcessContext,
  values?: Row,
  adapters?: WriterAdapters,
  options?: DeclaredProcessOptions,
): Promise<DeclaredProcessOutcome> {
  return run_process(confirmed_process_by_id(process_id), context, values, adapters, options);
}

/** Like `run_declared_process`, for a caller that already has the declaration. */
export async function run_process(
  process: ConfirmedProcess,
  context: ProcessContext,
  values: Row = {},
  adapters: WriterAdapters = {},
  options: DeclaredProcessOptions = {},
): Promise<DeclaredProcessOutcome> {
  assert_secret_process_inputs(process, adapters);
  if (process.guard === 'admin' && context.role !== 'admin') {
    throw new CapabilityError(new_capability_error('no_tenant', '', 'app.errors.admin_only'));
  }
  const files = [options.file ?? []].flat();
  const rows = options.rows ?? [];
  const active_indices = active_row_indices(process, options);
  const run: ProcessRun = { process, context, values, adapters, options, files, rows, active_indices };
  // Must precede the two checks below, which read `run.decided` to leave out the rows that will
  // not be written.
  run.decided = decided_rows(run);
  check_files(run);
  check_rows(run);
  if (process.target && !is_filled_text(context[process.target.context_key])) {
    throw new Error(`Cible de processus absente : ${process.id}`);
  }

  if (process.row_writers) {
    const row_results = await run_process_rows(run, process.row_writers);
    // Skipped rows do not spoil the run, but a single partial or failed row makes `ok` false.
    const ok = row_results.every(({ state }) => state === 'success' || state === 'skipped');
    return { ok, value: row_results, row_results, step_error: null };
  }
  // An empty list means that every row was skipped or refused, so there is nothing to send.
  // Undefined means that the process declares no decisions, and its steps must still run.
  if (run.decided?.length === 0) return { ok: true, value: [], step_error: null };
  const { value, step_error } = await run_process_steps(run, process.steps);
  return step_error ? { ok: false, value, step_error } : { ok: true, value, step_error };
}

/** Every row in a first run; in a retry, the retryable rows that were chosen. */
function active_row_indices({ id, row_writers }: ConfirmedProcess, options: DeclaredProcessOptions): number[] {
  const { rows = [], previous_results: previous, retry_indices } = options;
  // The previous results must cover every row, in row order, because a result's position is used
  // as its row index from here on. Only a process with row writers can be retried this way.
  if (previous && (!row_writers || previous.length !== rows.length || previous.some(({ index }, at) => index !== at))) {
    throw new Error(`Résultats de reprise désalignés : ${id}`);
  }
  // An index needs a result behind it: with four previous results, 4 is refused. Retry indices
  // without previous results are refused as well.
  if (retry_indices && (!previous || retry_indices.some((index) => previous[index] === undefined))) {
    throw new Error(`Indices de reprise invalides : ${id}`);
  }
  if (!previous) return [...rows.keys()];
  // Without `retry_indices` every retryable row runs again. With [1, 3], where row 3 has succeeded
  // and is not retryable, only row 1 is left.
  return previous
    .filter(({ index, retryable }) => retryable && (retry_indices?.includes(index) ?? true))
    .map(({ index }) => index);
}

function decided_rows({ process, files, rows, options, active_indices }: ProcessRun): DecidedRow[] | undefined {
  const declared = process.rows_input?.decisions;
  if (!declared) return undefined;
  const { decisions = [] } = options;
  // The full lists are compared before they are filtered. With three files, two rows and the
  // active indices [0, 1], filtering first would cut both to two and hide the mismatch.
  if (files.length !== rows.length || decisions.length !== rows.length) {
    throw new Error(`Décisions de lignes incomplètes : ${process.id}`);
  }
  // The same indices filter all three lists, so they stay aligned. Positions in the outcome are
  // those among the active rows, no longer the original row indices.
  const active = <Item>(items: readonly Item[]) => items.filter((_, index) => active_indices.includes(index));
  return check_row_decisions(active(files), active(rows), active(decisions), declared.reason_keys);
}

// In a process with row writers each row checks its own file and values later, so that it fails alone.

function check_files({ process: { id, file_input, row_writers }, files, decided }: ProcessRun): void {
  if (!file_input) return;
  // Counts all the files that were given, including those of skipped rows.
  if (files.length === 0 || files.length > file_input.max_files) throw new Error(`Fichier de processus absent : ${id}`);
  if (row_writers) return;
  // When decisions exist, only the files that will be written are checked, so a skipped file
  // cannot stop the run.
  for (const file of decided?.map((entry) => entry.file) ?? files) check_process_file(id, file_input, file);
}

function check_rows({ process, files, rows, decided }: ProcessRun): void {
  const { id, rows_input, row_writers } = process;
  if (!rows_input) return;
  if (rows.length === 0 || rows.length > rows_input.max_rows) {
    throw new Error(`Nombre de lignes de processus invalide : ${id}`);
  }
  if (rows.length !== files.length) throw new Error(`Lignes sans fichier correspondant : ${id}`);
  if (row_writers) return;
  for (const row of decided?.map((entry) => entry.row) ?? rows) check_process_row(process, row);
}
