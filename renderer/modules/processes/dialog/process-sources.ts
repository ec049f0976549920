/*
 * Moves file sources in and out of a dialog session: it turns them into rows, follows edits of a
 * previewed text, removes rows and merges the caller's enrichments. Adding goes through
 * preparation, which may wait for an adapter and for decisions, and then a single store step that
 * works out the rows, text and selection together. Session state can change during each wait, so
 * the functions check for that afterwards and drop what came too late. Rows are matched by key,
 * not by position, once they are stored.
 */
import { source_entry_name } from '#renderer/core/processes/process-files.ts';
import { as_error } from '#renderer/core/processes/process-steps.ts';
import type { ProcessFileSource } from '#renderer/core/processes/types.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { fill_placeholders, translate } from '#renderer/i18n/translate.ts';
import type { PreparedSourceRow, RowEnrichments } from './dialog-props.ts';
import type { DialogSession } from './dialog-session.ts';
import {
  type DialogSnapshot,
  effective_decision,
  empty_row,
  is_assistant,
  is_blank,
  is_editable,
  key_list,
  type SourceRow,
} from './dialog-state.ts';

type Addition = { adapter_name?: string; staged_text?: string };

export const text_file = (text: string, name: string) => new File([text], name, { type: 'text/plain' });

/**
 * Gives undefined for a source that holds no file, so callers must handle that case.
 */
export function source_file(source: ProcessFileSource): File | undefined {
  if (source instanceof File) return source;
  return source.kind === 'file' ? source.file : undefined;
}

/** Turns sources into rows. On a failure nothing is stored and `onError` is called. */
export async function add_sources(
  session: DialogSession,
  sources: readonly ProcessFileSource[],
  addition: Addition = {},
): Promise<void> {
  if (!is_editable(session)) return;
  // Taken before the first wait. If the generation has moved on afterwards, this call stores no
  // rows, reports no error and leaves `preparing` to whichever call is now current.
  const is_current = session.watch_generation();
  session.set({ preparing: true });
  try {
    const { rows, notice } = await prepare_sources(session, sources, addition.adapter_name);
    if (!is_current()) return;
    // Set even when undefined, and before the row test: an addition that yields no rows can still
    // explain why, and a notice from an earlier addition doesn't linger.
    session.set({ notice });
    if (rows.length > 0) store_rows(session, rows, addition.staged_text);
  } catch (failure) {
    if (is_current()) session.props.onError(as_error(failure));
  } finally {
    if (is_current()) session.set({ preparing: false });
  }
}

/** The rows that stay when sources are added; in a single-file input the new source replaces the old one. */
function kept_rows({ process: { file_input }, state }: DialogSnapshot): readonly SourceRow[] {
  if (!file_input || file_input.max_files <= 1) return [];
  // Several files alone don't make additions pile up: without an adapter, a text input or a
  // directory, a new choice replaces the earlier rows.
  return file_input.prepare_adapter || file_input.text_input || file_input.directory ? state.rows : [];
}

