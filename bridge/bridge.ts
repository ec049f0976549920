/*
 * Builds the objects through which a page talks to the main process and hands them to the host's
 * `publish`. Requests pass through `typed_by_channel`, which turns a failed outcome into a
 * rejection; `messageBridge` checks the channel name first. Messages the other way come through
 * `listen`, and the two update channels are followed from the start so that their last value can
 * be replayed. The host supplies the transport.
 */
import {
  type MainMessageChannel,
  type MainMessages,
  MESSAGE_BRIDGE_CHANNELS,
  type PageMessageChannel,
  type PageRequestChannel,
  type PageRequests,
} from './protocol/channels.ts';
import type { BridgeObjects, Unsubscribe } from './protocol/objects.ts';
import type { RequestOutcome } from './protocol/outcome.ts';

/** What the bridge needs from its host window. */
export type BridgePlatform = {
  send(channel: string, values: unknown[]): void;
  request(channel: string, values: unknown[]): Promise<RequestOutcome>;
  listen(channel: string, listener: (...values: unknown[]) => void): Unsubscribe;
  /** The path of a file that the user gave to the page; empty for one made in memory. */
  path_of_file(file: File): string;
  /** Makes an object a global of the page. */
  publish(name: string, object: object): void;
};

/** Exposes the four bridge objects, the page's only access to the main process. */
export function publish_bridge(platform: BridgePlatform): void {
  // An error ends the loop, so later objects stay unpublished, but it is only logged: what the
  // host runs after this call, such as `keep_page` in `chromium.ts`, still happens.
  try {
    for (const [name, object] of Object.entries(create_objects(platform))) platform.publish(name, object);
  } catch (error) {
    console.error(error);
  }
}

function create_objects(platform: BridgePlatform): BridgeObjects {
  const { send, request, listen } = typed_by_channel(platform);
  const follow_announcement = keep_last(listen, 'updates:ready', () => true);
  // Only a running installation is replayed. Any other state, such as `echec`, clears what was
  // kept and reaches just the current subscribers.
  const follow_state = keep_last(listen, 'updates:state', ({ etat }) => etat === 'installation');

  return {
    messageBridge: {
      send: (channel, ...values) => {
        require_listed(MESSAGE_BRIDGE_CHANNELS.send, channel);
        send(channel, ...values);
      },
      on: (channel, listener) => {
        require_listed(MESSAGE_BRIDGE_CHANNELS.on, channel);
        // The first argument stands where a host's event would be and carries nothing but the
        // channel name.
        return listen(channel, (...values) => listener({ channel }, ...values));
      },
      // Being `async`, it reports an unknown channel as a rejection, whereas `send` and `on` throw
      // at once.
      invoke: async (channel, ...values) => {
        require_listed(MESSAGE_BRIDGE_CHANNELS.invoke, channel);
        return request(channel, ...values);
      },
    },
    secureCache: {
      isAvailable: () => request('secure-cache:available'),
      encrypt: (text) => request('secure-cache:encrypt', text),
      decrypt: (base64) => request('secure-cache:decrypt', base64),
    },
    importFichiers: {
      choisir: (mode) => request('import:choose', mode),
      lire: (chemin) => request('import:read', chemin),
      nomLong: async (fichier) => {
        try {
          const chemin = platform.path_of_file(fichier);
          // An empty path skips the request, and an empty reply becomes null too. The `await` must
          // stay inside the `try`, or a rejected request would get past the `catch`.
          return (chemin && (await request('import:long-name', chemin))) || null;
        } catch {
          return null;
        }
      },
    },
    misesAJour: {
      surPrete: (callback) => follow_announcement(({ version, notes }) => callback(version, notes)),
      surEtat: (callback) => follow_state(callback),
      redemarrerEtInstaller: () => send('updates:install'),
    },
  };
}

type Listen = <C extends MainMessageChannel>(channel: C, listener: (...values: MainMessages[C]) => void) => Unsubscribe;

/** Types the platform's operations by channel. */
function typed_by_channel(platform: BridgePlatform) {
  const listen: Listen = <C extends MainMessageChannel>(channel: C, listener: (...values: MainMessages[C]) => void) =>
    platform.listen(channel, (...values) => listener(...(values as MainMessages[C])));

  return {
    listen,
    send: (channel: PageMessageChannel, ...values: unknown[]) => platform.send(channel, values),
    request: async <C extends PageRequestChannel>(channel: C, ...values: PageRequests[C]['arguments']) => {
      const outcome = await platform.request(channel, values);
      if (!outcome.ok) throw new Error(outcome.message);
      return outcome.reply as PageRequests[C]['reply'];
    },
  };
}

function require_listed(listed: readonly string[], channel: string): void {
  if (!listed.includes(channel)) throw new Error(`Canal inconnu : ${channel}`);
}

/** Listens from the start, so that a screen opened later still gets the last value. */
function keep_last<C extends 'updates:ready' | 'updates:state'>(
  listen: Listen,
  channel: C,
  still_holds: (value: MainMessages[C][0]) => boolean,
) {
  type Value = MainMessages[C][0];
  const listeners = new Set<(value: Value) => void>();
  let last: Value | undefined;
  listen(channel, (value) => {
    last = still_holds(value) ? value : undefined;
    for (const listener of listeners) listener(value);
  });

  return (callback: (value: Value) => void): Unsubscribe => {
    // A new function for each subscription: a callback subscribed twice has two entries, and each
    // unsubscribe removes its own.
    const listener = (value: Value) => callback(value);
    listeners.add(listener);
    // Runs after the subscribing call has returned, so the caller already holds its unsubscribe
    // function. If that was used meanwhile, `listeners.has` is false and nothing is delivered.
    queueMicrotask(() => {
      if (last !== undefined && listeners.has(listener)) listener(last);
    });
    return () => {
      listeners.delete(listener);
    };
  };
}
