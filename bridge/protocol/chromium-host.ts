/** The binding through which the page calls the main process. Removed before the page's scripts run. */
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
  /** A JSON reply, sent in chunks: one long string would block the browser for seconds. */
  | { kind: 'reply'; id: string; piece: string; is_last: boolean }
  | { kind: 'notification'; id: string; title: string; body: string };
