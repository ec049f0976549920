/*
 * Reads documents, their pages, changes and chunks, and the lists and logs around them, with one
 * thin client per call contract. Apart from the page of documents, the clients hand their request
 * to `invoke_function`, which checks it, sends it and parses the answer, so a caller gets typed
 * data or a rejected promise. The page goes through `post_function` instead, because its revision
 * travels in a response header that `invoke_function` doesn't return.
 */
import {
  DOCUMENT_CHUNKS_CALL,
  DOCUMENT_METADATA_CALL,
  DOCUMENT_RECORD_CALL,
  DOCUMENT_VIEW_CALL,
  DOCUMENTATION_ACTIVITY_CALL,
  DOCUMENTATION_LISTS_CALL,
  DOCUMENTS_CHANGES_CALL,
  DOCUMENTS_PAGE_CALL,
  type DocumentationActivityRequest,
  type DocumentationActivityResponse,
  type DocumentationListsRequest,
  type DocumentationListsResponse,
  type DocumentChunksRequest,
  type DocumentChunksResponse,
  type DocumentMetadataResponse,
  type DocumentRecordRequest,
  type DocumentRecordResponse,
  type DocumentsChangesRequest,
  type DocumentsChangesResponse,
  type DocumentsPageRequest,
  type DocumentsPageResponse,
  type DocumentViewResponse,
  PIPELINE_LOGS_CALL,
  type PipelineLogsRequest,
  type PipelineLogsResponse,
} from '#contract/documents/document-reads.ts';
import { invoke_function, post_function } from './function-calls.ts';

/** The largest offset that the list accepts. */
export const DOCUMENTS_READ_CEILING = 50_000;

/** Recent processings, consultations and questions. */
export const read_activity = (
  projection: DocumentationActivityRequest['projection'],
  limit: number,
): Promise<DocumentationActivityResponse> => invoke_function(DOCUMENTATION_ACTIVITY_CALL, { projection, limit });

/** Matters, search facets, or the processing log. */
export const read_documentation_lists = (
  request: DocumentationListsRequest,
  signal?: AbortSignal,
): Promise<DocumentationListsResponse> => invoke_function(DOCUMENTATION_LISTS_CALL, request, signal);

export const read_pipeline_logs = (request: PipelineLogsRequest): Promise<PipelineLogsResponse> =>
  invoke_function(PIPELINE_LOGS_CALL, request);

/**
 * For callers that need the rows alone: same request and same failures, with the revision dropped.
 */
export const read_documents_page = async (...page: PageArguments): Promise<DocumentsPageResponse> =>
  (await read_dated_documents_page(...page)).records;

/**
 * Shared by both page readers, so that one can spread its arguments into the other and their
 * signatures stay the same.
 */
type PageArguments = [
  view_mode: DocumentsPageRequest['view_mode'],
  offset: number,
  limit: number,
  signal?: AbortSignal,
];

/** With the revision of the library that the page shows. A hosted back end may name none. */
export async function read_dated_documents_page(
  ...[view_mode, offset, limit, signal]: PageArguments
): Promise<{ records: DocumentsPageResponse; revision: string | undefined }> {
  // `post_function` validates nothing, so a bad request must be stopped here. It throws a plain
  // `ZodError`, without the `invalid_input` code that `invoke_function` adds.
  const request = DOCUMENTS_PAGE_CALL.request.parse({ view_mode, offset, limit });
  const { data, error, response } = await post_function(DOCUMENTS_PAGE_CALL, request, { signal });
  // Thrown before the body is parsed, or a failed call would surface as a broken contract.
  if (error) throw error;
  // A proxy that compresses answers marks the tag as weak.
  const [, revision] = /^(?:W\/)?"(\d+)"$/.exec(response?.headers.get('ETag') ?? '') ?? [];
  // Both `"42"` and `W/"42"` give the text `42`. A missing header, or a tag that isn't all digits,
  // leaves `revision` undefined.
  return { records: DOCUMENTS_PAGE_CALL.response.parse(data), revision };
}

export const read_documents_changes = (
  request: DocumentsChangesRequest,
  signal?: AbortSignal,
): Promise<DocumentsChangesResponse> => invoke_function(DOCUMENTS_CHANGES_CALL, request, signal);

/**
 * The projection's type is taken from the contract, so a change there is checked at each caller.
 */
export const read_document_chunks = (
  document_id: string,
  projection: DocumentChunksRequest['projection'],
): Promise<DocumentChunksResponse> => invoke_function(DOCUMENT_CHUNKS_CALL, { document_id, projection });

export const read_document_record = (
  document_id: string,
  projection: DocumentRecordRequest['projection'],
): Promise<DocumentRecordResponse> => invoke_function(DOCUMENT_RECORD_CALL, { document_id, projection });

export const read_document_view = (document_id: string): Promise<DocumentViewResponse> =>
  invoke_function(DOCUMENT_VIEW_CALL, { document_id });

export const read_document_metadata = (document_id: string): Promise<DocumentMetadataResponse> =>
  invoke_function(DOCUMENT_METADATA_CALL, { document_id });
