/*
 * Pages call the host through one exposed binding, and this code routes each call by its kind to
 * the listener or answer registered for its channel. Before that, the calling page is matched to a
 * known window, and calls from inner frames are refused. Replies don't return through the binding:
 * they are delivered over the window's CDP session, as notifications are. The three maps are
 * shared between the binding and the returned objects.
 */
import type { BrowserContext } from 'playwright-core';
import { HOST_BINDING, type HostCall } from '#bridge/protocol/chromium-host.ts';
import type { RequestOutcome } from '#bridge/protocol/outcome.ts';
import { thrown_message } from '../../thrown-message.ts';
import type { HostMessages, HostNotifications, MessageSender } from '../types.ts';
import { deliver_notification, deliver_reply } from './page-link.ts';
import type { ChromiumWindows } from './windows.ts';

type MessageListener = (sender: MessageSender, ...values: unknown[]) => void;
type RequestAnswer = (sender: MessageSender, ...values: unknown[]) => Promise<unknown>;

/** Receives the pages' calls and shows notifications, whose clicks arrive through the same binding. */
export async function connect_pages(
  context: BrowserContext,
  windows: ChromiumWindows,
): Promise<{ messages: HostMessages; notifications: HostNotifications }> {
  // One listener per channel: registering a second one replaces the first. The same holds for
  // answers.
  const message_listeners = new Map<string, MessageListener>();
  const request_answers = new Map<string, RequestAnswer>();
  const click_listeners = new Map<string, () => void>();

  await context.exposeBinding(HOST_BINDING, async ({ page, frame }, call: HostCall) => {
    const window = windows.window_of(page);
    const is_main_frame = frame === page.mainFrame();
    // The binding exists in every frame, but only the top frame may use it.
    if (!window || !is_main_frame) throw new Error('Appel refusé : il ne vient pas d’une fenêtre de zelu.');
    const sender = { window, is_main_frame, address: frame.url() };
    switch (call.kind) {
      case 'message':
        // A message on a channel without a listener is dropped silently, whereas a request always
        // gets an outcome.
        message_listeners.get(call.channel)?.(sender, ...call.values);
        return;
      case 'request':
        // The call's id lets the page match the reply, which may arrive in several pieces, to its
        // request.
        deliver_reply(window.session, call.id, await outcome_of(request_answers.get(call.channel), sender, call));
        return;
      case 'leaving':
        window.leave(call.address);
        return;
      case 'notification-clicked':
        click_listeners.get(call.id)?.();
        // Ids are used once, so a second click on the same notification does nothing.
        click_listeners.delete(call.id);
        return;
    }
  });

  return {
    messages: {
      on_message: (channel, listener) => {
        message_listeners.set(channel, listener);
      },
      on_request: (channel, answer) => {
        request_answers.set(channel, answer);
      },
    },
    notifications: {
      is_supported: () => true,
      show: (notification, window, on_click) => {
        // Finds the window by its page id. When it has closed there is no page to show the
        // notification, and the call does nothing.
        const target = windows.own(window);
        if (target) click_listeners.set(deliver_notification(target.session, notification), on_click);
      },
    },
  };
}

/**
 * Turns a missing answer or a thrown error into a failed outcome, so that the page gets a reply
 * instead of waiting for one.
 */
async function outcome_of(
  answer: RequestAnswer | undefined,
  sender: MessageSender,
  { channel, values }: { channel: string; values: unknown[] },
): Promise<RequestOutcome> {
  if (!answer) return { ok: false, message: `Canal sans réponse : ${channel}` };
  try {
    return { ok: true, reply: await answer(sender, ...values) };
  } catch (error) {
    return { ok: false, message: thrown_message(error) };
  }
}
