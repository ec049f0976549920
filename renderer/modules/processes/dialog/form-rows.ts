import type { EnumOption, FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';
import type { DeclaredRowDialogProps, FormRowsInput } from './form-props.ts';

/** The props of a form that has rows. */
export type RowsForm = DeclaredRowDialogProps & { rows_input: FormRowsInput };

/** A row's values with what the table adds to them. `row_index` is its place among all rows, hidden ones included. */
export type VisibleRow = Row & { row_index: number; source_label: string; source_state?: string };

const STATE_TONES: Readonly<Record<string, BadgeTone>> = {
  failed: 'error',
  refused: 'error',
  partial: 'warning',
  duplicate: 'warning',
  skipped: 'info',
  success: 'success',
};

export const uses_assistant = ({ creation }: DeclaredRowDialogProps) => creation?.disposition === 'assistant';

export function form_table_type({ creation }: DeclaredRowDialogProps): string {
  return MANIFEST_TABLES.find(({ id }) => id === creation?.processus_table)?.type ?? 'entites';
}

export function visible_rows(form: RowsForm): VisibleRow[] {
  const { rows, hidden, labels, decisions } = form.rows_input;
  const texts = form.creation?.table;
  return rows.flatMap((values, row_index) => {
    if (hidden?.includes(row_index)) return [];
    const plain_state = decisions?.[row_index]?.state === 'refused' ? texts?.refused_label : texts?.ready_label;
    const source_state = uses_assistant(form) ? row_state_option(form, row_index).value : plain_state;
    return [{ ...values, row_index, source_label: labels?.[row_index] ?? '', source_state }];
  });
}

/** Whether a run has settled the row, whatever its decision. */
export function is_row_settled({ disabled, input_disabled, rows_input }: RowsForm, index: number): boolean {
  return Boolean(disabled || (rows_input.locked?.[index] ?? input_disabled));
}

export function is_row_locked(form: RowsForm, index: number): boolean {
  const decision = form.rows_input.decisions?.[index];
  return is_row_settled(form, index) || decision?.state === 'refused' || decision?.choice === 'skip';
}

/** As high as its rows, up to the declared number, plus the header and the footer. */
export function rows_table_height(row_count: number, max_rows: number): string {
  return `calc(var(--row-h) * ${Math.min(Math.max(row_count, 1), max_rows) + 2} + var(--spacing-4))`;
}

/** Each row has a state value of its own, because two rows in the same state may word it differently. */
function row_state_option({ rows_input, creation }: RowsForm, index: number): EnumOption {
  const result = rows_input.results?.[index];
  const decision = rows_input.decisions?.[index];
  const is_undecided = decision?.state === 'duplicate' && !decision.choice;
  const decided_state = decision?.state === 'refused' ? 'refused' : is_undecided ? 'duplicate' : 'ready';
  const { table, status_labels } = creation ?? {};
  const labels = {
    refused: table?.refused_label ?? status_labels?.refused ?? translate('core.creation_status.refused'),
    duplicate: status_labels?.duplicate ?? translate('core.creation_status.duplicate'),
    ready: table?.ready_label ?? status_labels?.ready ?? translate('core.creation_status.ready'),
  };
  const state = result?.state ?? decided_state;
  return {
    value: `${state}:${index}`,
    label: result?.label ?? labels[decided_state],
    tone: STATE_TONES[state] ?? 'neutral',
  };
}

/** The row fields, between the name and the state of the source when the screen words those columns. */
export function row_column_descriptors(form: RowsForm): FieldDescriptor[] {
  const { champs, table, rows } = form.rows_input;
  const assistant = uses_assistant(form);
  const shown_keys = assistant ? table?.default_columns : undefined;
  const is_hidden = (key: string) => shown_keys && !shown_keys.includes(key);
  const fields = champs.map((descriptor) => ({
    ...descriptor,
    defaultHidden: is_hidden(descriptor.key) ?? descriptor.defaultHidden,
    lockedFor({ row_index }: Row) {
      const is_locked = typeof row_index !== 'number' || !rows[row_index] || is_row_locked(form, row_index);
      return is_locked ? translate('core.field_cell.locked') : descriptor.lockedReason;
    },
  }));
  const texts = form.creation?.table;
  if (!table || !texts) return fields;

  const source_column = (key: string) => ({ key, editable: false, readOnly: assistant, defaultHidden: is_hidden(key) });
  return [
    {
      ...source_column('source_label'),
      label: texts.name_label,
      shortLabel: texts.name_short_label,
      type: 'text',
      columnWidth: table.column_widths?.source_label,
    },
    ...fields,
    {
      ...source_column('source_state'),
      label: texts.state_label,
      type: assistant ? 'enum' : 'text',
      enumValues: assistant ? visible_rows(form).map(({ row_index }) => row_state_option(form, row_index)) : undefined,
    },
  ];
}
