import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text, utf8_length } from '#contract/kit/text-limits.ts';
import { TIMESTAMP_WITH_OFFSET, UUID } from '#contract/kit/text-patterns.ts';
import { MCP_CREDENTIAL_IDENTIFIER, NotebookSource, PROVENANCE_FIELDS, WRITTEN_VIA } from './schema.ts';

export const NOTEBOOK_ROW_KEYS_MAX = 60;
/** Maximum size of the payload as UTF-8 JSON. */
export const NOTEBOOK_ROW_BYTES_MAX = 65_536;

const FIELD_KEY = text({ max: 64 });

type Values = Record<string, unknown>;

/** Values by field. */
export const NotebookPayload = payload_of(0);
export type NotebookPayload = z.infer<typeof NotebookPayload>;

function payload_of(keys_min: number) {
  return with_rules(z.record(FIELD_KEY, z.unknown()), [
    { holds: (values) => Object.keys(values).length >= keys_min && within_bounds(values) },
  ]);
}

function within_bounds(values: Values): boolean {
  if (Object.keys(values).length > NOTEBOOK_ROW_KEYS_MAX) return false;
  const json = json_text_of(values);
  return json !== undefined && json.length <= NOTEBOOK_ROW_BYTES_MAX && utf8_length(json) <= NOTEBOOK_ROW_BYTES_MAX;
}

/** Nothing for a value that JSON can't carry, such as one that holds itself. */
function json_text_of(values: Values): string | undefined {
  try {
    return JSON.stringify(values);
  } catch {
    return undefined;
  }
}

export const NotebookRow = closed(() => ({
  id: UUID,
  table_id: UUID,
  payload: z.record(z.string(), z.unknown()),
  created_at: z.string(),
  updated_at: z.string(),
  /** Set while the row is in the trash. */
  deleted_at: z.string().nullable(),
  ...PROVENANCE_FIELDS,
  updated_via: WRITTEN_VIA.nullable(),
  updated_credential: MCP_CREDENTIAL_IDENTIFIER.nullable(),
}));
export type NotebookRow = z.infer<typeof NotebookRow>;

export const NotebookCreateRowRequest = closed(() => ({
  table_id: UUID,
  payload: NotebookPayload,
  source: NotebookSource.optional(),
}));
export type NotebookCreateRowRequest = z.infer<typeof NotebookCreateRowRequest>;

export const CreateRowResponse = closed(() => ({ status: z.literal('created'), row: NotebookRow }));
export type CreateRowResponse = z.infer<typeof CreateRowResponse>;

export const NOTEBOOK_CREATE_ROW_CALL = define_call({
  path: 'notebook/create-row',
  request: NotebookCreateRowRequest,
  response: CreateRowResponse,
  creates: true,
});

export const NotebookUpdateRowRequest = closed(() => ({
  row_id: UUID,
  /** The values to change; the others stay. */
  set: payload_of(1),
  /** `updated_at` as last read: the change is refused when somebody else has changed the row since. */
  expected_updated_at: TIMESTAMP_WITH_OFFSET.nullish(),
  source: NotebookSource.optional(),
}));
export type NotebookUpdateRowRequest = z.infer<typeof NotebookUpdateRowRequest>;

export const NotebookUpdateRowResponse = closed(() => ({ status: z.literal('updated'), row: NotebookRow }));
export type NotebookUpdateRowResponse = z.infer<typeof NotebookUpdateRowResponse>;

export const NOTEBOOK_UPDATE_ROW_CALL = define_call({
  path: 'notebook/update-row',
  request: NotebookUpdateRowRequest,
  response: NotebookUpdateRowResponse,
  replaces: true,
});

export const NotebookListRowsRequest = closed(() => ({
  table_id: UUID,
  limit: z.int().min(1).max(200).default(50),
  offset: COUNT.max(100_000).default(0),
  sort_key: FIELD_KEY.nullish(),
  sort_desc: z.boolean().default(false),
  filter_key: FIELD_KEY.nullish(),
  filter_value: z.unknown().optional(),
  include_trashed: z.boolean().default(false),
}));
export type NotebookListRowsRequest = z.infer<typeof NotebookListRowsRequest>;

/** An empty list while the module is off. */
export const NotebookListRowsResponse = closed(() => ({
  module_active: z.boolean(),
  rows: z.array(NotebookRow),
  has_more: z.boolean(),
}));
export type NotebookListRowsResponse = z.infer<typeof NotebookListRowsResponse>;

export const NOTEBOOK_LIST_ROWS_CALL = define_call({
  path: 'notebook/list-rows',
  request: NotebookListRowsRequest,
  response: NotebookListRowsResponse,
});

const ROW_REQUEST = closed(() => ({ row_id: UUID }));

export const NotebookGetRowRequest = ROW_REQUEST;
export type NotebookGetRowRequest = z.infer<typeof NotebookGetRowRequest>;

export const NotebookGetRowResponse = closed(() => ({ module_active: z.boolean(), row: NotebookRow.nullable() }));
export type NotebookGetRowResponse = z.infer<typeof NotebookGetRowResponse>;

export const NOTEBOOK_GET_ROW_CALL = define_call({
  path: 'notebook/get-row',
  request: NotebookGetRowRequest,
  response: NotebookGetRowResponse,
});

export const NotebookTrashRowRequest = ROW_REQUEST;
export type NotebookTrashRowRequest = z.infer<typeof NotebookTrashRowRequest>;

/** "unchanged": the row was in the trash already. */
export const NotebookTrashRowResponse = closed(() => ({ status: z.enum(['trashed', 'unchanged']), row: NotebookRow }));
export type NotebookTrashRowResponse = z.infer<typeof NotebookTrashRowResponse>;

export const NOTEBOOK_TRASH_ROW_CALL = define_call({
  path: 'notebook/trash-row',
  request: NotebookTrashRowRequest,
  response: NotebookTrashRowResponse,
});

export const NotebookRestoreRowRequest = ROW_REQUEST;
export type NotebookRestoreRowRequest = z.infer<typeof NotebookRestoreRowRequest>;

export const NotebookRestoreRowResponse = closed(() => ({
  status: z.enum(['restored', 'unchanged']),
  row: NotebookRow,
}));
export type NotebookRestoreRowResponse = z.infer<typeof NotebookRestoreRowResponse>;

export const NOTEBOOK_RESTORE_ROW_CALL = define_call({
  path: 'notebook/restore-row',
  request: NotebookRestoreRowRequest,
  response: NotebookRestoreRowResponse,
});
