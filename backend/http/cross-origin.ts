import type { MiddlewareHandler } from 'hono';
import { REVISIONS_HEADER } from '#contract/kit/list-revisions.ts';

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

/** A page that a program of the user's own machine serves: the desktop window's, or the one of `npm run dev`. */
export const LOCAL_PAGE = /^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/;
/** Of the page in the desktop packages. */
const PACKAGED_PAGE = 'zelu://page';

/** The desktop page has another origin, and may read responses. Web sites may not: they would learn who uses zelu. */
export const allow_desktop_page: MiddlewareHandler = async (context, next) => {
  const origin = context.req.header('origin') ?? '';
  const is_allowed = origin === PACKAGED_PAGE || LOCAL_PAGE.test(origin);
  const allowed: Record<string, string> = is_allowed ? { 'Access-Control-Allow-Origin': origin } : {};
  const asked_headers = context.req.header('access-control-request-headers');
  if (context.req.method === 'OPTIONS') {
    return context.body(null, 204, {
      ...allowed,
      Vary: 'Origin',
      'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
      'Access-Control-Allow-Headers': asked_headers ?? 'authorization, apikey, content-type',
      'Access-Control-Max-Age': PERMISSION_SECONDS,
    });
  }
  await next();
  context.header('Vary', 'Origin', { append: true });
  for (const [name, value] of Object.entries(allowed)) context.header(name, value);
  context.header('Access-Control-Expose-Headers', `content-range, etag, ${REVISIONS_HEADER}`);
};
