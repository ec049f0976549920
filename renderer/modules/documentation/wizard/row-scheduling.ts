/*
 * Turns one confirmation of the wizard into sends to the library, and the answers back into one
 * result per file of the plan. Rows are built first, then take one of three paths, and each path
 * writes its outcome on shared ScheduledRow objects that schedule_ingest_rows reads at the end.
 * The functions received in the context decide when a row is sent, and call back into run_writers
 * to do it. The answers of the three paths go through row_result_from_call, which also keeps the
 * duplicate verdicts up to date.
 */
import { DuplicateVerdictDetails } from '#contract/documents/duplicate-verdict.ts';
import { IngestDocumentResult } from '#contract/documents/ingest.ts';
import { DocumentRepublishResult } from '#contract/documents/versions-and-lots.ts';
import { same_list } from '#contract/kit/lists.ts';
import {
  type CallResult,
  CapabilityError,
  error_text,
  new_capability_error,
} from '#renderer/app/errors/capability-error.ts';
import { as_error } from '#renderer/core/processes/process-steps.ts';
import type { ProcessRowResult, RowSchedulePlan, RunRow } from '#renderer/core/processes/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { is_row_decision_skipped } from '#renderer/manifest/runtime/row-decision.ts';
import type { SendResult, SendRow } from '../import/batch-sending.ts';
import { duplicate_acknowledgement } from '../import/duplicate-verdicts.ts';
import { type ImportRow, row_reason } from '../import/import-rows.ts';
import { ImportSourceError, read_failure_motif, SOURCE_READERS, source_key } from '../import/import-sources.ts';
import { build_ingest_payload } from '../import/ingest-payload.ts';
import { import_row_error_text } from '../import/row-error-text.ts';
import type { RowOutcome } from '../import/row-run.ts';
import { type DuplicateCheck, duplicate_decision } from './duplicate-check.ts';
import { build_ingest_row, type CategoryRules } from './row-validation.ts';
import type { IngestWizardProps, VersionTarget } from './wizard-props.ts';

export type FailuresNotice = { count: number; reason?: string };

export type SchedulingContext = Pick<
  IngestWizardProps,
  'versionOf' | 'schedule_batch' | 'schedule_retry' | 'schedule_version' | 'onClose'
> & {
  categories: CategoryRules;
  duplicates: DuplicateCheck;
  /** The key under which the import store knows a source, by source key. */
  store_keys: Map<string, string>;
  on_failures: (notice: FailuresNotice | null) => void;
};

/**
 * `is_withdrawn` serves failures_notice, and is taken off before the results are returned.
 */
type Outcome = Omit<ProcessRowResult, 'index' | 'writes'> & { is_withdrawn?: boolean };
/**
 * `index` is the position in the plan's files, not in the list of scheduled rows, which leaves
 * some out. `run` stays undefined for a row whose writers were never started.
 */
type ScheduledRow = { index: number; item: ImportRow; run?: ProcessRowResult; outcome?: Outcome };

const RESULT_UNAVAILABLE = 'documentation.ingest_wizard.result_unavailable';

const failed = (message: string, retryable: boolean): Outcome => ({
  state: 'failed',
  error: new Error(message),
  retryable,
});
/**
 * The state is `partial` rather than `failed`, so these rows stay out of the failure count. They
 * cannot be retried.
 */
const without_report = (): Outcome => ({ ...failed(translate(RESULT_UNAVAILABLE), false), state: 'partial' });

/**
 * Sends the rows of one confirmation: a first pass as a new batch, a retry within that batch, a new version on its own.
 * The wizard usually closes before the first file is sent, so nothing here may depend on its being open.
 */
export async function schedule_ingest_rows(
  context: SchedulingContext,
  plan: RowSchedulePlan,
  run_row: RunRow,
): Promise<ProcessRowResult[]> {
  context.on_failures(null);
  const rows = build_ingest_rows(context, plan);
  // Filters the list without copying its rows, so an outcome that send_batch sets through `rows`
  // is seen here too.
  const scheduled = rows.filter(({ item }) => item.etat !== 'refuse');

  if (context.versionOf) {
    for (const row of scheduled) row.outcome = await publish_version(context, context.versionOf, row, run_row);
  } else if (scheduled.some(({ item }) => context.store_keys.has(source_key(item.source)))) {
    // One source that the store already knows is enough to make the whole pass a retry.
    await retry_rows(context, scheduled, run_row);
  } else {
    await send_batch(context, rows, run_row);
  }
  context.on_failures(failures_notice(scheduled.map(({ outcome }) => outcome)));

  // Results follow the plan's order, with no gaps: for three active files of which the user
  // skipped the second, three results come back, the second one `skipped`.
  return plan.files.map((_, index): ProcessRowResult => {
    const row = scheduled.find((candidate) => candidate.index === index);
    // A file outside this pass keeps the result it had, so retrying one row does not wipe the
    // success of another.
    const kept = plan.active_indices.includes(index) ? undefined : plan.previous_results?.[index];
    if (!row) return kept ?? { index, state: 'skipped', writes: [], error: null };
    // A partial run that cannot be retried goes back untouched, with its own error and writes,
    // ahead of the outcome drawn from the answer.
    if (row.run?.state === 'partial' && !row.run.retryable) return row.run;
    const { is_withdrawn: _withdrawn, ...outcome } = row.outcome ?? failed('Exécution interrompue', false);
    return { ...row.run, ...outcome, index, writes: row.run?.writes ?? [] };
  });
}