async function prepare_sources(dialog: DialogSnapshot, sources: readonly ProcessFileSource[], adapter_name?: string) {
  const { process, props } = dialog;
  const name = adapter_name ?? process.file_input?.prepare_adapter;
  // Looks only at the adapters' own entries, so a name such as `toString` doesn't find an
  // inherited method.
  const adapter = name ? own_entry(props.source_adapters ?? {}, name) : undefined;
  if (name && !adapter) throw new Error(`Adaptateur de source absent : ${name}`);
  if (process.rows_input?.decisions && !adapter && !props.prepare_rows)
    throw new Error('Adaptateur de décisions absent');

  const max_files = process.file_input?.max_files ?? 1;
  // The adapter sees the sources already present, which lets it take them into account; a
  // single-file input passes none, since its old source is about to be replaced.
  const current = max_files > 1 ? dialog.state.rows.map(({ source }) => source) : [];
  const prepared = adapter ? await adapter(sources, current) : { rows: sources.map(plain_row), notice: undefined };

  // The stricter of the two limits holds. Without a file input declaration the limit is one file.
  const max = Math.min(max_files, process.rows_input?.max_rows ?? max_files);
  // Kept rows use up room first. With 10 files, 6 rows allowed, 4 kept and 5 prepared, `max` is 6,
  // two rows enter and the overflow count is 3. The inner `Math.max` matters when the kept rows
  // exceed the limit: a negative end would make `slice` count from the back.
  const rows = prepared.rows.slice(0, Math.max(0, max - kept_rows(dialog).length));
  const overflow = { count: prepared.rows.length - rows.length, max };
  const notices = [prepared.notice, overflow.count > 0 && overflow_text(props.creation?.overflow_label, overflow)];
  const notice = notices.filter(Boolean).join(' · ') || undefined;
  // An adapter gives its rows their decisions itself, so the separate decision step is for plain
  // rows only.
  if (adapter || !props.prepare_rows || rows.length === 0) return { rows, notice };

  const decisions = await props.prepare_rows(rows.map(({ source }) => source));
  // Decisions are paired with rows by position, so a list of another length can't be assigned and
  // fails the whole addition.
  if (decisions.length !== rows.length) throw new Error('Décisions de sources désalignées');
  return { rows: rows.map((row, index) => ({ ...row, decision: decisions[index] ?? row.decision })), notice };
}

/**
 * Starts as ready; a decision from `prepare_rows` may replace that before the row is stored.
 */
function plain_row(source: ProcessFileSource): PreparedSourceRow {
  return { source, label: source_entry_name(source), values: {}, decision: { state: 'ready' } };
}

function overflow_text(label: string | undefined, overflow: { count: number; max: number }): string {
  return label ? fill_placeholders(label, overflow) : translate('core.file_input.overflow', overflow);
}

function store_rows(session: DialogSession, prepared: readonly PreparedSourceRow[], staged_text?: string): void {
  const { process, props, state } = session;
  const kept = kept_rows(session);
  // A preview and the draft's entries belong to one source. With several rows there would be no
  // telling which one they describe.
  const is_only_row = kept.length === 0 && prepared.length === 1;
  const preview = is_only_row ? prepared[0]?.preview_text : undefined;
  // The draft's entries come last: what the user typed before choosing the file wins over the caller's first values.
  const entered: Row =
    is_only_row && props.creation?.initial_metadata
      ? Object.fromEntries(Object.entries(state.draft_edits).filter(([, value]) => !is_blank(value)))
      : {};
  // Later spreads win: the process's empty values, then the prepared ones, then the caller's
  // initial values, then what the user entered.
  const added = prepared.map(({ source, label, values, decision }) => ({
    key: session.new_row_key(),
    source,
    label,
    values: { ...empty_row(process), ...values, ...props.initial_row_values, ...entered },
    decision,
    characters: (staged_text ?? preview)?.length,
  }));

  // Text that has just been staged as a source isn't shown again as a preview, even if the adapter
  // returned one.
  const is_previewed = preview !== undefined && staged_text === undefined;
  // Typed text that isn't staged yet survives the addition of a file. Text that was staged, or
  // that belonged to a previewed source, is cleared unless a new preview takes its place.
  const keeps_text = staged_text === undefined && state.previewed_key === undefined;
  session.set_sources([...kept, ...added], {
    batch: state.batch || kept.length + added.length > 1,
    previewed_key: is_previewed ? added[0]?.key : undefined,
    text: is_previewed ? preview : keeps_text ? state.text : '',
    selected_keys: kept.length > 0 ? state.selected_keys : [],
  });
}

