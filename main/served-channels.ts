import type { PageMessageChannel, PageRequestChannel, PageRequests } from '#bridge/protocol/channels.ts';
import type { DesktopHost, HostWindow, MessageSender } from './host/types.ts';
import { is_same_document, page_address } from './page-address.ts';

/** The window whose top-level page sent the message. Frames and other documents match none. */
export function window_of_own_page(host: DesktopHost, sender: MessageSender): HostWindow | undefined {
  const own = page_address(host.app, process.env).address;
  return sender.is_main_frame && is_same_document(sender.address, own) ? sender.window : undefined;
}

/** Handles a one-way message from our own page; messages from other senders are dropped. */
export function serve_message(
  host: DesktopHost,
  channel: PageMessageChannel,
  handle: (window: HostWindow, ...values: unknown[]) => void,
): void {
  host.messages.on_message(channel, (sender, ...values) => {
    const window = window_of_own_page(host, sender);
    if (window) handle(window, ...values);
  });
}

/** Answers a request from our own page; requests from other senders fail. */
export function serve_request<C extends PageRequestChannel>(
  host: DesktopHost,
  channel: C,
  answer: (window: HostWindow, ...values: unknown[]) => Promise<PageRequests[C]['reply']>,
): void {
  host.messages.on_request(channel, async (sender, ...values) => {
    const window = window_of_own_page(host, sender);
    if (!window) throw new Error(`${channel} — demande refusée : elle ne vient pas de la page de zelu`);
    return answer(window, ...values);
  });
}

/** The fields of a value sent by a page; empty if it isn't an object. */
export function fields_of(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? { ...value } : {};
}
