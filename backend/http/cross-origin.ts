import type { MiddlewareHandler } from 'hono';

/** How long a browser may cache the CORS preflight, in seconds; this is Chromium's maximum. */
const PERMISSION_SECONDS = '7200';

/**
 * Refuses requests for another host name (DNS rebinding): a web page could otherwise point its own name at the loopback
 * address and read every response.
 */
export function only_for_hosts(hosts: string[]): MiddlewareHandler {
  return async (context, next) => {
    if (!hosts.includes(context.req.header('host')?.toLowerCase() ?? '')) return context.text('Hôte refusé.', 421);
    await next();
  };
}

/** The desktop page has another origin. Allowing it is safe because requests carry a token, not cookies. */
export const allow_other_origins: MiddlewareHandler = async (context, next) => {
  const asked_headers = context.req.header('access-control-request-headers');
  if (context.req.method === 'OPTIONS') {
    return context.body(null, 204, {
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
      'Access-Control-Allow-Headers': asked_headers ?? 'authorization, apikey, content-type',
      'Access-Control-Max-Age': PERMISSION_SECONDS,
    });
  }
  await next();
  context.header('Access-Control-Allow-Origin', '*');
  context.header('Access-Control-Expose-Headers', 'content-range');
};
