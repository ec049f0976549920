import { randomUUID } from 'node:crypto';
import type { CDPSession } from 'playwright-core';
import { HOST_EVENT, type HostDelivery } from '#bridge/protocol/chromium-host.ts';
import type { RequestOutcome } from '#bridge/protocol/outcome.ts';

/** Chunk size in characters. With it a 25 MB file is transferred in one second instead of five. */
const PIECE_LENGTH = 100_000;

/** Sends a value to a page's bridge. A page that is closing or loading misses it. */
export function deliver(session: CDPSession, delivery: HostDelivery): void {
  const expression = `dispatchEvent(new CustomEvent('${HOST_EVENT}', { detail: ${JSON.stringify(delivery)} }))`;
  session.send('Runtime.evaluate', { expression }).catch(() => {});
}

export function deliver_reply(session: CDPSession, id: string, outcome: RequestOutcome): void {
  const text = JSON.stringify(outcome);
  for (let start = 0; start < text.length; start += PIECE_LENGTH) {
    const end = start + PIECE_LENGTH;
    deliver(session, { kind: 'reply', id, piece: text.slice(start, end), is_last: end >= text.length });
  }
}

/** Notifications are shown by the page that they are for. */
export function deliver_notification(session: CDPSession, notification: { title: string; body: string }): string {
  const id = randomUUID();
  deliver(session, { kind: 'notification', id, ...notification });
  return id;
}
