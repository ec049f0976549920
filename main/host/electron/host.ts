/*
 * Builds the desktop host from Electron's own modules. Creating it claims the page scheme at once,
 * while `ready` waits for Electron and then installs the permission rules and the page's file
 * handler. A caller must therefore await `ready` before loading the built page. Windows and
 * messages share one window registry, by which a message's sender is found.
 */
import { fileURLToPath } from 'node:url';
import { app, BrowserWindow, dialog, session, shell, webContents } from 'electron';
import type { DesktopHost, HostDialogs } from '../types.ts';
import { create_messages } from './messages.ts';
import { NOTIFICATIONS } from './notifications.ts';
import { BUILT_PAGE, claim_page_scheme, serve_built_page } from './page-scheme.ts';
import { SECRETS } from './secrets.ts';
import { create_updates } from './updates.ts';
import { create_windows } from './windows.ts';

/** Writing to the clipboard, and reaching a back end on this machine or the local network. */
const GRANTED_PERMISSIONS = ['clipboard-sanitized-write', 'local-network', 'local-network-access', 'loopback-network'];

const DIALOGS: HostDialogs = {
  choose_folders: async (title, { page_id }) => {
    // The page id is the id of Electron's web contents. If the window has gone, the chooser opens
    // without a parent instead of failing.
    const contents = webContents.fromId(page_id);
    const window = contents && BrowserWindow.fromWebContents(contents);
    // macOS shows no title above its chooser, but a message in it.
    const options = { title, message: title, properties: ['openDirectory' as const, 'multiSelections' as const] };
    const { canceled, filePaths } = await (window
      ? dialog.showOpenDialog(window, options)
      : dialog.showOpenDialog(options));
    // Cancelling isn't an error: it gives an empty list.
    return canceled ? [] : filePaths;
  },
  show_error: (title, text) => dialog.showErrorBox(title, text),
};

/** The Electron host. Create it before the application is ready. Paths refer to the bundle in `dist/main`. */
export function create_electron_host(): DesktopHost {
  claim_page_scheme();
  const windows = create_windows();
  return {
    app: {
      is_packaged: app.isPackaged,
      outlives_windows: process.platform === 'darwin',
      built_page: BUILT_PAGE,
      folders: {
        logs: app.getPath('logs'),
        resources: app.isPackaged ? process.resourcesPath : fileURLToPath(new URL('../../resources', import.meta.url)),
        temporary: app.getPath('temp'),
      },
      // The default session and the protocol handler can be used only once Electron is ready,
      // hence the order.
      ready: async () => {
        await app.whenReady();
        refuse_permissions();
        serve_built_page(fileURLToPath(new URL('../page', import.meta.url)));
      },
      set_user_model_id: (id) => app.setAppUserModelId(id),
      on_activate: (listener) => {
        app.on('activate', listener);
      },
      on_last_window_closed: (listener) => {
        app.on('window-all-closed', listener);
      },
      // `app.quit` closes the windows first, and a page may object. It takes no exit code, so a
      // failure uses `app.exit`, which ends without asking.
      quit: (exit_code = 0) => (exit_code === 0 ? app.quit() : app.exit(exit_code)),
      // Only schedules the new start: it takes place when the application exits, so the caller
      // must still quit.
      relaunch_after_quit: () => app.relaunch(),
    },
    windows,
    messages: create_messages(windows),
    secrets: SECRETS,
    dialogs: DIALOGS,
    notifications: NOTIFICATIONS,
    updates: create_updates(),
    open_external: (address) => shell.openExternal(address),
  };
}

/**
 * Electron asks the first handler when a page requests a permission, and the second when one is
 * merely checked. Both use the same list, so their answers agree, and a permission that isn't
 * listed is refused.
 */
function refuse_permissions(): void {
  session.defaultSession.setPermissionRequestHandler((_contents, permission, decide) =>
    decide(GRANTED_PERMISSIONS.includes(permission)),
  );
  session.defaultSession.setPermissionCheckHandler((_contents, permission) => GRANTED_PERMISSIONS.includes(permission));
}