/** The active rows that the user did not skip. Refused ones are among them: the library records them as failed. */
function build_ingest_rows(
  { categories, duplicates, store_keys, versionOf }: SchedulingContext,
  plan: RowSchedulePlan,
): ScheduledRow[] {
  // Files and rows are matched by index from here on, so a difference in length could attach
  // values to the wrong file.
  if (plan.files.length !== plan.rows.length) throw new Error('Sources documentaires désalignées');
  return plan.files.flatMap((file, index) => {
    const values = plan.rows[index] ?? {};
    const { decision = { state: 'ready' } } = values;
    // A refused row is kept, whatever is_row_decision_skipped would say of it.
    const is_skipped = decision.state !== 'refused' && is_row_decision_skipped(decision);
    if (is_skipped || !plan.active_indices.includes(index)) return [];

    const item = build_ingest_row(file, values, { ...categories, held_tags: versionOf?.tags });
    const doublon = decision.choice === 'import_anyway' ? duplicates.record_of(file) : undefined;
    const acquittement = (doublon && duplicate_acknowledgement(doublon)) ?? undefined;
    // A retry must use the key that the store knows. If the first pass recorded `a` for this
    // source, the row goes out as `a` again, even if build_ingest_row gives it `b`.
    const cle = store_keys.get(source_key(item.source)) ?? item.cle;
    return [{ index, item: { ...item, cle, doublon, acquittement } }];
  });
}

/** Runs the row's declared writers, and gives their result as that of a call. */
async function run_writers(row: ScheduledRow, run_row: RunRow, entry: object): Promise<CallResult<unknown>> {
  row.run = await run_row(row.index, { entry });
  const { error, value } = row.run;
  if (!error) return { ok: true, value };
  // A CapabilityError keeps its code and details, by which row_result_from_call recognises a
  // duplicate. Another error becomes `internal_error` with its text.
  const info = error instanceof CapabilityError ? error.capability_error : undefined;
  return { ok: false, error: info ?? { code: 'internal_error', message: error_text(error) } };
}

/**
 * Links the import store to the dialog's rows: the store hands over a payload and an import row,
 * and `cle` finds the row whose writers must run. A successful answer is parsed, so an unexpected
 * shape throws.
 */
function sender(rows: readonly ScheduledRow[], run_row: RunRow): SendRow {
  return async (payload, { cle }) => {
    const row = rows.find(({ item }) => item.cle === cle);
    if (!row) throw new Error(translate(RESULT_UNAVAILABLE));
    const result = await run_writers(row, run_row, payload);
    return result.ok ? { ok: true, value: IngestDocumentResult.parse(result.value) } : result;
  };
}

async function send_batch(context: SchedulingContext, rows: readonly ScheduledRow[], run_row: RunRow): Promise<void> {
  const items = rows.map(({ item }) => item);
  const report = await context.schedule_batch(items, { detect_date: false }, sender(rows, run_row));
  if (!report) context.onClose();
  for (const [position, row] of rows.entries()) {
    // Lines are matched by position, so `items` must keep the order and length of `rows`, refused
    // ones included.
    const line = report?.lignes[position];
    if (!report || !line) {
      row.outcome = without_report();
      continue;
    }
    // Recorded once the report has a line for the row. This is what makes the next confirmation a
    // retry.
    context.store_keys.set(source_key(row.item.source), row.item.cle);
    const outcome = line_outcome(context, line, 'documentation.lot_import_fields.state_discarded');
    const is_withdrawn = report.retirees.includes(row.item.cle);
    // A withdrawn row, or one of an interrupted batch, cannot be retried even if its error would
    // allow it.
    row.outcome = { ...outcome, is_withdrawn, retryable: outcome.retryable && !report.interrompu && !is_withdrawn };
  }
}

