/*
 * Adds a decision column to the rows of a batch and finds the rows that need the user. A cell
 * shows either the choice made or the result of a run, and both the cell value and its options go
 * through shown_result so that they agree. A new choice returns through commit_decision, which
 * checks it before calling the form. Lists of the form are read by row_index, not by the position
 * of a row in the table.
 */
import type { EnumOption, FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import type { ShownResult } from './form-props.ts';
import { type RowsForm, row_column_descriptors, type VisibleRow, visible_rows } from './form-rows.ts';

export const DECISION_KEY = 'decision';

export const RESULT_BADGE_TONES: Record<ShownResult['state'], BadgeTone> = {
  failed: 'error',
  partial: 'warning',
  success: 'success',
  skipped: 'neutral',
};

/**
 * Without a key of its own, a row is identified by its index as text, so row 2 becomes '2'.
 */
export const row_key = ({ rows_input }: RowsForm, index: number) => rows_input.keys?.[index] ?? String(index);

/**
 * A lock given for the row wins even when it is false: with locked[3] false and input_disabled
 * true, row 3 is still open. The form-wide flag applies only where the row has no entry.
 */
const has_final_result = ({ rows_input, input_disabled }: RowsForm, index: number) =>
  Boolean(rows_input.locked?.[index] ?? input_disabled);

/** A failed row that can be sent again shows its failure, and still offers its other choices. */
function is_retry_shown(form: RowsForm, index: number): boolean {
  const { results, decisions } = form.rows_input;
  const choice = decisions?.[index]?.choice;
  // A disabled form or a final result closes the row. A failure whose choice is skip, or that has
  // no choice, is not shown as one to send again.
  const is_open = !form.disabled && !has_final_result(form, index);
  return is_open && results?.[index]?.state === 'failed' && choice !== undefined && choice !== 'skip';
}

/** The result that the decision cell shows instead of the choice. */
function shown_result(form: RowsForm, index: number): EnumOption | undefined {
  const result = form.rows_input.results?.[index];
  // A result on a row that is neither final nor failed and open to a new attempt stays hidden, and
  // the cell goes on showing the choice.
  if (!result || !(has_final_result(form, index) || is_retry_shown(form, index))) return undefined;
  const { state, label, detail } = result;
  const description = is_retry_shown(form, index) && detail !== label ? detail : undefined;
  return { value: `result:${state}`, label, tone: RESULT_BADGE_TONES[state], description };
}

/**
 * Without a shown result the row offers its choices, and with a final one the result alone. A
 * failed row with choices skip and import_anyway, of which import_anyway was chosen, offers
 * result:failed and skip, because the result takes the place of the current choice.
 */
function decision_options(form: RowsForm, index: number): readonly EnumOption[] {
  const { choices = [], choice } = form.rows_input.decisions?.[index] ?? {};
  const result = shown_result(form, index);
  if (!result) return choices;
  return has_final_result(form, index) ? [result] : [result, ...choices.filter(({ value }) => value !== choice)];
}

/** During a run, a choice can still withdraw a source when the screen allows that. */
function can_decide(form: RowsForm, index: number): boolean {
  // A disabled form freezes the choices unless remove_disabled is exactly false. Leaving it
  // undefined keeps them frozen.
  const is_frozen = form.disabled && form.file_input?.remove_disabled !== false;
  return !is_frozen && !has_final_result(form, index) && Boolean(form.rows_input.decisions?.[index]?.choices?.length);
}

export function commit_decision(form: RowsForm, index: number, value: unknown): void {
  const decision = form.rows_input.decisions?.[index];
  // The value is looked up among the real choices, so picking the displayed result, such as
  // result:failed, changes nothing.
  const chosen = decision?.choices?.find((choice) => choice.value === value);
  if (chosen && can_decide(form, index)) decision?.onChoice?.(chosen.value);
}

export function assistant_rows(form: RowsForm): VisibleRow[] {
  return visible_rows(form).map((row) => {
    const value = shown_result(form, row.row_index)?.value ?? form.rows_input.decisions?.[row.row_index]?.choice;
    // The decision is written after the spread, so it replaces a field of the same key. A row with
    // neither a result nor a choice gets an empty string.
    return { ...row, [DECISION_KEY]: value ?? '' };
  });
}

export function assistant_columns(form: RowsForm): FieldDescriptor[] {
  const { decisions, table } = form.rows_input;
  const labels = form.creation?.decision_labels;
  // The column needs both its labels and a list of decisions; otherwise the table keeps its plain
  // columns.
  if (!labels || !decisions) return row_column_descriptors(form);

  // Collects the options of all rows for the column as a whole, the first of each value winning.
  // Two failed rows with different details share the single entry result:failed here, while
  // enumValuesFor still gives each row its own description.
  const options = new Map<string, EnumOption>();
  for (const option of decisions.flatMap((_, index) => decision_options(form, index))) {
    if (!options.has(option.value)) options.set(option.value, option);
  }
  const decision: FieldDescriptor = {
    key: DECISION_KEY,
    label: labels.column,
    type: 'enum',
    icon: Icon.Play,
    inCellSelect: { placeholder: labels.undecided },
    columnWidth: table?.column_widths?.decision,
    editable: true,
    sortable: false,
    filterable: false,
    groupable: false,
    exportable: false,
    defaultHidden: table?.default_columns?.includes(DECISION_KEY) === false,
    enumValues: [...options.values()],
    enumValuesFor: ({ row_index }: Row) => decision_options(form, Number(row_index)),
    // Null means that the cell can be edited, and a text is the reason why it cannot. The test is
    // the same as in commit_decision, so an open cell is one whose choice will be accepted.
    lockedFor: ({ row_index }: Row) =>
      can_decide(form, Number(row_index)) ? null : translate('core.field_cell.locked'),
  };
  return [...row_column_descriptors(form), decision];
}

/** The duplicates that still wait for a choice: the batch cannot be sent before. */
export function undecided_rows({ rows_input }: RowsForm, rows: readonly VisibleRow[]): VisibleRow[] {
  return rows.filter(({ row_index }) => {
    const decision = rows_input.decisions?.[row_index];
    return decision?.state === 'duplicate' && !decision.choice;
  });
}

/** The row that most needs the user: a refused one, else an undecided duplicate, else a failed one, else the first. */
export function default_active_row(form: RowsForm, rows: readonly VisibleRow[]): VisibleRow | undefined {
  // Within each rank the first row in the order received wins, and an empty list gives undefined.
  const { rows_input } = form;
  return (
    rows.find(({ row_index }) => rows_input.decisions?.[row_index]?.state === 'refused') ??
    undecided_rows(form, rows)[0] ??
    rows.find(({ row_index }) => rows_input.results?.[row_index]?.state === 'failed') ??
    rows[0]
  );
}
