import type { z } from 'zod';
import {
  CONVERSE_CALL,
  type ConverseMeta,
  ConverseRequest,
  type ConverseSource,
  type ConverseStreamEvent,
} from '#contract/documents/conversation.ts';
import { SEARCH_QUERY_MAX } from '#contract/documents/search.ts';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { API_ORIGIN, PUBLIC_KEY } from '#renderer/app/backend/build-settings.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { nested_error_object } from '#renderer/app/errors/invoke-errors.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { read_converse_events } from './conversation-events.ts';

export const CONVERSE_ENDPOINT = `${API_ORIGIN}/functions/v1/${CONVERSE_CALL.path}`;
export const CONVERSE_INTERRUPTED_CODE = 'flux_interrompu';

export type ConverseCallbacks = {
  /** The question is stored in this thread. Called again, with true, once the whole text has been delivered. */
  onThread?: (conversation_id: string, is_written: boolean) => void;
  onDelta: (text: string) => void;
  /** What has arrived of the text and the sources is no part of the answer. */
  onRestart?: () => void;
  onSources: (sources: ConverseSource[]) => void;
  onMeta: (meta: ConverseMeta) => void;
  onError: (code: string, message: string) => void;
};

/** The key is that of the question, and stays the same when it is asked again. */
type Question = z.input<typeof ConverseRequest> & { creation_key?: string };

/**
 * Asks one question and delivers the answer while it is written. It ends with exactly one call of `onMeta` or
 * `onError`, unless the signal is aborted: from then on no callback is called.
 */
export async function converse_stream(
  request: Question,
  callbacks: ConverseCallbacks,
  signal?: AbortSignal,
): Promise<void> {
  for await (const event of exchange(request, signal)) {
    if (signal?.aborted) return;
    dispatch_converse_event(event, callbacks);
    if (event.type === 'meta' || event.type === 'error') return;
  }
}

function dispatch_converse_event(event: ConverseStreamEvent, callbacks: ConverseCallbacks): void {
  switch (event.type) {
    case 'thread':
      callbacks.onThread?.(event.conversation_id, event.is_written);
      break;
    case 'delta':
      callbacks.onDelta(event.text);
      break;
    case 'restart':
      callbacks.onRestart?.();
      break;
    case 'sources':
      callbacks.onSources(event.sources);
      break;
    case 'meta':
      callbacks.onMeta(event.meta);
      break;
    case 'error':
      callbacks.onError(event.code, event.message);
      break;
  }
}

const failure = (code: string, message: string): ConverseStreamEvent => ({ type: 'error', code, message });

/** Every failure becomes an error event. The last one is reached only when the answer had no end of its own. */
async function* exchange(request: Question, signal?: AbortSignal): AsyncGenerator<ConverseStreamEvent> {
  const answer = await send(request, signal);
  if (answer instanceof ReadableStream) yield* read_converse_events(answer);
  else yield answer;
  yield failure(CONVERSE_INTERRUPTED_CODE, 'La réponse a été interrompue avant la fin.');
}

async function send(
  { creation_key, ...request }: Question,
  signal?: AbortSignal,
): Promise<ReadableStream<Uint8Array> | ConverseStreamEvent> {
  const body = ConverseRequest.safeParse(request);
  if (request.query.trim().length > SEARCH_QUERY_MAX) {
    return failure(
      'invalid_input',
      translate('conversation.conversation_view.question_too_long', { count: SEARCH_QUERY_MAX }),
    );
  }
  if (!body.success) return failure('invalid_input', 'La validation côté client a rejeté la requête.');
  try {
    const token = (await backend_client.auth.getSession()).data.session?.access_token;
    if (!token) return failure('auth_missing', 'Aucune session active.');
    const response = await fetch(CONVERSE_ENDPOINT, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${token}`,
        apikey: PUBLIC_KEY,
        'Content-Type': 'application/json',
        Accept: 'text/event-stream',
        ...mark_headers({ creation_key }),
      },
      body: JSON.stringify(body.data),
      signal,
    });
    return response.ok && response.body ? response.body : await refusal(response);
  } catch {
    return failure('network_error', 'Erreur réseau.');
  }
}

async function refusal(response: Response): Promise<ConverseStreamEvent> {
  const { code, message } = nested_error_object(await response.json().catch(() => undefined)) ?? {};
  return failure(
    (typeof code === 'string' && code) || 'internal_error',
    (typeof message === 'string' && message) || `Erreur ${response.status}.`,
  );
}
