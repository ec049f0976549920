import type { NotifyShowPayload } from '#bridge/protocol/payloads.ts';
import type { DesktopHost } from './host/types.ts';
import { fields_of, serve_message } from './served-channels.ts';

/** Shows the system's notifications for a page and tells it which one was clicked. */
export function register_notifications(host: DesktopHost): void {
  serve_message(host, 'notify:show', (window, value) => {
    if (!host.notifications.is_supported()) return;
    const { title, body, document_id } = read_notification(value);
    host.notifications.show({ title, body }, window, () => {
      if (!window.is_open()) return;
      window.focus();
      window.send('notify:activate', { document_id });
    });
  });
}

/** Validates a notification sent by a page. */
export function read_notification(value: unknown): NotifyShowPayload {
  const { title, body, document_id } = fields_of(value);
  return {
    title: typeof title === 'string' ? title.slice(0, 200) : 'zelu',
    body: typeof body === 'string' ? body.slice(0, 500) : '',
    document_id: typeof document_id === 'string' ? document_id : null,
  };
}
