import { ZodError, type z } from 'zod';
import {
  FIRM_TABLE_ROWS_CALL,
  type FirmTableRowsRequest,
  type FirmTableRowsResponse,
} from '#contract/directory/entity-listing.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { NOTEBOOK_CREATE_ROW_CALL } from '#contract/notebook/rows.ts';
import {
  NOTEBOOK_ADD_COLUMN_CALL,
  NOTEBOOK_ADD_LIST_VALUE_CALL,
  NOTEBOOK_CREATE_TABLE_CALL,
  NOTEBOOK_CREATE_VALUE_LIST_CALL,
  NOTEBOOK_DUPLICATES_CALL,
  NOTEBOOK_SCHEMA_CALL,
  NOTEBOOK_TRASH_TABLE_CALL,
} from '#contract/notebook/schema.ts';
import { RefusedCall, refused_call } from '../errors/refused-call.ts';
import { invoke_function } from './function-calls.ts';

/** All of the firm's own tables, with their columns and value lists. */
export const notebook_describe_schema = notebook_call(NOTEBOOK_SCHEMA_CALL);
export const notebook_check_duplicates = notebook_call(NOTEBOOK_DUPLICATES_CALL);
export const notebook_create_table = notebook_call(NOTEBOOK_CREATE_TABLE_CALL);
export const notebook_trash_table = notebook_call(NOTEBOOK_TRASH_TABLE_CALL);
export const notebook_add_column = notebook_call(NOTEBOOK_ADD_COLUMN_CALL);
export const notebook_create_value_list = notebook_call(NOTEBOOK_CREATE_VALUE_LIST_CALL);
export const notebook_add_list_value = notebook_call(NOTEBOOK_ADD_LIST_VALUE_CALL);
/** Sent again with the same key, it creates nothing more: what was made then takes the values that are sent now. */
export const notebook_create_row = notebook_call(NOTEBOOK_CREATE_ROW_CALL);

/** Up to 1000 rows of one table; a failed call throws the error of the client library. */
export const fetch_firm_table_rows = (
  request: FirmTableRowsRequest,
  signal?: AbortSignal,
): Promise<FirmTableRowsResponse> => invoke_function(FIRM_TABLE_ROWS_CALL, request, signal);

function notebook_call<Q extends z.ZodType<object, object>, A extends z.ZodType>(call: FunctionCall<Q, A>) {
  return async (input: z.input<Q>, creation_key?: string): Promise<z.output<A>> => {
    try {
      return await invoke_function(call, input, undefined, mark_headers({ creation_key }));
    } catch (error) {
      if (error instanceof ZodError) throw error;
      throw await refused_call(error, 'Geste du Bloc-notes impossible.', RefusedCall);
    }
  };
}
