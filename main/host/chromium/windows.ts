/*
 * Creates the application's windows and keeps the map from Playwright pages to them. Each window
 * gets its own CDP session, a navigation guard and a timer that polls its state, all set up before
 * it enters the map. Reading the state also notifies the listeners of a change, so polling,
 * toggling and asking share one path. Closing the page stops the timer, removes the window and,
 * when none is left, tells the last-closed listeners.
 */
import type { CDPSession, Page } from 'playwright-core';
import type { HostWindow, HostWindows, WindowOptions } from '../types.ts';
import type { Browser } from './browser.ts';
import { guard_window } from './navigation-guards.ts';
import { deliver } from './page-link.ts';

/** Chromium has no event for window state changes, so it is polled. */
const STATE_INTERVAL_MS = 200;

export type ChromiumWindow = HostWindow & { page: Page; session: CDPSession; leave: (address: string) => void };

export type ChromiumWindows = HostWindows & {
  window_of: (page: Page) => ChromiumWindow | undefined;
  own: (window: HostWindow) => ChromiumWindow | undefined;
  on_last_closed: (listener: () => void) => void;
};

export function create_windows(browser: Browser): ChromiumWindows {
  const windows = new Map<Page, ChromiumWindow>();
  const created_listeners: ((window: HostWindow) => void)[] = [];
  const last_closed_listeners: (() => void)[] = [];
  // The page that the browser starts with becomes the first window; later windows open their own.
  let spare_page: Page | undefined = browser.first_page;
  let last_page_id = 0;

  async function create(options: WindowOptions): Promise<HostWindow> {
    const page = spare_page ?? (await browser.open_page());
    // No await lies between taking the spare page and clearing it, so two simultaneous calls can't
    // share it.
    spare_page = undefined;
    // Ids count up from 1 and aren't reused, so the id of a closed window finds nothing in `own`.
    last_page_id += 1;
    const window = await control_window(page, last_page_id, options);
    // Until this line `window_of` doesn't know the page, and calls from it are refused.
    windows.set(page, window);
    page.on('close', () => {
      windows.delete(page);
      if (windows.size === 0) for (const listener of last_closed_listeners) listener();
    });
    // Runs before the caller receives the window, so listeners can attach to it before its page is
    // loaded.
    for (const listener of created_listeners) listener(window);
    return window;
  }

  return {
    create,
    all: () => [...windows.values()],
    window_of: (page) => windows.get(page),
    own: ({ page_id }) => [...windows.values()].find((window) => window.page_id === page_id),
    on_created: (listener) => created_listeners.push(listener),
    on_last_closed: (listener) => last_closed_listeners.push(listener),
  };
}

async function control_window(page: Page, page_id: number, options: WindowOptions): Promise<ChromiumWindow> {
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  const maximized_listeners: ((maximized: boolean) => void)[] = [];
  const leaving_listeners: ((address: string) => void)[] = [];
  let was_maximized = false;
  let last_width = options.width;

  const leave = (address: string) => {
    for (const listener of leaving_listeners) listener(address);
  };
  const set_bounds = (bounds: { windowState?: 'normal' | 'minimized' | 'maximized'; width?: number }) =>
    session.send('Browser.setWindowBounds', { windowId, bounds }).catch(() => {});

  async function look_at_state(): Promise<boolean> {
    const { bounds } = await session.send('Browser.getWindowBounds', { windowId });
    // Bounds may come without a width; the last one then stands in and counts as unchanged.
    const { windowState = 'normal', width = last_width } = bounds;
    // Only once per change, so as not to fight a tiling window manager.
    if (windowState === 'normal' && width !== last_width && width < options.min_width) {
      // With a minimum of 800, going from 1000 to 700 requests 800 once. If the window manager
      // keeps 700, the next look finds the width unchanged and asks nothing.
      set_bounds({ width: options.min_width });
    }
    last_width = width;
    // A minimized window keeps its last known value, so minimizing and restoring a maximized
    // window notifies nobody.
    if (windowState !== 'minimized' && (windowState === 'maximized') !== was_maximized) {
      was_maximized = !was_maximized;
      for (const listener of maximized_listeners) listener(was_maximized);
    }
    return was_maximized;
  }

  // Without a listener, Playwright would answer in the user's place when the page asks before closing.
  page.on('dialog', () => {});
  // The guard must be active before `load` can be called, since it also supplies the function that
  // lets the page through.
  const allow_loading = await guard_window(page, session, leave);
  const timer = setInterval(() => look_at_state().catch(() => {}), STATE_INTERVAL_MS);
  page.on('close', () => clearInterval(timer));

  return {
    page,
    session,
    page_id,
    leave,
    is_open: () => !page.isClosed(),
    load: async (address) => {
      // The guard admits the address's whole origin only while this load runs.
      await allow_loading(address, () => load_page(page, address));
      // Otherwise "back" would return to the blank page.
      await session.send('Page.resetNavigationHistory').catch(() => {});
    },
    focus: () => {
      page.bringToFront().catch(() => {});
    },
    minimize: () => {
      set_bounds({ windowState: 'minimized' });
    },
    toggle_maximize: async () => {
      const is_maximized = await look_at_state().catch(() => false);
      await set_bounds({ windowState: is_maximized ? 'normal' : 'maximized' });
      // Looks again at once, so listeners needn't wait for the next poll.
      await look_at_state().catch(() => {});
    },
    close: () => {
      // The page may ask before closing and the user may refuse, so the window can still be open
      // afterwards.
      page.close({ runBeforeUnload: true }).catch(() => {});
    },
    is_maximized: () => look_at_state().catch(() => false),
    page_language: () => page.evaluate<string>('document.documentElement.lang'),
    send: (channel, ...values) => deliver(session, { kind: 'message', channel, values }),
    on_maximize_changed: (listener) => maximized_listeners.push(listener),
    on_loaded: (listener) => {
      page.on('load', () => listener());
    },
    on_leaving: (listener) => leaving_listeners.push(listener),
  };
}

/** A reload during loading is not a failure. */
async function load_page(page: Page, address: string): Promise<void> {
  try {
    // Zero turns off Playwright's time limit, so a slow page doesn't fail.
    await page.goto(address, { timeout: 0 });
  } catch (error) {
    // A window closed while loading is ignored too; other errors reach the caller of `load`.
    const is_superseded = /ERR_ABORTED|interrupted by another navigation|has been closed/.test(String(error));
    if (!is_superseded) throw error;
  }
}
