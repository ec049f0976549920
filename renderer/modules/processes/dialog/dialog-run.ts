/*
 * Sends what a dialog session holds to its process and turns the outcome into session state and
 * callbacks. Control passes a synchronous gate, then reaches run_process directly or through a
 * result adapter, whose report is first mapped back onto the session's rows. Results and rows are
 * matched by position, and retries and decisions rely on that. The generation is tested after the
 * awaits, so the answer for a closed or reopened dialog is dropped. Failures of both paths meet in
 * one handler, which decides whether the secrets survive.
 */
import { asks_sign_in } from '#renderer/app/errors/capability-error.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { as_error } from '#renderer/core/processes/process-steps.ts';
import { run_process } from '#renderer/core/processes/run-declared-process.ts';
import type { DeclaredProcessOptions, ProcessRowResult } from '#renderer/core/processes/types.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import type { DialogSession } from './dialog-session.ts';
import {
  can_send_typed_text,
  type DialogSnapshot,
  draft_row,
  effective_decision,
  has_secrets,
  is_first_run_blocked,
  is_left_out,
  is_unique_value_taken,
  type SourceRow,
  with_fixed_decision,
} from './dialog-state.ts';
import { source_file, text_file } from './process-sources.ts';

/** Replaces every failure of a process that carries a secret, because a server's text might quote the secret. */
export const SECRET_WRITE_FAILED = 'secret_write_failed';

/** Runs the process: every row, or with `indices` only these rows of an earlier run. */
export async function run_dialog(session: DialogSession, indices?: readonly number[]): Promise<void> {
  if (!can_run(session, indices)) return;
  const is_current = session.watch_generation();
  // Set before the first await, so that a second click in the same tick already fails in can_run.
  session.set({ running: true, error: undefined });
  if (can_send_typed_text(session)) take_typed_text(session);
  session.props.onPendingChange?.(true);
  try {
    const { result_adapter } = session.props;
    if (result_adapter) {
      const results = await run_with_adapter(session, result_adapter, indices);
      if (is_current()) keep_results(session, results);
      return;
    }
    const { rows, results } = session.state;
    const outcome = await send(session, rows, { previous_results: results, retry_indices: indices });
    const refused = await refused_text(session, outcome.row_results);
    if (!is_current()) return;
    if (refused) {
      // The results must go, because any results block a new first run. The row stays under its
      // key, so the next run sends it instead of making a second row from the text.
      session.set({ text: refused.text, previewed_key: refused.key, results: undefined });
      throw refused.error;
    }
    if (outcome.row_results) keep_results(session, outcome.row_results);
    session.clear_secrets({ reset_form: true });
    session.props.onSuccess(outcome);
    if (!outcome.row_results) session.props.onOpenChange(false);
  } catch (failure) {
    if (!is_current()) return;
    // After the sign-in, or once the person knows what a colleague has changed, the same form is sent again.
    const is_kept = asks_sign_in(failure) || failure instanceof ValueConflict;
    const error = has_secrets(session.process) && !is_kept ? new Error(SECRET_WRITE_FAILED) : as_error(failure);
    if (!is_kept) session.clear_secrets({ reset_form: false });
    session.set({ error });
    session.props.onError(error);
  } finally {
    // After a reopening, another run may own these flags, so an outdated run leaves them alone.
    if (is_current()) {
      session.set({ running: false });
      session.props.onPendingChange?.(false);
    }
  }
}

function can_run(dialog: DialogSnapshot, indices?: readonly number[]): boolean {
  const { running, preparing, results } = dialog.state;
  if (running || preparing || dialog.props.disabled || is_unique_value_taken(dialog, get_locale())) return false;
  if (!indices) return !is_first_run_blocked(dialog);
  // With row 0 written and row 1 failed but retryable, [1] may run while [0, 1] and an empty list
  // may not.
  return indices.length > 0 && indices.every((index) => results?.[index]?.retryable);
}

function take_typed_text(session: DialogSession): void {
  const { text } = session.state;
  const label = session.process.file_input?.text_input?.filename ?? '';
  const key = session.new_row_key();
  const source = text_file(text, label);
  const row: SourceRow = {
    key,
    source,
    label,
    values: draft_row(session),
    decision: { state: 'ready' },
    characters: text.length,
  };
  // Emptying the text keeps draft_summary from counting the same characters twice, in the row and
  // as typed text.
  session.set_sources([row], { text: '' });
}

/** A text that no retry would get accepted goes back into the text area, where it can be changed or copied. */
async function refused_text({ props, state }: DialogSnapshot, results: readonly ProcessRowResult[] = []) {
  const [[row], [result]] = [state.rows, results];
  if (!props.creation?.submit_text || !row || result?.state !== 'failed' || result.retryable) return undefined;
  const text = await source_file(row.source)?.text();
  return text === undefined || !result.error ? undefined : { key: row.key, text, error: result.error };
}

function send(session: DialogSession, rows: readonly SourceRow[], options?: DeclaredProcessOptions) {
  const { process, props } = session;
  const values = session.values_with_secrets();
  if (process.unique_field) {
    const sent_value = String(values[process.unique_field] ?? '').trim();
    values[process.unique_field] = sent_value;
    // Noted before sending, so that a record created by a run that then fails doesn't make
    // is_unique_value_taken block the next attempt.
    session.set({ sent_value });
  }
  const sources = rows.map(({ source }) => source);
  // Sources, row values and decisions are parallel arrays, all derived from the same rows in the
  // same order.
  const run = run_process(process, props.context, values, props.process_adapters, {
    ...options,
    schedule_rows: props.row_scheduler,
    creation_key: session.creation_key,
    file: sources.length === 1 ? sources[0] : sources,
    rows: rows.map((row) => row.values),
    decisions: rows.map(effective_decision),
  });
  return until_written(run);
}

async function run_with_adapter(
  session: DialogSession,
  adapt: (value: unknown) => readonly ProcessRowResult[],
  indices?: readonly number[],
): Promise<ProcessRowResult[]> {
  const { rows, results: previous } = session.state;
  const requested = rows.filter((_, index) => indices?.includes(index) ?? true);
  const written = requested.filter((row) => !is_left_out(row));
  // A retry whose rows are all left out sends nothing, whereas a first run is sent even then.
  const outcome = indices && written.length === 0 ? undefined : await send(session, requested);
  const mapped = written.length > 0 ? adapt(outcome?.value) : [];
  // The adapter must number its results 0, 1, 2 over the written rows, in order. Anything else
  // could attach a result to the wrong row.
  if (mapped.length !== written.length || mapped.some(({ index }, position) => index !== position)) {
    throw new Error('Rapport de processus désaligné');
  }
  return rows.map((row, index) => {
    // If row 0 is left out and row 1 written, row 0 looks up position -1 and finds nothing, while
    // row 1 takes the adapter's result 0 and gets index 1.
    const result = mapped[written.indexOf(row)];
    if (result) return { ...result, index };
    const earlier = requested.includes(row) ? undefined : previous?.[index];
    return earlier ?? { index, state: 'skipped', writes: [], error: null };
  });
}

/** A new result that carries a decision asks the user to decide about its row again. */
function keep_results(session: DialogSession, results: readonly ProcessRowResult[]): void {
  const { rows, results: previous } = session.state;
  const decided = rows.map((row, index) => {
    const result = results[index];
    // Comparing by identity spares a result carried over from the previous run: fixing its
    // decision again would erase the choice the user has made since.
    return result?.decision && result !== previous?.[index] ? with_fixed_decision(row, result.decision) : row;
  });
  session.set({ results, rows: decided });
}
