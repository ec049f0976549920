import { choice_form } from '#contract/kit/letter-forms.ts';
import {
  NOTEBOOK_CLASSIFICATION_TYPES_MAX,
  NotebookAddColumnRequest,
  NotebookAddListValueRequest,
  NotebookCreateTableRequest,
  type NotebookFieldType,
} from '#contract/notebook/schema.ts';
import { has_changes } from '#renderer/core/views/model/unknown-values.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export const ASSISTANT_COLUMNS_MAX = 60;
export const ASSISTANT_ENUM_LISTS_MAX = 100;
export const ASSISTANT_LIST_VALUES_MAX = 200;
export const ASSISTANT_NAME_DISPLAY_MAX = 60;

/** The ids of entries only tell rows apart on screen; they are never sent. */
export type ValueEntry = { id: string; label: string };
export type ColumnEntry = {
  id: string;
  label: string;
  field_type: NotebookFieldType | '';
  is_required: boolean;
  /** Used by a selector column only. */
  values: readonly ValueEntry[];
};

/** The table that the user describes in the assistant. */
export type TableDraft = {
  name: string;
  description: string;
  classification_types: readonly string[];
  columns: readonly ColumnEntry[];
};

let last_entry_number = 0;

function assistant_entry_id(kind: 'column' | 'value'): string {
  last_entry_number += 1;
  return `${kind}-${last_entry_number}`;
}

export function blank_value(): ValueEntry {
  return { id: assistant_entry_id('value'), label: '' };
}

export function blank_column(): ColumnEntry {
  return { id: assistant_entry_id('column'), label: '', field_type: '', is_required: false, values: [blank_value()] };
}

export function blank_draft(): TableDraft {
  return { name: '', description: '', classification_types: [], columns: [blank_column()] };
}

/** Whether the user has entered anything yet. */
export function is_draft_started({ columns, ...table }: TableDraft): boolean {
  const is_filled = ({ label, field_type, values }: ColumnEntry) =>
    label.trim() !== '' || field_type !== '' || values.some((value) => value.label.trim() !== '');
  return has_changes(table) || columns.length > 1 || columns.some(is_filled);
}

/** The values to create. Those that differ only by accents, case or hyphens are one, spelled as the first. */
export function dedupe_value_labels(values: readonly ValueEntry[]): string[] {
  const by_form = new Map<string, string>();
  for (const value of values) {
    const label = value.label.trim();
    const form = choice_form(label);
    if (label !== '' && !by_form.has(form)) by_form.set(form, label);
  }
  return [...by_form.values()];
}

/** Everything that keeps the table from being created, in the order of the form. */
export function assistant_validation_messages(draft: TableDraft, t: Translate): string[] {
  const { label, description } = NotebookCreateTableRequest.shape;
  const { columns } = draft;
  const selectors = columns.filter(({ field_type }) => field_type === 'enum');
  return [
    !label.safeParse(draft.name).success && t('notebook.assistant.name_limit'),
    !description.safeParse(draft.description).success && t('notebook.assistant.description_limit'),
    ...columns.flatMap((column, index) => column_messages(column, index, t)),
    (columns.length === 0 || columns.length > ASSISTANT_COLUMNS_MAX) && t('notebook.assistant.columns_limit'),
    selectors.length > ASSISTANT_ENUM_LISTS_MAX && t('notebook.assistant.lists_limit'),
    draft.classification_types.length > NOTEBOOK_CLASSIFICATION_TYPES_MAX &&
      t('notebook.assistant.classification_count_limit'),
  ].filter((message) => message !== false);
}

function column_messages(column: ColumnEntry, index: number, t: Translate): (string | false)[] {
  const name = shown_name(column.label) || String(index + 1);
  const is_selector = column.field_type === 'enum';
  const values = is_selector ? dedupe_value_labels(column.values) : [];
  const is_refused = ({ label }: ValueEntry) =>
    label.trim() !== '' && !NotebookAddListValueRequest.shape.label.safeParse(label).success;
  return [
    !NotebookAddColumnRequest.shape.label.safeParse(column.label).success &&
      t('notebook.assistant.column_name_limit', { name }),
    column.field_type === '' && t('notebook.assistant.column_type_required', { name }),
    is_selector && values.length === 0 && t('notebook.assistant.value_required', { name }),
    is_selector && column.values.some(is_refused) && t('notebook.assistant.value_limit', { name }),
    values.length > ASSISTANT_LIST_VALUES_MAX && t('notebook.assistant.values_limit'),
  ];
}

function shown_name(label: string): string {
  const characters = [...label.trim()];
  const shown = characters.slice(0, ASSISTANT_NAME_DISPLAY_MAX).join('');
  return characters.length > ASSISTANT_NAME_DISPLAY_MAX ? `${shown}…` : shown;
}
