import type { z } from 'zod';
import {
  DocumentDeleteResult,
  DocumentLifecycleRequest,
  DocumentPurgeResult,
  DocumentRestoreResult,
} from '#contract/documents/versions-and-lots.ts';
import type { CallResult } from '#renderer/app/errors/capability-error.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { call_document_function, capability_failure } from './document-calls.ts';

/** Runs any action of `document-lifecycle`. The caller validates `fields`. */
export function call_document_lifecycle<Schema extends z.ZodType>(
  action: string,
  fields: object,
  schema: Schema,
): Promise<CallResult<z.output<Schema>>> {
  return call_document_function('document-lifecycle', { action, ...fields }, schema, {
    network: describe_message('app.ingest.network_lifecycle', { action }),
    empty: 'app.ingest.empty_lifecycle_response',
    invalid: 'app.ingest.invalid_lifecycle_response',
  });
}

async function act_on_document<Schema extends z.ZodType>(
  action: string,
  document_id: string,
  schema: Schema,
): Promise<CallResult<z.output<Schema>>> {
  const request = DocumentLifecycleRequest.safeParse({ document_id });
  if (request.success) return call_document_lifecycle(action, request.data, schema);
  return capability_failure('invalid_input', 'app.ingest.invalid_document_id', request.error.issues);
}

/** Moves the document to the trash. */
export const delete_document = (document_id: string) => act_on_document('delete', document_id, DocumentDeleteResult);

export const restore_document = (document_id: string) => act_on_document('restore', document_id, DocumentRestoreResult);

/** Deletes a trashed document permanently. */
export const purge_document = (document_id: string) => act_on_document('purge', document_id, DocumentPurgeResult);
