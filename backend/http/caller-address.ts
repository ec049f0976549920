import { isIP } from 'node:net';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import type { Backend } from './backend.ts';

/**
 * The network address that a request comes from. Rate limits count by it. Behind the proxy it is the last entry of
 * `X-Forwarded-For`, which the proxy wrote; earlier entries, and the whole header without a proxy, come from the caller.
 */
export function caller_address({ network }: Backend, context: Context): string {
  const forwarded = context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim() ?? '';
  if (network && isIP(forwarded)) return forwarded;
  return getConnInfo(context).remote.address ?? 'unknown';
}
