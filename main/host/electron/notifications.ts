import { Notification } from 'electron';
import type { HostNotifications } from '../types.ts';

/** Holds references: a garbage-collected notification no longer reports clicks. */
const shown = new Set<Notification>();

export const NOTIFICATIONS: HostNotifications = {
  is_supported: () => Notification.isSupported(),
  show: (options, _window, on_click) => {
    const notification = new Notification(options);
    shown.add(notification);
    notification.on('click', () => {
      shown.delete(notification);
      on_click();
    });
    notification.on('close', ({ reason }) => {
      // Windows then keeps it in its notification centre.
      if (reason !== 'timedOut') shown.delete(notification);
    });
    notification.show();
  },
};