/** While a source is previewed, the text area edits that source. */
export function edit_text(session: DialogSession, text: string): void {
  const { rows, previewed_key } = session.state;
  const [row] = rows;
  // Both conditions are needed: the text stands for the source only while that is the single row
  // and the one previewed. Otherwise the text is a draft and no row changes.
  if (rows.length === 1 && row && row.key === previewed_key) {
    // A `File` can't be altered, so each edit builds a new one under the same entry name. The row
    // keeps its key, and with it its values and its place as the previewed row.
    const source = text_file(text, source_entry_name(row.source));
    session.set_sources([{ ...row, source, characters: text.length }], { text });
  } else {
    session.set({ text });
  }
}

export function remove_rows(session: DialogSession, keys: readonly string[]): void {
  const { props, state } = session;
  const removed = state.rows.filter(({ key }) => keys.includes(key));
  if (removed.length === 0) return;
  // Once the rows have been handed over, the caller has to be told. The row stays in the list,
  // marked as withdrawn, so its key can still be found.
  if ((state.running || props.disabled) && props.onRemoveSource) {
    for (const { key, source } of removed) {
      props.onRemoveSource(source);
      session.change_row(key, (row) => ({ ...row, is_withdrawn: true }));
    }
    return;
  }
  // A running process without `onRemoveSource` ends here, and so does removal during preparation
  // or after results: the list stays as it is.
  if (state.results || state.preparing || state.running) return;
  const rows = state.rows.filter((row) => !removed.includes(row));
  // Keys of removed rows leave the selection too. Emptying the list ends batch mode, except in the
  // assistant, and removing the previewed row also clears its text.
  session.set_sources(rows, {
    selected_keys: state.selected_keys.filter((key) => !keys.includes(key)),
    batch: state.batch && (rows.length > 0 || is_assistant(session)),
    ...(removed.some(({ key }) => key === state.previewed_key) && { text: '', previewed_key: undefined }),
  });
}

/** Lets the caller complete the rows. A failure changes nothing: the back end checks every row again anyway. */
export async function enrich_rows(session: DialogSession, signal: AbortSignal): Promise<void> {
  const { client_enrich } = session.props;
  const { rows, results } = session.state;
  if (!client_enrich || rows.length === 0 || results) return;
  let answers: RowEnrichments | undefined;
  try {
    const sources = rows.map(({ source }) => source);
    const keys = rows.map(({ key }) => key);
    answers = await client_enrich(sources, keys, rows.map(effective_decision), signal);
  } catch (failure) {
    // An abort usually rejects the call as well; that is expected and isn't logged.
    if (!signal.aborted) console.warn('ROW_ENRICHMENT_FAILED', failure);
  }
  if (signal.aborted) return;
  // Read again after the wait, because rows may have been added, edited or removed meanwhile.
  // Answers are then looked up by key, so a row without one is still handled.
  const { state } = session;
  // Once a run has started or given results, late answers no longer change the rows. The keys
  // asked about are recorded all the same, also after a failure, so this round counts as done.
  const applied = state.running || state.results ? undefined : answers;
  session.set({
    enriched_keys: key_list(rows),
    rows: applied ? state.rows.map((row) => enriched_row(row, applied)) : state.rows,
  });
}

function enriched_row(row: SourceRow, answers: RowEnrichments): SourceRow {
  const answer = answers.get(row.key);
  const values = answer?.values ? { ...row.values, ...answer.values } : row.values;
  // A fixed row takes the new values but keeps its decision and choice.
  if (row.is_fixed) return { ...row, values };
  // Without a new decision, a row that an earlier enrichment marked as duplicate goes back to
  // ready; a duplicate found by other means keeps its decision.
  const decision = answer?.decision ?? (row.is_enrichment_duplicate ? { state: 'ready' } : row.decision);
  // The user's choice only has meaning for a duplicate. When the decision turns from duplicate to
  // ready, the choice is dropped and won't come back if the row is marked again.
  const choice = decision.state === 'duplicate' ? row.choice : undefined;
  return { ...row, values, decision, choice, is_enrichment_duplicate: answer?.decision?.state === 'duplicate' };
}
