import { Notification } from 'electron';
import type { HostNotifications } from '../types.ts';

/** Kept while on screen: a forgotten notification no longer reports its click. */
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
    notification.on('close', () => shown.delete(notification));
    notification.show();
  },
};
