import { ZodError, type z } from 'zod';
import { FirmTableRowsRequest, FirmTableRowsResponse } from '#contract/directory/entity-listing.ts';
import { CreateRowResponse, NotebookCreateRowRequest } from '#contract/notebook/rows.ts';
import {
  AddListValueResponse,
  NotebookAddColumnRequest,
  NotebookAddColumnResponse,
  NotebookAddListValueRequest,
  NotebookCreateTableRequest,
  NotebookCreateTableResponse,
  NotebookCreateValueListRequest,
  NotebookCreateValueListResponse,
  NotebookDuplicatesRequest,
  NotebookDuplicatesResponse,
  NotebookSchema,
  NotebookSchemaRequest,
  NotebookTrashTableRequest,
  NotebookTrashTableResponse,
} from '#contract/notebook/schema.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';
import { invoke_function } from './function-calls.ts';

/** All of the firm's own tables, with their columns and value lists. */
export const notebook_describe_schema = notebook_call('describe-schema', NotebookSchemaRequest, NotebookSchema);
export const notebook_check_duplicates = notebook_call(
  'check-duplicates',
  NotebookDuplicatesRequest,
  NotebookDuplicatesResponse,
);
export const notebook_create_table = notebook_call(
  'create-table',
  NotebookCreateTableRequest,
  NotebookCreateTableResponse,
);
export const notebook_trash_table = notebook_call('trash-table', NotebookTrashTableRequest, NotebookTrashTableResponse);
export const notebook_add_column = notebook_call('add-column', NotebookAddColumnRequest, NotebookAddColumnResponse);
export const notebook_create_value_list = notebook_call(
  'create-value-list',
  NotebookCreateValueListRequest,
  NotebookCreateValueListResponse,
);
export const notebook_add_list_value = notebook_call(
  'add-list-value',
  NotebookAddListValueRequest,
  AddListValueResponse,
);
export const notebook_create_row = notebook_call('create-row', NotebookCreateRowRequest, CreateRowResponse);

const ROWS = { request: FirmTableRowsRequest, response: FirmTableRowsResponse };

/** Up to 1000 rows of one table; a failed call throws the error of the client library. */
export const fetch_firm_table_rows = (
  request: FirmTableRowsRequest,
  signal?: AbortSignal,
): Promise<FirmTableRowsResponse> => invoke_function('notebook/firm-table-rows', ROWS, request, signal);

/** A refusal is thrown as its code, a colon and its sentence: callers search the text for the codes that they know. */
function notebook_call<Q extends z.ZodType<object>, A extends z.ZodType>(operation: string, request: Q, response: A) {
  return async (input: z.input<Q>): Promise<z.output<A>> => {
    try {
      return await invoke_function(`notebook/${operation}`, { request, response }, input);
    } catch (error) {
      throw error instanceof ZodError ? error : await notebook_error(error);
    }
  };
}

async function notebook_error(error: unknown): Promise<Error> {
  const { code, message } = (await read_invoke_error_body(error)) ?? {};
  if (typeof code === 'string' && code !== '') return new Error(`${code}: ${message ?? ''}`);
  const told = await capability_error_from_invoke(error, 'Geste du Bloc-notes impossible.');
  return new Error(`${told.code}: ${told.message}`);
}
