/*
 * Carries out what a user does to the rows of the dialog: editing a value, accepting or rejecting
 * a proposal, copying a value down a column and running an action on a source. Each gesture checks
 * its own conditions, returns silently when they fail and otherwise writes new objects to the
 * session state. Edits fall back to a draft when no row exists yet. The source action is the one
 * asynchronous gesture, and it guards its writes against a session that has moved on while it
 * waited.
 */
import { as_error } from '#renderer/core/processes/process-steps.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import type { ApplyScope } from './dialog-props.ts';
import type { DialogSession } from './dialog-session.ts';
import {
  type DialogState,
  DRAFT_ROW_KEY,
  draft_row,
  is_blank,
  is_editable,
  is_left_out,
  type SourceRow,
  shows_draft_row,
  with_fixed_decision,
} from './dialog-state.ts';
import { process_field_descriptor } from './field-descriptors.ts';

const row_field = ({ process }: DialogSession, key: string) =>
  process.rows_input?.fields.find((field) => field.key === key);

/**
 * An existing row is changed by its key, with the updater working on the row's current values.
 * With no row at the index, the value goes to the draft edits if the draft row is on show, and is
 * dropped otherwise.
 */
export function commit_row_value(session: DialogSession, index: number, key: string, value: unknown): void {
  const { rows, draft_edits } = session.state;
  const edited = rows[index];
  if (edited) session.change_row(edited.key, (row) => ({ ...row, values: { ...row.values, [key]: value } }));
  else if (shows_draft_row(session)) session.set({ draft_edits: { ...draft_edits, [key]: value } });
}

export function accept_proposal(session: DialogSession, index: number, key: string, value: unknown): void {
  const field = row_field(session, key);
  if (!field || !is_editable(session)) return;
  // Before the first file there is no row, so the list to extend comes from the draft, the same
  // place commit_row_value will write to.
  const held = (session.state.rows[index]?.values ?? draft_row(session))[key];
  const list = is_list(held) ? held : [];
  // At the cap the proposal is ignored: with max_items 3 and three items held, nothing is
  // committed. Without a max_items there is no cap. A new list is built, so the held one is not
  // mutated.
  if (list.length < (field.max_items ?? Infinity)) commit_row_value(session, index, key, [...list, value]);
}

/** Outside a batch the rejections belong to the draft, so that one made before the first file still applies to it. */
export function rejection_key({ batch, rows }: DialogState, index: number): string {
  // In a batch, row 1 with key 'k' gives 'k'. Outside a batch the row's key is ignored even if it
  // exists, and an index without a row also falls back to the draft key.
  return (batch && rows[index]?.key) || DRAFT_ROW_KEY;
}

export function reject_proposal(session: DialogSession, index: number, proposal_key: string): void {
  if (!is_editable(session)) return;
  const key = rejection_key(session.state, index);
  const rejected = session.state.rejected_proposals;
  session.set({ rejected_proposals: { ...rejected, [key]: [...(rejected[key] ?? []), proposal_key] } });
}

/**
 * Copies the value of the first row in scope that has one to the others; `shown` is the order on screen. Refused and
 * skipped rows take no part.
 */
export function apply_value(
  session: DialogSession,
  key: string,
  scope: ApplyScope,
  shown: readonly number[] = [],
): void {
  const { process, props, state } = session;
  const field = row_field(session, key);
  // The column must be listed in apply_fields; a process without a rows table therefore never
  // applies values.
  if (!field || !is_editable(session) || !process.rows_input?.table?.apply_fields.includes(key)) return;
  const { editable, readOnly } = process_field_descriptor(field, props);
  if (editable === false || readOnly) return;

  // Used for both the source and the targets, so a value cannot be copied from a row outside the
  // chosen scope.
  const is_target = (row: SourceRow) => !is_left_out(row) && (scope === 'all' || state.selected_keys.includes(row.key));
  const targets = state.rows.filter(is_target);
  // Rows that a search or a closed group hides come last.
  const in_order = [...shown.flatMap((index) => state.rows[index] ?? []), ...state.rows];
  const first = in_order.find((row) => is_target(row) && !is_blank(row.values[key]));
  if (!first) return;
  const value = first.values[key];
  // Each row gets its own copy; with a shared list or object, a change made in place to one row
  // would show in the others.
  const with_value = (row: SourceRow) => ({ ...row, values: { ...row.values, [key]: structuredClone(value) } });
  session.set({ rows: state.rows.map((row) => (is_target(row) ? with_value(row) : row)) });
  // The source row is itself in scope, so target_keys contains source_key.
  props.onColumnApply?.({ key, scope, source_key: first.key, target_keys: targets.map((row) => row.key), value });
}

export async function run_source_action(session: DialogSession, row: SourceRow, action_key: string): Promise<void> {
  const { onSourceAction, disabled } = session.props;
  if (!onSourceAction || disabled || session.state.running) return;
  // Taken before the wait, so that it can tell afterwards whether the session is still in the
  // generation that started the action.
  const is_current = session.watch_generation();
  session.set({ running: true });
  try {
    const decision = await onSourceAction(row.source, action_key);
    // The row is looked up by key once more, and the decision is laid over its current state, so
    // edits made during the wait are not overwritten by the older row. No decision leaves the row
    // as it was.
    if (decision && is_current()) session.change_row(row.key, (current) => with_fixed_decision(current, decision));
  } catch (failure) {
    if (is_current()) session.props.onError(as_error(failure));
  } finally {
    // An outdated action must not clear the flag, which may by then belong to a run of the newer
    // generation.
    if (is_current()) session.set({ running: false });
  }
}
