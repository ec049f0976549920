import type { ConfirmedProcess, ProcessFileSource, ProcessRowResult } from '#renderer/core/processes/types.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { has_changes } from '#renderer/core/views/model/unknown-values.ts';
import { is_row_decision_skipped, type RowChoice, type RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { ProcessFormField } from '#renderer/manifest/types/projection.ts';
import type { ProcessDraftSummary, ProcessusConfirmeDeclareProps } from './dialog-props.ts';

export const DRAFT_ROW_KEY = 'draft';

export type SourceRow = {
  key: string;
  source: ProcessFileSource;
  label: string;
  values: Row;
  decision: RowDecision;
  /** The user's choice for a duplicate. */
  choice?: RowChoice;
  /** A ready row that the user set aside. */
  is_skipped?: boolean;
  /** The decision comes from a run or a source action: the enrichment leaves it alone. */
  is_fixed?: boolean;
  is_enrichment_duplicate?: boolean;
  /** Removed during a run: hidden, but kept so that the indices of the results stay valid. */
  is_withdrawn?: boolean;
  characters?: number;
};

export type DialogState = {
  values: Row;
  /** By secret field: whether something was typed. The secrets themselves are never part of the state. */
  filled_secrets: Readonly<Record<string, boolean>>;
  secret_reset_key: number;
  /** What the user entered in the row that is shown before any source. */
  draft_edits: Row;
  batch: boolean;
  rows: readonly SourceRow[];
  /** Advances when a source is added, removed or replaced. */
  sources_revision: number;
  /** The key list for which the enrichment has completed. */
  enriched_keys?: string;
  rejected_proposals: Readonly<Record<string, readonly string[]>>;
  selected_keys: readonly string[];
  text: string;
  /** The row whose text the text area edits. */
  previewed_key?: string;
  notice?: string;
  preparing: boolean;
  running: boolean;
  /** The unique value that was last sent. If a record has it by now, this form may have made it. */
  sent_value?: string;
  results?: readonly ProcessRowResult[];
  error?: Error;
};

/** What every rule of the dialog reads. */
export type DialogSnapshot = { process: ConfirmedProcess; props: ProcessusConfirmeDeclareProps; state: DialogState };
type DialogInputs = Omit<DialogSnapshot, 'state'>;

export const is_assistant = ({ props }: DialogInputs) => props.creation?.disposition === 'assistant';
export const has_secrets = ({ fields }: ConfirmedProcess) => fields.some((field) => field.write_only_secret);
export const is_blank = (value: unknown) => String(value ?? '').trim() === '';
export const key_list = (rows: readonly SourceRow[]) => rows.map(({ key }) => key).join();

function empty_value({ empty_value, field_type }: ProcessFormField): unknown {
  return empty_value ?? (field_type === 'text_array' || field_type === 'relation' ? [] : '');
}

export function first_values({ process, props }: DialogInputs): Row {
  const given = (field: ProcessFormField) => (field.write_only_secret ? undefined : props.initial_values?.[field.key]);
  return Object.fromEntries(process.fields.map((field) => [field.key, given(field) ?? empty_value(field)]));
}

export function first_state(inputs: DialogInputs): DialogState {
  return {
    values: first_values(inputs),
    filled_secrets: {},
    secret_reset_key: 0,
    draft_edits: {},
    batch: is_assistant(inputs),
    rows: [],
    sources_revision: 0,
    rejected_proposals: {},
    selected_keys: [],
    text: '',
    preparing: false,
    running: false,
  };
}

export function empty_row({ rows_input }: ConfirmedProcess): Row {
  return Object.fromEntries((rows_input?.fields ?? []).map((field) => [field.key, empty_value(field)]));
}

export function draft_row({ process, props, state }: DialogSnapshot): Row {
  return { ...empty_row(process), ...props.initial_row_values, ...state.draft_edits };
}

export function shows_draft_row({ props, state }: DialogSnapshot): boolean {
  return state.rows.length === 0 && props.creation?.initial_metadata === true;
}

export function effective_decision({ decision, choice, is_skipped }: SourceRow): RowDecision {
  if (decision.state === 'duplicate') return { ...decision, choice };
  return decision.state === 'ready' && is_skipped ? { state: 'ready', choice: 'skip' } : decision;
}

export const is_left_out = (row: SourceRow) => is_row_decision_skipped(effective_decision(row));

export function with_fixed_decision(row: SourceRow, decision: RowDecision): SourceRow {
  return { ...row, decision, choice: undefined, is_fixed: true };
}

export function is_enrichment_due({ props, state }: DialogSnapshot): boolean {
  const { rows, results, enriched_keys } = state;
  return props.client_enrich !== undefined && rows.length > 0 && !results && enriched_keys !== key_list(rows);
}

/** Whether sources, proposals and applied values are accepted now. */
export function is_editable({ props, state }: DialogSnapshot): boolean {
  return !props.disabled && !state.running && !state.preparing && !state.results;
}

export function can_send_typed_text({ process, props, state }: DialogSnapshot): boolean {
  const is_offered = props.creation?.submit_text === true && process.file_input?.text_input !== undefined;
  return is_offered && state.rows.length === 0 && !is_blank(state.text);
}

export function is_unique_value_taken({ process, props, state }: DialogSnapshot, locale: string): boolean {
  if (!process.unique_field || !props.existing_values) return false;
  const value = String(state.values[process.unique_field] ?? '').trim();
  const { compare } = new Intl.Collator(locale, { sensitivity: 'base' });
  return (
    value !== '' &&
    value !== state.sent_value &&
    props.existing_values.some((existing) => compare(existing, value) === 0)
  );
}

/** Whether anything other than the unique value blocks a first run. */
export function is_first_run_blocked(dialog: DialogSnapshot): boolean {
  const { process, props, state } = dialog;
  const { rows } = state;
  const is_missing = ({ key, write_only_secret }: ProcessFormField) =>
    write_only_secret ? !state.filled_secrets[key] : is_blank(state.values[key]);
  return (
    process.fields.some((field) => field.required && is_missing(field)) ||
    (process.file_input !== undefined && rows.length === 0 && !can_send_typed_text(dialog)) ||
    (state.previewed_key !== undefined && is_blank(state.text)) ||
    (props.creation !== undefined && rows.length > 0 && rows.every(is_left_out)) ||
    lacks_required_row_value(dialog) ||
    has_invalid_decision(dialog) ||
    is_enrichment_due(dialog) ||
    state.results !== undefined
  );
}

function lacks_required_row_value(dialog: DialogSnapshot): boolean {
  const { process, props, state } = dialog;
  const required = (process.rows_input?.fields ?? []).filter(
    (field) => field.required || props.creation?.required_fields?.includes(field.key),
  );
  const checked = shows_draft_row(dialog)
    ? [draft_row(dialog)]
    : state.rows.filter((row) => !is_left_out(row)).map(({ values }) => values);
  return checked.some((values) => required.some(({ key }) => is_blank(values[key])));
}

function has_invalid_decision({ process, state }: DialogSnapshot): boolean {
  const reason_keys = process.rows_input?.decisions?.reason_keys;
  if (!reason_keys) return false;
  return state.rows.map(effective_decision).some(({ state: kind, reason_code = '', choice, choices, existing_id }) => {
    if (kind === 'ready') return false;
    if (!Object.hasOwn(reason_keys, reason_code)) return true;
    if (kind === 'refused') return false;
    return !choice || !choices?.includes(choice) || (choice === 'republish' && is_blank(existing_id));
  });
}

/**
 * Whether closing the form now would lose something that the user has entered. What was sent is not lost, unless the form
 * can be closed during its run: that gives up what hasn't begun.
 */
export function holds_input({ process, props, state }: DialogSnapshot): boolean {
  const { results, rows, text, draft_edits, filled_secrets, values } = state;
  const is_sent = state.running && !props.onCancel;
  if (!props.open || is_sent || results?.every((result) => !result.retryable)) return false;
  return (
    rows.length > 0 ||
    !is_blank(text) ||
    has_changes(draft_edits, { ...empty_row(process), ...props.initial_row_values }) ||
    Object.values(filled_secrets).includes(true) ||
    has_changes(values, first_values({ process, props }))
  );
}

function retryable_indices(
  { rows, results = [] }: DialogState,
  keep: (row: SourceRow, result: ProcessRowResult) => boolean,
) {
  return results.flatMap((result) => {
    const row = rows[result.index];
    return row && result.retryable && keep(row, result) ? [result.index] : [];
  });
}

/** The rows that offer a retry button. */
export function retry_indices(state: DialogState): number[] {
  return retryable_indices(state, ({ decision, choice }) => decision.state !== 'duplicate' || choice !== undefined);
}

/** The failed rows that the submit button sends again together. */
export function relaunch_indices({ props, state }: DialogSnapshot): number[] {
  if (!props.relaunch_label) return [];
  return retryable_indices(
    state,
    (row, result) => result.state === 'failed' && row.decision.state !== 'duplicate' && !row.is_withdrawn,
  );
}

export function draft_summary({
  rows,
  text,
  batch,
  results,
  running,
  previewed_key,
}: DialogState): ProcessDraftSummary {
  const typed = previewed_key === undefined ? text.length : 0;
  const is_counted = rows.every(({ characters }) => characters !== undefined);
  return {
    files: rows.map(({ source }) => source),
    rows: rows.map(({ values }) => values),
    text,
    batch,
    ready_count: rows.filter((row) => !is_left_out(row) && (row.decision.state === 'ready' || row.choice)).length,
    submitted: results !== undefined,
    retryable_failures: results?.some(({ state, retryable }) => state === 'failed' && retryable) ?? false,
    in_progress: running,
    characters: is_counted ? rows.reduce((sum, { characters = 0 }) => sum + characters, typed) : undefined,
  };
}
