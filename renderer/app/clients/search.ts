/*
 * Searches the library and reads the labels that can narrow a search, both reported as a
 * `CallResult`. A search is parsed on the way out and again on the way back, so a successful
 * result holds only data that fits `SearchResponse`. The facets come from a read that can throw,
 * and those failures are caught and turned into results here.
 */
import type { z } from 'zod';
import { SEARCH_CALL, SearchFacets, SearchRequest, SearchResponse } from '#contract/documents/search.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { read_documentation_lists } from './documents-read.ts';
import { call_function } from './function-calls.ts';

const SEARCH_TIMEOUT_MS = 30_000;

/** The passages of the library that match, the best first. */
export async function search_rag(request: z.input<typeof SearchRequest>): Promise<CallResult<SearchResponse>> {
  const body = SearchRequest.safeParse(request);
  if (!body.success)
    return capability_failure('invalid_input', 'app.search.client_validation_failed', body.error.issues);

  const network_message = describe_message('app.search.network_error');
  // The 30 seconds start here, once the request has passed its check, and the signal then aborts
  // the call.
  const signal = AbortSignal.timeout(SEARCH_TIMEOUT_MS);
  const answer = await call_function(SEARCH_CALL, body.data, network_message, { signal });
  if (!answer.ok) return answer;
  // Any falsy answer counts as empty and gets its own message, before the schema could report it
  // as malformed.
  if (!answer.value) return capability_failure('internal_error', 'app.search.empty_response');

  const hits = SearchResponse.safeParse(answer.value);
  if (!hits.success) return capability_failure('internal_error', 'app.search.invalid_response', hits.error.issues);
  return { ok: true, value: hits.data };
}

/** The labels that a search can be narrowed to. */
export async function read_search_facets(): Promise<CallResult<SearchFacets>> {
  try {
    const facets = SearchFacets.safeParse(await read_documentation_lists({ projection: 'facets' }));
    if (!facets.success)
      return capability_failure('internal_error', 'app.facets.invalid_response', facets.error.issues);
    return { ok: true, value: facets.data };
  } catch (error) {
    console.error('GET_SEARCH_FACETS_ERROR', error);
    return capability_failure(status_of(error) === 403 ? 'no_tenant' : 'internal_error', 'app.facets.load_failed');
  }
}

/**
 * Finds the HTTP status of an error that carries its `Response` in `context`. Anything else gives
 * undefined, which is not 403, so the caller reports an internal error.
 */
function status_of(error: unknown): unknown {
  const response = error instanceof Error && 'context' in error ? error.context : undefined;
  return response instanceof Response ? response.status : undefined;
}