async function retry_rows(context: SchedulingContext, given: readonly ScheduledRow[], run_row: RunRow): Promise<void> {
  // A row marked as a duplicate is sent again with an acknowledgement or not at all.
  const rows = given.filter(({ item }) => !item.doublon || item.acquittement);
  const items = rows.map(({ item }) => item);
  const lines = await context.schedule_retry(items, sender(rows, run_row));
  for (const row of given) {
    const line = lines[rows.indexOf(row)];
    row.outcome = line
      ? line_outcome(context, line, 'documentation.lot_import_fields.state_cancelled')
      : failed(translate(RESULT_UNAVAILABLE), true);
  }
}

/**
 * The answer to the send comes first; without one, the state left on the import row decides.
 * `traite` is then a success, and any other state a failure, which can be retried for `echec`
 * alone.
 */
function line_outcome(context: SchedulingContext, { item, result }: RowOutcome, default_reason: TextKey): Outcome {
  if (result) {
    const outcome = row_result_from_call(context, result, item);
    return { ...outcome, retryable: outcome.retryable && item.etat !== 'lot_annule' };
  }
  if (item.etat === 'traite') return { state: 'success', error: null, retryable: false };
  return failed(row_reason(item) ?? translate(default_reason), item.etat === 'echec');
}

async function publish_version(context: SchedulingContext, target: VersionTarget, row: ScheduledRow, run_row: RunRow) {
  const { item } = row;
  try {
    const { title, content_markdown, document_date } = await build_ingest_payload(item, {}, SOURCE_READERS);
    // A source that yields no text fails for good here, before the version is scheduled.
    if (!content_markdown) return failed(translate(RESULT_UNAVAILABLE), false);
    const input = {
      document_id: target.document_id,
      content_markdown,
      title,
      // Those that stay as they are may be longer than a deposit takes.
      ...(!same_list(item.tags, target.tags) && { tags: [...item.tags] }),
      ...(document_date && { document_date }),
    };
    const result = await context.schedule_version(input, async (entry) => {
      const written = await run_writers(row, run_row, entry);
      return written.ok ? { ok: true, value: DocumentRepublishResult.parse(written.value) } : written;
    });
    return row_result_from_call(context, result, item);
  } catch (failure) {
    // A source that cannot be read fails for good, with its reason. Any other exception leaves the
    // row open to a retry.
    if (!(failure instanceof ImportSourceError)) return failed(error_text(as_error(failure)), true);
    return failed(row_reason({ ...item, ...read_failure_motif(failure) }) ?? '', false);
  }
}

function row_result_from_call({ duplicates }: SchedulingContext, result: SendResult, { source }: ImportRow): Outcome {
  if (result.ok) {
    duplicates.forget(source);
    // The call succeeded even if some relations were refused, so the row is partial and not
    // retryable. Refusals `a` and `b` give the error `a · b`.
    const refusals = result.value.relations_refusees.map(({ motif }) => motif).join(' · ');
    const error = refusals ? new Error(refusals) : null;
    return { state: error ? 'partial' : 'success', value: result.value, error, retryable: false };
  }
  const { code, details } = result.error;
  // Details that do not parse leave `record` undefined, and the refusal is then handled as an
  // ordinary error.
  const record = code === 'document_doublon' ? DuplicateVerdictDetails.safeParse(details).data : undefined;
  if (record) {
    duplicates.note_refusal(source, record);
    // No error is set: the row carries a decision for the user instead. Choosing `import_anyway`
    // lets the next pass look up this verdict and acknowledge it.
    return { state: 'failed', error: null, retryable: true, decision: duplicate_decision(record) };
  }
  const { text, retryable } = import_row_error_text(result.error);
  const info =
    typeof text === 'string' ? new_capability_error(code, text) : new_capability_error(code, '', undefined, text);
  return { state: 'failed', error: new CapabilityError(info), retryable };
}

/** The reason is given only when every failure has the same. */
function failures_notice(outcomes: readonly (Outcome | undefined)[]): FailuresNotice | null {
  const failures = outcomes.filter((outcome) => outcome?.state === 'failed' && !outcome.is_withdrawn);
  if (failures.length === 0) return null;
  // The set drops repeats: failures with the texts x, x and y leave one entry in `others`, so no
  // reason is given. A duplicate refusal has no error, and its undefined text counts as a reason
  // of its own.
  const [reason, ...others] = new Set(failures.map((outcome) => outcome?.error?.message));
  return { count: failures.length, reason: others.length === 0 ? reason : undefined };
}
