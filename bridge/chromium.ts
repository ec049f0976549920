/*
 * Connects the bridge to a Chromium host through one binding for outgoing calls and one window
 * event for all that comes back. Messages go to the listeners of their channel, and replies find
 * their request by a random id. The top window is also kept on its page: attempts to leave it are
 * cancelled and their address goes to the host.
 */
import { publish_bridge } from './bridge.ts';
import { HOST_BINDING, HOST_EVENT, type HostCall, type HostDelivery } from './protocol/chromium-host.ts';
import type { RequestOutcome } from './protocol/outcome.ts';

type Call = (call: HostCall) => Promise<void>;

const call = Reflect.get(window, HOST_BINDING) as Call;
// Comes before the check for the top window, so a frame loses the binding too, although it gets no
// bridge.
Reflect.deleteProperty(window, HOST_BINDING);
if (window === window.top) {
  connect();
  keep_page();
}

function connect(): void {
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>();
  const waiting = new Map<string, { pieces: string[]; resolve: (outcome: RequestOutcome) => void }>();

  window.addEventListener(HOST_EVENT, (event) => {
    const delivery = (event as CustomEvent<HostDelivery>).detail;
    if (delivery.kind === 'message') {
      for (const listener of listeners.get(delivery.channel) ?? []) listener(...delivery.values);
    } else if (delivery.kind === 'notification') {
      const { id, title, body } = delivery;
      new Notification(title, { body }).onclick = () => call({ kind: 'notification-clicked', id });
    } else {
      const request = waiting.get(delivery.id);
      // Only the joined pieces are valid JSON: `{"ok":tr` and `ue,"reply":null}` can't be parsed
      // alone, and they must arrive in order. A piece with an unknown id is ignored.
      request?.pieces.push(delivery.piece);
      if (!request || !delivery.is_last) return;
      waiting.delete(delivery.id);
      request.resolve(JSON.parse(request.pieces.join('')));
    }
  });

  publish_bridge({
    send: (channel, values) => {
      void call({ kind: 'message', channel, values });
    },
    request: (channel, values) =>
      new Promise((resolve, reject) => {
        const id = crypto.randomUUID();
        // Must be registered before the call, or a quick reply would find no entry and be dropped.
        waiting.set(id, { pieces: [], resolve });
        call({ kind: 'request', id, channel, values }).catch(reject);
      }),
    listen: (channel, listener) => {
      const own = listeners.get(channel) ?? new Set();
      listeners.set(channel, own.add(listener));
      return () => {
        own.delete(listener);
      };
    },
    // Chromium doesn't expose file paths to pages.
    path_of_file: () => '',
    publish: (name, object) => {
      Reflect.set(window, name, object);
    },
  });
}

/** Intercepts navigations and new windows, and reports them to the main process instead. */
function keep_page(): void {
  const leave = (address: string) => {
    void call({ kind: 'leaving', address });
  };

  window.navigation.addEventListener('navigate', (event) => {
    // Moves within the document, reloads and downloads go ahead; other navigations are cancelled
    // and reported.
    const stays = event.destination.sameDocument || event.navigationType === 'reload' || event.downloadRequest !== null;
    if (stays) return;
    event.preventDefault();
    leave(event.destination.url);
  });

  window.open = (address) => {
    if (address) leave(new URL(address, location.href).href);
    return null;
  };

  for (const type of ['click', 'auxclick'] as const) {
    window.addEventListener(type, (event) => {
      const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
      if (!link?.href || link.hasAttribute('download') || event.defaultPrevented || event.button === 2) return;
      const is_new_window = link.target !== '' && link.target !== '_self';
      // A plain left click is left to the `navigate` listener. A middle click (button 1) or Ctrl
      // with a left click would open a tab, so it is reported here.
      if (!is_new_window && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return;
      event.preventDefault();
      leave(link.href);
    });
  }

  // With Ctrl or Cmd, these keys would trigger a browser shortcut instead of reaching the application.
  const is_mac = navigator.userAgent.includes('Macintosh');
  window.addEventListener('keydown', (event) => {
    const is_command = is_mac ? event.metaKey : event.ctrlKey;
    // Cancels only the browser's own action; the event still reaches the page. Lower case makes it
    // work with Shift too, where the key is `N` instead of `n`.
    if (is_command && 'dhjnotu'.includes(event.key.toLowerCase())) event.preventDefault();
  });
}
