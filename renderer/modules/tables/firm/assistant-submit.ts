import { NotebookCreateTableRequest, type NotebookMatch } from '#contract/notebook/schema.ts';
import {
  notebook_add_column,
  notebook_add_list_value,
  notebook_check_duplicates,
  notebook_create_table,
  notebook_create_value_list,
  notebook_describe_schema,
} from '#renderer/app/clients/notebook.ts';
import { RefusedCall } from '#renderer/app/errors/refused-call.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { notebook_failure_text } from '../creation/creation-checks.ts';
import { type ColumnEntry, dedupe_value_labels, type TableDraft } from './assistant-draft.ts';

const UNEXPECTED_RESPONSE = 'NOTEBOOK_UNEXPECTED_RESPONSE';

/** Something that exists already and is named like the new table. */
export type DuplicateMatch = Omit<NotebookMatch, 'key'>;

/** How far the creation of a table has come. Nothing is rolled back, so a failed creation resumes from here. */
export type CreationProgress = {
  table_id: string;
  columns_created: number;
  /** The list of the next column, once it exists. */
  value_list?: { id: string; next_value: number };
  /** The next column was requested and no response came: it may exist. */
  is_column_sent?: boolean;
};

export type CreationOutcome =
  { status: 'created'; table_id: string } | { status: 'duplicates'; matches: DuplicateMatch[] };

type Submission = {
  draft: TableDraft;
  /** The same at each attempt: the table may exist although its answer was lost. */
  creation_key: string;
  /** The matches that the user has seen and accepted. */
  acknowledged?: readonly DuplicateMatch[];
  /** The progress of an earlier attempt. */
  progress?: CreationProgress;
  on_progress: (progress: CreationProgress) => void;
};

export const match_key = ({ kind, code }: DuplicateMatch) => `${kind}:${code}`;

export function acknowledged_match_keys(matches: readonly DuplicateMatch[]): string[] {
  return [...new Set(matches.map(match_key))];
}

/** Creates the table, then its columns with their lists, one call at a time. The draft must be valid. */
export async function submit_assistant({
  draft,
  creation_key,
  acknowledged,
  progress,
  on_progress,
}: Submission): Promise<CreationOutcome> {
  let current = progress;
  if (!current) {
    const outcome = await create_table(draft, creation_key, acknowledged);
    if (outcome.status === 'duplicates') return outcome;
    current = { table_id: outcome.table_id, columns_created: 0 };
  } else if (current.is_column_sent) {
    current = await check_sent_column(current);
  }
  const { table_id } = current;
  on_progress(current);
  for (const column of draft.columns.slice(current.columns_created)) {
    await create_column(column, current, on_progress);
    current = { table_id, columns_created: current.columns_created + 1 };
    on_progress(current);
  }
  return { status: 'created', table_id };
}

async function create_table(
  draft: TableDraft,
  creation_key: string,
  acknowledged?: readonly DuplicateMatch[],
): Promise<CreationOutcome> {
  const request = NotebookCreateTableRequest.parse({
    table_kind: 'simple',
    label: draft.name,
    description: draft.description,
    classification_types: draft.classification_types,
    include_classification: true,
    acknowledged_matches: acknowledged_match_keys(acknowledged ?? []),
  });
  if (!acknowledged) {
    const matches = await notebook_check_duplicates({ label: request.label }, creation_key);
    if (matches.length > 0) return { status: 'duplicates', matches };
  }
  const response = await notebook_create_table(request, creation_key);
  if (response.status === 'duplicate_warning') return { status: 'duplicates', matches: response.matches };
  if (response.status !== 'created') throw new Error(UNEXPECTED_RESPONSE);
  return { status: 'created', table_id: response.table.id };
}

/** Adding a column twice would give the table two of the same name, and no screen can remove one. */
async function check_sent_column(progress: CreationProgress): Promise<CreationProgress> {
  const { table_id, columns_created } = progress;
  const schema = await notebook_describe_schema({});
  const table = schema.module_active ? schema.tables.find(({ id }) => id === table_id) : undefined;
  const has_arrived = table !== undefined && table.columns.length > columns_created;
  return has_arrived ? { table_id, columns_created: columns_created + 1 } : { ...progress, is_column_sent: false };
}

async function create_column(column: ColumnEntry, start: CreationProgress, on_progress: Submission['on_progress']) {
  const label = column.label.trim();
  let { value_list } = start;
  if (column.field_type === 'enum') {
    value_list ??= { id: await create_value_list(label), next_value: 0 };
    for (const value of dedupe_value_labels(column.values).slice(value_list.next_value)) {
      on_progress({ ...start, value_list });
      await add_list_value(value_list.id, value);
      value_list = { id: value_list.id, next_value: value_list.next_value + 1 };
    }
  }
  on_progress({ ...start, value_list, is_column_sent: true });
  await notebook_add_column({
    table_id: start.table_id,
    label,
    field_type: column.field_type || null,
    is_required: column.is_required,
    value_list_id: value_list?.id,
  });
}

async function create_value_list(label: string): Promise<string> {
  const response = await notebook_create_value_list({ label });
  if (response.status !== 'created') throw new Error(UNEXPECTED_RESPONSE);
  return response.value_list.id;
}

/** A value that the list holds already counts as added. */
async function add_list_value(value_list_id: string, label: string): Promise<void> {
  try {
    await notebook_add_list_value({ value_list_id, label });
  } catch (error) {
    if (refusal_code(error) !== 'LIST_VALUE_EXISTS') throw error;
  }
}

const refusal_code = (error: unknown) => (error instanceof RefusedCall ? error.code : '');

export function assistant_error_message(error: unknown, t: Translate): string {
  if (/QUOTA|LIMIT/.test(refusal_code(error))) return t('notebook.assistant.limit_error');
  return notebook_failure_text(error, t, 'notebook.assistant.creation_error');
}
