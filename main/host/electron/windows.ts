/*
 * Opens the application's native windows and wraps each in a `HostWindow`, through which it is
 * then controlled. `create` builds a hidden native window, attaches the guards on its page,
 * registers the wrapper under the id of its web contents and then tells the creation listeners.
 * `window_of` uses the same id to get from web contents back to the wrapper. An entry stays in the
 * map until its native window has closed.
 */
import { fileURLToPath } from 'node:url';
import { app, BrowserWindow, dialog, type Input, type WebContents } from 'electron';
import type { HostWindow, HostWindows, WindowOptions } from '../types.ts';

const BRIDGE = fileURLToPath(new URL('./bridge.cjs', import.meta.url));

export type ElectronWindows = HostWindows & { window_of: (contents: WebContents) => HostWindow | undefined };

export function create_windows(): ElectronWindows {
  const windows = new Map<number, HostWindow>();
  const created_listeners: ((window: HostWindow) => void)[] = [];

  return {
    create: async (options) => {
      const native = open_native_window(options);
      // Kept as a number because the `closed` handler runs when the native window is already
      // destroyed and can't be asked for its `webContents`.
      const { id } = native.webContents;
      const window = control_window(native, id);
      windows.set(id, window);
      native.once('closed', () => windows.delete(id));
      // Listeners run after registration, so `all` and `window_of` already know the window, and
      // before the caller gets it and can load a page. A listener added later isn't told about
      // earlier windows.
      for (const listener of created_listeners) listener(window);
      return window;
    },
    all: () => [...windows.values()],
    on_created: (listener) => created_listeners.push(listener),
    window_of: ({ id }) => windows.get(id),
  };
}

function open_native_window({ width, height, min_width, icon }: WindowOptions): BrowserWindow {
  return new BrowserWindow({
    width,
    height,
    minWidth: min_width,
    icon,
    show: false,
    frame: false,
    autoHideMenuBar: true,
    webPreferences: {
      preload: BRIDGE,
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      // Needed for the PDF viewer.
      plugins: true,
    },
  });
}

function control_window(native: BrowserWindow, page_id: number): HostWindow {
  const contents = native.webContents;
  const leaving_listeners: ((address: string) => void)[] = [];
  const leave = (address: string) => {
    for (const listener of leaving_listeners) listener(address);
  };
  contents.setWindowOpenHandler(({ url }) => {
    leave(url);
    return { action: 'deny' };
  });
  contents.on('will-navigate', (event) => {
    // A reload keeps the address and goes through. Other navigations started by the page are
    // blocked and handed to the listeners; `loadURL` doesn't emit this event, so `load` isn't
    // affected.
    if (event.url === contents.getURL()) return;
    event.preventDefault();
    leave(event.url);
  });
  // Unlike a browser, Electron asks nothing: the window would simply refuse to close.
  contents.on('will-prevent-unload', (event) => {
    // Here `preventDefault` overrules the page's `beforeunload` handler and lets it unload;
    // without the call the page stays.
    if (agrees_to_lose_work(native)) event.preventDefault();
  });
  contents.on('before-input-event', (event, input) => {
    if (app.isPackaged && is_browser_shortcut(input)) event.preventDefault();
  });

  return {
    page_id,
    is_open: () => !native.isDestroyed(),
    load: async (address) => {
      native.once('ready-to-show', () => native.show());
      try {
        await native.loadURL(address);
      } catch (error) {
        // A window closed meanwhile or a load replaced by another ends quietly. After a real
        // failure the window is shown anyway, so that it doesn't stay hidden, and the caller gets
        // the error.
        if (native.isDestroyed() || is_superseded(error)) return;
        native.show();
        throw error;
      }
    },
    focus: () => {
      if (native.isMinimized()) native.restore();
      native.focus();
    },
    minimize: () => native.minimize(),
    toggle_maximize: () => (native.isMaximized() ? native.unmaximize() : native.maximize()),
    close: () => native.close(),
    is_maximized: async () => native.isMaximized(),
    page_language: () => contents.executeJavaScript('document.documentElement.lang'),
    send: (channel, ...values) => {
      if (!native.isDestroyed()) contents.send(channel, ...values);
    },
    on_maximize_changed: (listener) => {
      native.on('maximize', () => listener(true));
      native.on('unmaximize', () => listener(false));
    },
    on_loaded: (listener) => {
      contents.on('did-finish-load', () => listener());
    },
    on_leaving: (listener) => leaving_listeners.push(listener),
  };
}

function agrees_to_lose_work(native: BrowserWindow): boolean {
  // Synchronous because the event handler must decide before it returns.
  const answer = dialog.showMessageBoxSync(native, {
    type: 'warning',
    title: 'zelu',
    message: 'Quitter cette fenêtre ?',
    detail: 'Les modifications non enregistrées et les fichiers qui restent à envoyer seront perdus.',
    buttons: ['Rester', 'Quitter'],
    defaultId: 0,
    cancelId: 0,
  });
  // The answer is an index into `buttons`: 1 is "Quitter". Dismissing the dialog gives `cancelId`,
  // 0, and so keeps the window.
  return answer === 1;
}

/** A reload during loading is not a failure. */
function is_superseded(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ERR_ABORTED';
}

/** Reload and developer-tools shortcuts, which would make users lose what they were typing. */
function is_browser_shortcut({ key, control, meta, shift, alt }: Input): boolean {
  const letter = control || meta ? key.toLowerCase() : '';
  return key === 'F5' || key === 'F12' || letter === 'r' || (letter === 'i' && (shift || alt));
}
