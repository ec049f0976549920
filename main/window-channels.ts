/*
 * Connects the page's title bar messages to operations on the window passed to the handler, apart
 * from window:new, which opens another one.
 */
import type { DesktopHost } from './host/types.ts';
import { serve_message } from './served-channels.ts';
import { createWindow } from './windows.ts';

/** The controls that the page draws in its own title bar. */
export function register_window_channels(host: DesktopHost): void {
  serve_message(host, 'window:minimize', (window) => window.minimize());
  serve_message(host, 'window:toggle-maximize', (window) => window.toggle_maximize());
  serve_message(host, 'window:close', (window) => window.close());
  serve_message(host, 'window:new', () => {
    // The promise isn't returned to serve_message, so a failure has to be caught here.
    createWindow(host).catch((error) => console.error('Échec de l’ouverture d’une fenêtre :', error));
  });
  serve_message(host, 'window:request-state', async (window) => {
    // Same message that createWindow sends on a change, so the page needs one listener for both.
    window.send('window:maximize-changed', await window.is_maximized());
  });
}
