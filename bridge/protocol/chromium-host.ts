/** The function that Chromium calls the main process with; taken away before the page runs. */
export const HOST_BINDING = '__zelu_host';
/** The event by which the main process reaches a page in Chromium. */
export const HOST_EVENT = 'zelu-host';

export type HostCall =
  | { kind: 'message'; channel: string; values: unknown[] }
  | { kind: 'request'; id: string; channel: string; values: unknown[] }
  | { kind: 'leaving'; address: string }
  | { kind: 'notification-clicked'; id: string };

export type HostDelivery =
  | { kind: 'message'; channel: string; values: unknown[] }
  /** A reply as JSON text, in pieces: one long text would take the browser several seconds. */
  | { kind: 'reply'; id: string; piece: string; is_last: boolean }
  | { kind: 'notification'; id: string; title: string; body: string };
