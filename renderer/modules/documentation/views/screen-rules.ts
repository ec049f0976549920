import {
  type CallResult,
  type CapabilityErrorInfo,
  capability_error_message,
  is_retryable,
} from '#renderer/app/errors/capability-error.ts';
import { is_technical_message } from '#renderer/app/errors/error-codes.ts';
import { is_awaiting_processing } from '#renderer/core/processes/process-states.ts';
import type { ProcessFileSource } from '#renderer/core/processes/types.ts';
import type { SqlReadOptions } from '#renderer/core/records/slots/sql-sources.ts';
import type { EnumOption, Row } from '#renderer/core/views/model/types.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import type { DocumentRef, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';
import { documentation_menu_action } from '#renderer/manifest/runtime/object-menu-calls.ts';
import { DOCUMENT_FIELD_KEYS, DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';

/** Between two reads of the process states, while a row on screen is being processed. */
export const PROCESS_STATES_REFRESH_INTERVAL = 5000;

export const row_identifier = ({ id }: Row) => (typeof id === 'string' ? id : '');
export const document_title_of = ({ title }: Row) => (typeof title === 'string' ? title : '');
export const document_status_of = ({ status }: Row) => (typeof status === 'string' ? status : null);

export function document_object_ref(row: Row, mode: SqlReadOptions['mode']): DocumentRef {
  const id = row_identifier(row);
  const is_running = mode === 'actifs' && is_awaiting_processing(document_status_of(row));
  return {
    kind: 'document',
    id,
    title: document_title_of(row),
    deleted: mode === 'corbeille',
    running_ids: is_running ? [id] : [],
  };
}

/** Asks the back end to allow, and log, an action of a row's menu. */
export function consult_documents_menu_action(subject: ObjectRef, action_id: string): Promise<void> {
  return documentation_menu_action({
    table_id: DOCUMENTS_TABLE_ID,
    action_id,
    ...(subject.kind === 'document' && { document_id: subject.id }),
  });
}

/** A date that the user typed is marked as theirs while it is saved. */
export function document_date_optimistic_patch(_row: Row, key: string, value: unknown): Row | undefined {
  return key === DOCUMENT_FIELD_KEYS.document_date ? { date_source: value ? 'user' : null } : undefined;
}

export const taxonomy_item_label = ({ label }: { label: string }) => label;
export const category_option = ({ label }: { label: string }): EnumOption => ({ value: label, label });

/** A mutation function: it throws the error of a failed call as it is. */
export async function run_call_result<Input, Value>(call: {
  input: Input;
  execute: (input: Input) => Promise<CallResult<Value>>;
}): Promise<Value> {
  const result = await call.execute(call.input);
  if (!result.ok) throw result.error;
  return result.value;
}

export const TRACKING_DONE_STATUSES: readonly string[] = ['processed', 'degraded', 'failed'];
export const TRACKING_POLL_INTERVAL_MS = 1500;

type TrackingQuery = { state: { status: string; data?: { status?: unknown } | null } };

export function tracking_refetch_interval({ state }: TrackingQuery): number | false {
  const is_done = TRACKING_DONE_STATUSES.some((status) => status === state.data?.status);
  return state.status === 'error' || is_done ? false : TRACKING_POLL_INTERVAL_MS;
}

/** What a failed row of an import shows. A failure of the server is never shown in its technical words. */
export function import_row_error_text(error: CapabilityErrorInfo): {
  text: string | MessageDescriptor;
  retryable: boolean;
} {
  const retryable = is_retryable(error);
  const is_unexplained =
    error.message_key === 'app.invoke_errors.server_failed' ||
    (!error.message_key && !error.message_ref && is_technical_message(error.message));
  if (error.code !== 'internal_error' || !is_unexplained) return { text: capability_error_message(error), retryable };
  const key = retryable
    ? 'documentation.lot_import_table.server_create_failed_reason'
    : 'app.invoke_errors.server_refused';
  return { text: describe_message(key), retryable };
}

/** The local day on which a file was last modified, when that is known. */
export function file_date_value(source: ProcessFileSource | null | undefined): string | null {
  const file = source instanceof File ? source : source?.kind === 'file' ? source.file : undefined;
  const date = new Date(file?.lastModified || Number.NaN);
  if (Number.isNaN(date.getTime())) return null;
  const padded = (value: number, digits: number) => String(value).padStart(digits, '0');
  return `${padded(date.getFullYear(), 4)}-${padded(date.getMonth() + 1, 2)}-${padded(date.getDate(), 2)}`;
}

export function lot_fully_created(rows: readonly { document_id?: string | null }[] | null | undefined): boolean {
  return Boolean(rows?.length && rows.every(({ document_id }) => document_id));
}
