/*
 * Assembles a desktop host around a Chromium that it launches itself. It serves the built page
 * unless an address is given, bundles the bridge script while the browser starts, then ties
 * windows, page calls and notifications to the one browser context. The binding, the init script
 * and the permissions are in place before the host is returned, hence before a caller can create a
 * window and load the page.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { BrowserContext } from 'playwright-core';
import type { DesktopHost } from '../types.ts';
import { bundle_bridge } from './bridge-script.ts';
import { launch_browser } from './browser.ts';
import { connect_pages } from './messages.ts';
import { serve_page } from './page-server.ts';
import { choose_folders, open_external } from './system-programs.ts';
import { create_windows } from './windows.ts';

/**
 * Three levels above `main/host/chromium`: moving this file would change where `.zelu`,
 * `dist/page` and `resources` are looked for.
 */
const ROOT = fileURLToPath(new URL('../../../', import.meta.url));
/** Fixed, because browser storage is tied to the origin. */
const PAGE_PORT = 54329;
const CLOSING_LIMIT_MS = 3000;

export type ChromiumHost = DesktopHost & {
  /** For tests that drive the windows. */
  browser_context: BrowserContext;
};

/** Hosts the application's windows in an installed Chromium, when Electron is unavailable. */
export async function open_chromium_host(
  environment: Record<string, string | undefined>,
  end_process: (exit_code: number) => void = process.exit,
): Promise<ChromiumHost> {
  // `||` rather than `??`, so that a variable set to an empty string also falls back to the
  // default.
  const data = environment.ZELU_DATA || join(ROOT, '.zelu');
  // With a given address no server starts. Otherwise a taken port rejects here, before a browser
  // is launched.
  const built_page = environment.ZELU_PAGE_URL || (await serve_page(join(ROOT, 'dist', 'page'), PAGE_PORT));
  const [bridge, browser] = await Promise.all([
    bundle_bridge(),
    launch_browser({
      profile: join(data, 'fenetre'),
      is_headless: environment.ZELU_HEADLESS === '1',
      hosts: ['127.0.0.1', 'localhost', ...hosts_of(built_page, environment.ZELU_API_ORIGIN)],
    }),
  ]);
  const { context } = browser;
  const windows = create_windows(browser);
  const { messages, notifications } = await connect_pages(context, windows);
  await context.addInitScript(bridge);
  await context.grantPermissions(['notifications', 'clipboard-write'], { origin: new URL(built_page).origin });

  async function quit(exit_code = 0): Promise<void> {
    // Closing may hang or fail; neither keeps the process alive for more than three seconds,
    // because the race settles and its rejection is swallowed.
    const timeout = new Promise((resolve) => setTimeout(resolve, CLOSING_LIMIT_MS));
    await Promise.race([context.close(), timeout]).catch(() => {});
    end_process(exit_code);
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => quit());
  // The parent process has exited, and the back end with it.
  process.on('disconnect', () => quit());

  return {
    browser_context: context,
    app: {
      is_packaged: false,
      outlives_windows: false,
      built_page,
      folders: { logs: join(data, 'journaux'), resources: join(ROOT, 'resources'), temporary: tmpdir() },
      // The browser is already running when the host is returned, so nothing is left to wait for.
      ready: async () => {},
      set_user_model_id: () => {},
      on_activate: () => {},
      on_last_window_closed: windows.on_last_closed,
      quit,
      relaunch_after_quit: () => {},
    },
    windows,
    messages,
    notifications,
    open_external,
    // Secure storage and updates are not available in Chromium.
    secrets: {
      is_available: async () => false,
      encrypt: async () => Promise.reject(new Error('Aucun stockage sûr dans cette fenêtre.')),
      decrypt: async () => Promise.reject(new Error('Aucun stockage sûr dans cette fenêtre.')),
    },
    dialogs: { choose_folders, show_error: (_title, text) => console.error(text) },
    updates: { start: async () => {}, check: async () => {}, quit_and_install: () => {} },
  };
}

function hosts_of(...addresses: (string | undefined)[]): string[] {
  return addresses.flatMap((address) => (address && URL.canParse(address) ? [new URL(address).hostname] : []));
}
