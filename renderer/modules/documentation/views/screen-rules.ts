import type { CallResult } from '#renderer/app/errors/capability-error.ts';
import { is_awaiting_processing } from '#renderer/core/processes/process-states.ts';
import type { SqlReadOptions } from '#renderer/core/records/slots/sql-sources.ts';
import type { EnumOption, Row } from '#renderer/core/views/model/types.ts';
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
