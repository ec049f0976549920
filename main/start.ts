/*
 * Connects the application to its platform: once the host is ready, it registers the handlers,
 * opens the first window, then starts the update service without waiting for it. A failure up to
 * the first window is logged, and it ends the process with code 1 only when no window is open.
 */
import { register_import_fichiers } from './folder-import/channels.ts';
import type { DesktopHost } from './host/types.ts';
import { register_notifications } from './notifications.ts';
import { register_search_console } from './search-console/channels.ts';
import { register_secure_cache } from './secure-cache.ts';
import { demarrer_mises_a_jour } from './updates/service.ts';
import { register_window_channels } from './window-channels.ts';
import { createWindow } from './windows.ts';

/** Runs the application on a platform. No message is answered before the platform is ready. */
export function start(host: DesktopHost): void {
  host.app
    .ready()
    .then(() => initialiser_application(host))
    .catch((error) => {
      console.error('Échec du démarrage de zelu :', error);
      if (host.windows.all().length > 0) return;
      host.dialogs.show_error('zelu', 'zelu n’a pas pu ouvrir sa fenêtre.');
      host.app.quit(1);
    });
  host.app.on_last_window_closed(() => {
    if (!host.app.outlives_windows) host.app.quit();
  });
}

/** The start-up steps, once the platform is ready. */
export async function initialiser_application(host: DesktopHost): Promise<void> {
  host.app.set_user_model_id('com.zelu.app');
  register_secure_cache(host);
  register_import_fichiers(host);
  register_window_channels(host);
  register_notifications(host);
  register_search_console(host);
  // The handlers above come first, so a page that sends a message while it loads finds them
  // registered.
  await createWindow(host);
  void demarrer_mises_a_jour(host);
  // Registered after the first window has opened, so an activation during start-up can't open a
  // second one.
  host.app.on_activate(() => {
    if (host.windows.all().length > 0) return;
    createWindow(host).catch((error) => console.error('Échec de l’ouverture d’une fenêtre :', error));
  });
}
