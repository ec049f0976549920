import type { z } from 'zod';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import {
  cantoned_router_endpoint_error,
  foreign_provider_endpoint_error,
} from '#renderer/manifest/registries/provider-endpoints.ts';
import { is_parsable } from '../http/json-structure.ts';
import { OutgoingError, outgoing_fetch } from '../http/outgoing-guard.ts';
import type { Model } from './model-access.ts';
import { error_of_response, ProviderError } from './provider-error.ts';

/** Sent with every request to the router: it must keep the request in the EU and retain nothing. */
const RESIDENCY = { data_residency: 'eu', data_collection: 'deny', max_retention_days: 0 };
/** However steadily a provider writes, no call lasts longer. */
const CALL_MAX_MS = 10 * 60_000;

export type ProviderRequest = {
  /** Appended to the provider's address: "/embeddings". */
  path: string;
  body: Record<string, unknown>;
  /** The longest the provider may stay silent, before its response or in the middle of it. */
  silence_ms: number;
  signal?: AbortSignal;
};

/**
 * Posts JSON to a provider and yields the text of a successful response as it arrives. Throws a `ProviderError`, or
 * the reason of `signal`. The connection closes as soon as the caller stops reading.
 */
export async function* read_response(model: Model, request: ProviderRequest): AsyncGenerator<string> {
  check_address(model);
  request.signal?.throwIfAborted();
  const connection = new AbortController();
  const close = () => connection.abort();
  const timer = setTimeout(close, request.silence_ms);
  request.signal?.addEventListener('abort', close);
  let has_started = false;
  try {
    const response = await post(model, request, connection.signal);
    if (!response.ok) {
      const body = await response.text().catch(() => '');
      throw error_of_response(model.model, response.status, body, response.headers.get('retry-after'));
    }
    has_started = true;
    const decoder = new TextDecoder();
    for await (const bytes of response.body ?? []) {
      timer.refresh();
      yield decoder.decode(bytes, { stream: true });
    }
  } catch (error) {
    request.signal?.throwIfAborted();
    if (error instanceof ProviderError) throw error;
    if (connection.signal.aborted) throw new ProviderError('slow');
    if (has_started) throw new ProviderError('cut_off');
    if (error instanceof OutgoingError) throw new ProviderError(error.kind === 'blocked' ? 'blocked' : 'unreachable');
    throw error;
  } finally {
    clearTimeout(timer);
    request.signal?.removeEventListener('abort', close);
    close();
  }
}

/** The whole response, checked against its contract. */
export async function read_json<T>(model: Model, request: ProviderRequest, contract: z.ZodType<T>): Promise<T> {
  let text = '';
  for await (const piece of read_response(model, request)) text += piece;
  return parse_json(text, contract);
}

export function parse_json<T>(text: string, contract: z.ZodType<T>): T {
  if (!is_parsable(text)) throw new ProviderError('nonsense');
  try {
    return contract.parse(JSON.parse(text));
  } catch {
    throw new ProviderError('nonsense');
  }
}

/** These rules were checked when the key was saved, but the registry may have changed since. */
function check_address({ provider, address }: Model): void {
  const sentence =
    cantoned_router_endpoint_error(provider, address) ?? foreign_provider_endpoint_error(provider, address);
  if (sentence) throw new ProviderError('blocked', { sentence });
}

function post(model: Model, { path, body }: ProviderRequest, signal: AbortSignal): Promise<Response> {
  const { provider, address, api_key, may_be_private } = model;
  const is_router = find_provider(provider)?.adaptateur === 'eurouter';
  return outgoing_fetch(address.replace(/(?<!\/)\/+$/, '') + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(api_key && { authorization: `Bearer ${api_key}` }) },
    body: JSON.stringify({ ...body, ...(is_router && { provider: RESIDENCY }) }),
    timeout_ms: CALL_MAX_MS,
    signal,
    may_be_private,
  });
}
