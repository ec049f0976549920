/*
 * Builds an in-memory desktop host, with handles that let a test play the user and the update
 * server. What the application sends to a page lands in that page's `received`, and its quit,
 * relaunch and update calls land in `done`, in order. Listeners the application registers are kept
 * in closures, and the returned functions call them synchronously, so the application has to
 * register before the test triggers anything.
 */
import type { DesktopHost, DownloadedUpdate, HostWindow, MessageSender } from '../host/types.ts';

const OWN_PAGE = 'zelu://page/index.html';
const nothing = () => {};
/**
 * Rejects instead of resolving, so code that starts to depend on one of these calls fails visibly.
 */
const refuse = async () => Promise.reject(new Error('not part of this desktop'));

type Page = HostWindow & { received: [channel: string, value: unknown][]; load_again: () => void };

function open_page(page_id: number): Page {
  const loaded_listeners: (() => void)[] = [];
  const received: Page['received'] = [];
  return {
    page_id,
    received,
    load_again: () => {
      for (const listener of loaded_listeners) listener();
    },
    on_loaded: (listener) => loaded_listeners.push(listener),
    send: (channel, value) => received.push([channel, value]),
    is_open: () => true,
    load: refuse,
    focus: nothing,
    minimize: nothing,
    toggle_maximize: nothing,
    close: nothing,
    is_maximized: async () => false,
    page_language: async () => 'fr',
    on_maximize_changed: nothing,
    on_leaving: nothing,
  };
}

/** A fake desktop host: the test loads pages, clicks in them and publishes updates. */
export function open_desktop(folders: { logs: string; resources: string; temporary: string }, is_packaged = true) {
  const pages: Page[] = [open_page(1)];
  const created_listeners: ((page: HostWindow) => void)[] = [];
  const install_listeners: ((sender: MessageSender) => void)[] = [];
  const done: string[] = [];
  // Set once the application calls `updates.start`; before that, `publish` and `fail` do nothing.
  let updates: Parameters<DesktopHost['updates']['start']>[0] | undefined;

  const host: DesktopHost = {
    app: {
      is_packaged,
      outlives_windows: false,
      built_page: OWN_PAGE,
      folders,
      ready: async () => {},
      set_user_model_id: nothing,
      on_activate: nothing,
      on_last_window_closed: nothing,
      quit: () => done.push('quit'),
      relaunch_after_quit: () => done.push('relaunch'),
    },
    windows: { create: refuse, all: () => pages, on_created: (listener) => created_listeners.push(listener) },
    messages: {
      // The channel is ignored, so `click_install` calls the listeners of all one-way messages
      // registered on this host.
      on_message: (_channel, listener) => install_listeners.push(listener),
      on_request: nothing,
    },
    updates: {
      start: async (options) => {
        updates = options;
      },
      check: async () => {
        done.push('check');
      },
      quit_and_install: () => done.push('quit and install'),
    },
    secrets: { is_available: async () => false, encrypt: refuse, decrypt: refuse },
    dialogs: { choose_folders: refuse, show_error: nothing },
    notifications: { is_supported: () => false, show: nothing },
    open_external: refuse,
  };

  return {
    host,
    /** What the application did, in order. */
    done,
    first_page: pages[0] ?? open_page(1),
    open_window: () => {
      const page = open_page(pages.length + 1);
      // The page joins the list before the listeners run, so one that sends to all windows reaches
      // it too.
      pages.push(page);
      for (const listener of created_listeners) listener(page);
      return page;
    },
    publish: (update: Partial<DownloadedUpdate>) =>
      updates?.on_downloaded({
        version: undefined,
        release_notes: undefined,
        downloaded_file: undefined,
        files: undefined,
        ...update,
      }),
    fail: (error: Error) => updates?.on_error(error),
    // The sender is the first page's main frame, whichever windows are open; a test can only vary
    // the address.
    click_install: (address = OWN_PAGE) => {
      for (const listener of install_listeners) listener({ window: pages[0], is_main_frame: true, address });
    },
  };
}
