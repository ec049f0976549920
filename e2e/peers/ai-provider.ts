import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type RequestListener, request } from 'node:http';
import { pipeline } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { LLMock } from '@copilotkit/aimock';
import { AI_PROVIDER_REGISTRY } from '#renderer/manifest/registries/ai-providers.ts';
import { serve_as_https } from './https-names.ts';

/** The address to give for the reranker, which has none in the registry. */
export const RERANKER_ADDRESS = 'https://classement.cabinet-essai.fr/v2';

/** A request as it left the back end. aimock's own journal hides the key and rewrites some bodies. */
export type SentRequest = {
  url: string;
  headers: IncomingHttpHeaders;
  body: Record<string, unknown>;
  /** The caller closed the connection before the end of the response. */
  was_abandoned: boolean;
};

export type AiProvider = Awaited<ReturnType<typeof open_ai_provider>>;

/**
 * Puts aimock, a third party's provider server, at the real address of every provider of the registry. Give it its
 * answers through `mock`. It accepts any field, so check what was sent in `sent`. Call `close` at the end.
 */
export async function open_ai_provider() {
  const mock = new LLMock({ port: 0, host: '127.0.0.1' });
  await mock.start();
  const sent: SentRequest[] = [];
  const own_answers: RequestListener[] = [];

  const recorder = createServer(async (incoming, response) => {
    const { url = '', method, headers } = incoming;
    const content = await buffer(incoming);
    const body = JSON.parse(content.toString());
    const entry = { url: `https://${headers.host}${url}`, headers, body, was_abandoned: false };
    sent.push(entry);
    response.on('close', () => {
      entry.was_abandoned = !response.writableEnded;
    });
    const own_answer = own_answers.shift();
    if (own_answer) return own_answer(incoming, response);

    // aimock's vectors have 1536 places unless told otherwise; Mistral's have 1024.
    const forwarded = JSON.stringify(body.model === 'mistral-embed' ? { ...body, dimensions: 1024 } : body);
    request(mock.url + url, { method, headers: { 'content-type': 'application/json' }, agent: false }, (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers);
      pipeline(answer, response, () => {});
    })
      .on('error', () => response.destroy())
      .end(forwarded);
  }).listen(0, '127.0.0.1');
  await once(recorder, 'listening');

  const addresses = [...AI_PROVIDER_REGISTRY.flatMap(({ api_base }) => api_base ?? []), RERANKER_ADDRESS];
  const hosts = addresses.map((address) => new URL(address).hostname);
  const https = await serve_as_https(hosts, Object(recorder.address()).port);
  return {
    mock,
    sent,
    /** For `route_environment`, when the back end runs in another process. */
    route: https.route,
    /** Answers the next request by hand, for what aimock cannot do: silence, or a body that is no JSON. */
    answer_next: (listener: RequestListener) => own_answers.push(listener),
    async close() {
      await https.close();
      recorder.closeAllConnections();
      recorder.close();
      await mock.stop();
    },
  };
}
