import { Hono } from 'hono';
import type { Backend } from '../http/backend.ts';
import { DEPOSIT_MAX_BYTES, read_json, serve_body } from '../http/json-body.ts';
import { refusal_of, refuse } from '../http/refusals.ts';
import { identify_assistant } from './assistant.ts';

/** A larger body is read only for a caller who has shown a credential. */
const ANONYMOUS_BODY_MAX_BYTES = 65_536;
/** JSON-RPC leaves this code to the server. */
const REFUSED = -32000;

/** `/mcp`, for external assistants. The library speaks the protocol and checks nothing: every check is here. */
export function mcp_route(backend: Backend, own_origins: string[]): Hono {
  // Loaded for the first assistant, so that a firm that has none never waits for it.
  let server: Promise<typeof import('./mcp-server.ts')> | undefined;

  return new Hono().all('/', async (context) => {
    const request = context.req.raw;
    const identify = () => identify_assistant(backend.database, request.headers.get('authorization'));
    try {
      const origin = request.headers.get('origin');
      if (origin !== null && !own_origins.includes(origin)) throw refuse('forbidden', 'Origine refusée.');
      // There are no sessions to end, and no stream of notifications that could outlive a revocation.
      if (request.method !== 'POST') return context.text('Ce serveur MCP ne répond qu’à POST.', 405, { Allow: 'POST' });

      const is_small = Number(request.headers.get('content-length') ?? Infinity) <= ANONYMOUS_BODY_MAX_BYTES;
      const answer = async () => {
        const message = await read_json(request, DEPOSIT_MAX_BYTES);
        // After the body, which the caller can hold back until the credential has been revoked.
        const assistant = await identify();
        // A batch would run any number of calls on one check.
        if (Array.isArray(message)) throw refuse('invalid_input', 'Envoyez un seul message par requête.');

        server ??= import('./mcp-server.ts');
        return (await server).answer_message({ backend, assistant }, request, message);
      };
      if (is_small) return await answer();
      const { member } = await identify();
      return await serve_body(request, member.user_id, answer);
    } catch (error) {
      const { code, message, status } = refusal_of(error, 'mcp');
      if (status === 401) context.header('WWW-Authenticate', 'Bearer realm="zelu"');
      return context.json({ jsonrpc: '2.0', id: null, error: { code: REFUSED, message, data: { code } } }, status);
    }
  });
}
