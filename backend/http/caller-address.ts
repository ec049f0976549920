import { isIP } from 'node:net';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context } from 'hono';
import ipaddr from 'ipaddr.js';
import type { Backend } from './backend.ts';
import { LOCAL_PAGE } from './cross-origin.ts';

/**
 * Where a request comes from. Rate limits count by it. Behind the proxy it is the last entry of `X-Forwarded-For`,
 * which the proxy wrote; earlier entries, and the whole header without a proxy, come from the caller.
 */
export function caller_address({ network }: Backend, context: Context): string {
  const forwarded = context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim() ?? '';
  if (network && isIP(forwarded)) return subscriber_of(forwarded);
  const address = getConnInfo(context).remote.address ?? 'unknown';
  // Any web site open in a browser of this machine can call from this address too, and must not use up the user's tries.
  const origin = context.req.header('origin');
  return origin === undefined || LOCAL_PAGE.test(origin) ? address : `${address} other origin`;
}

/** An IPv6 subscriber is given a whole /64, and can send each request from another of its addresses. */
function subscriber_of(address: string): string {
  if (!ipaddr.isValid(address)) return address;
  const parsed = ipaddr.process(address);
  if (!('parts' in parsed)) return parsed.toString();
  const prefix = parsed.parts.slice(0, 4).map((part) => part.toString(16));
  return `${prefix.join(':')}::/64`;
}
