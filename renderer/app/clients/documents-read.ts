import {
  DocumentationActivityRequest,
  DocumentationActivityResponse,
  DocumentationListsRequest,
  DocumentationListsResponse,
  DocumentChunksRequest,
  DocumentChunksResponse,
  DocumentMetadataRequest,
  DocumentMetadataResponse,
  DocumentRecordRequest,
  DocumentRecordResponse,
  DocumentsPageRequest,
  DocumentsPageResponse,
  DocumentViewRequest,
  DocumentViewResponse,
  PipelineLogsRequest,
  PipelineLogsResponse,
} from '#contract/documents/document-reads.ts';
import { invoke_function } from './function-calls.ts';

/** The rows of one page of the documents list. */
export const DOCUMENTS_PAGE_SIZE = 1000;
/** No page of the list begins further on. */
export const DOCUMENTS_READ_CEILING = 50_000;

const ACTIVITY = { request: DocumentationActivityRequest, response: DocumentationActivityResponse };
const LISTS = { request: DocumentationListsRequest, response: DocumentationListsResponse };
const LOGS = { request: PipelineLogsRequest, response: PipelineLogsResponse };
const PAGE = { request: DocumentsPageRequest, response: DocumentsPageResponse };
const CHUNKS = { request: DocumentChunksRequest, response: DocumentChunksResponse };
const RECORD = { request: DocumentRecordRequest, response: DocumentRecordResponse };
const VIEW = { request: DocumentViewRequest, response: DocumentViewResponse };
const METADATA = { request: DocumentMetadataRequest, response: DocumentMetadataResponse };

/** What was processed, opened or asked lately. */
export const read_activity = (
  projection: DocumentationActivityRequest['projection'],
  limit: number,
): Promise<DocumentationActivityResponse> =>
  invoke_function('documents-read/activity', ACTIVITY, { projection, limit });

/** Matters, facets of the search, or the journal of processings. */
export const read_documentation_lists = (
  request: DocumentationListsRequest,
  signal?: AbortSignal,
): Promise<DocumentationListsResponse> => invoke_function('documents-read/documentation-lists', LISTS, request, signal);

export const read_pipeline_logs = (request: PipelineLogsRequest): Promise<PipelineLogsResponse> =>
  invoke_function('documents-read/pipeline-logs', LOGS, request);

export const read_documents_page = (
  view_mode: DocumentsPageRequest['view_mode'],
  offset: number,
  limit: number,
  signal?: AbortSignal,
): Promise<DocumentsPageResponse> =>
  invoke_function('documents-read/documents-page', PAGE, { view_mode, offset, limit }, signal);

export const read_document_chunks = (
  document_id: string,
  projection: DocumentChunksRequest['projection'],
): Promise<DocumentChunksResponse> =>
  invoke_function('documents-read/document-chunks', CHUNKS, { document_id, projection });

export const read_document_record = (
  document_id: string,
  projection: DocumentRecordRequest['projection'],
): Promise<DocumentRecordResponse> =>
  invoke_function('documents-read/document-record', RECORD, { document_id, projection });

export const read_document_view = (document_id: string): Promise<DocumentViewResponse> =>
  invoke_function('documents-read/document-view', VIEW, { document_id });

export const read_document_metadata = (document_id: string): Promise<DocumentMetadataResponse> =>
  invoke_function('documents-read/document-metadata', METADATA, { document_id });
