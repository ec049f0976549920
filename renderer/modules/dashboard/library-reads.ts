import {
  RAG_COLLECTION_CALL,
  RAG_DOCUMENT_PASSAGES_CALL,
  RAG_DOCUMENTS_WINDOW,
  type RagCollectionRequest,
  type RagDocumentPassagesRequest,
} from '#contract/documents/passages.ts';
import { invoke_function } from '#renderer/app/clients/function-calls.ts';
import { fetch_all_windows } from '#renderer/app/clients/windowed-reads.ts';
import { translate } from '#renderer/i18n/translate.ts';
import {
  type PassageCursor,
  parse_collection_state,
  parse_document_passage,
  parse_document_rows,
  parse_passage_page,
} from './library-answers.ts';

export const RAG_DOCUMENTS_CEILING = 50_000;
export const RAG_DOCUMENT_PASSAGES_LIMIT = 25;
export const RAG_PASSAGE_PAGE_LIMIT = 100;

export const rag_collection_read = (request: RagCollectionRequest, signal?: AbortSignal) =>
  invoke_function(RAG_COLLECTION_CALL, request, signal);

export const list_passages_du_document = (request: RagDocumentPassagesRequest) =>
  invoke_function(RAG_DOCUMENT_PASSAGES_CALL, request);

export async function read_rag_collection_state(signal?: AbortSignal) {
  const answer = await rag_collection_read({ projection: 'state' }, signal);
  signal?.throwIfAborted();
  return parse_collection_state(answer);
}

/** `start` and `end` are row offsets, both inclusive. */
export async function read_rag_documents_window(start: number, end: number, signal?: AbortSignal) {
  const request = { projection: 'documents', offset: start, limit: end - start + 1 } as const;
  return parse_document_rows(await rag_collection_read(request, signal));
}

export function read_all_rag_documents(signal?: AbortSignal) {
  return fetch_all_windows({
    fetchWindow: (start, end) => read_rag_documents_window(start, end, signal),
    windowSize: RAG_DOCUMENTS_WINDOW,
    ceiling: RAG_DOCUMENTS_CEILING,
    label: translate('app.rag.documents_label'),
    signal,
  });
}

export async function read_document_passages(
  document_id: string,
  limit = RAG_DOCUMENT_PASSAGES_LIMIT,
  signal?: AbortSignal,
) {
  const { passages } = await list_passages_du_document({ document_id, limit });
  signal?.throwIfAborted();
  return passages.map(parse_document_passage);
}

export async function read_rag_passage_page(
  cursor?: PassageCursor | null,
  limit = RAG_PASSAGE_PAGE_LIMIT,
  signal?: AbortSignal,
) {
  const after = { apres_document: cursor?.document_id ?? null, apres_rang: cursor?.rang ?? null };
  return parse_passage_page(await rag_collection_read({ projection: 'fonds_page', ...after, limit }, signal));
}
