import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { find_chromium } from '../../../scripts/chromium.mjs';
import { guard_other_windows } from './navigation-guards.ts';
import { explain_launch_failure, StartFailure } from './start-failure.ts';

/** What a window shows until the page is loaded into it. */
const EMPTY_PAGE = 'data:text/html,<title>zelu</title>';
/** Chromium's sandbox doesn't work as root. */
const HAS_SANDBOX = process.getuid?.() !== 0;
/** Without it, a bar warns of "unsupported" options. */
const QUIET = '--test-type';

/** Turns off browser features that don't belong in an application. */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

export type Browser = { context: BrowserContext; first_page: Page; open_page: () => Promise<Page> };

/** Starts the installed Chromium as an application that reaches the given hosts and no others. */
export async function launch_browser(options: {
  profile: string;
  is_headless: boolean;
  hosts: string[];
}): Promise<Browser> {
  const { profile, is_headless, hosts } = options;
  const program = find_chromium();
  if (!program) {
    throw new StartFailure('zelu a besoin de Chromium : installez-le, ou donnez son chemin dans CHROMIUM_PATH.');
  }
  prepare_profile(profile);

  const context = await chromium
    .launchPersistentContext(profile, {
      executablePath: program,
      headless: is_headless,
      chromiumSandbox: HAS_SANDBOX,
      ignoreDefaultArgs: ['--enable-automation'],
      args: [
        `--app=${EMPTY_PAGE}`,
        '--window-size=900,670',
        QUIET,
        `--host-resolver-rules=MAP * ^NOTFOUND${hosts.map((host) => `, EXCLUDE ${host}`).join('')}`,
      ],
      locale: 'fr-FR',
      // Use the real screen and preferences instead of the driver's test defaults.
      viewport: null,
      colorScheme: null,
      reducedMotion: null,
      forcedColors: null,
      contrast: null,
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    })
    .catch((error) => {
      throw explain_launch_failure(error);
    });
  const first_page = context.pages()[0] ?? (await context.newPage());
  await keep_downloads(context, first_page);
  await guard_other_windows(context);

  const open_page = () => (is_headless ? context.newPage() : open_application_window(context, program, profile));
  return { context, first_page, open_page: open_one_by_one(context, open_page) };
}

/** Opens windows one at a time, or two callers could get the same one. Unrequested windows are closed. */
function open_one_by_one(context: BrowserContext, open_page: () => Promise<Page>): () => Promise<Page> {
  let last_opening: Promise<unknown> = Promise.resolve();
  let expected = 0;
  context.on('page', (page) => {
    if (expected === 0) page.close().catch(() => {});
  });
  return () => {
    expected += 1;
    const opening = last_opening.then(open_page).finally(() => {
      expected -= 1;
    });
    last_opening = opening.catch(() => {});
    return opening;
  };
}

function prepare_profile(profile: string): void {
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, JSON.stringify(PREFERENCES));
}

/** Without it, downloaded files land in a temporary folder and vanish with the window. */
async function keep_downloads(context: BrowserContext, page: Page): Promise<void> {
  const session = await context.newCDPSession(page);
  await session.send('Browser.setDownloadBehavior', { behavior: 'default' });
  await session.detach();
}

/** A window without tabs needs a second launch of the program, which hands over to the first and exits. */
async function open_application_window(context: BrowserContext, program: string, profile: string): Promise<Page> {
  const page = context.waitForEvent('page', (candidate) => candidate.url() === EMPTY_PAGE);
  const sandbox = HAS_SANDBOX ? [] : ['--no-sandbox'];
  spawn(program, [`--user-data-dir=${profile}`, `--app=${EMPTY_PAGE}`, QUIET, ...sandbox], { stdio: 'ignore' }).on(
    'error',
    (error) => console.error(error),
  );
  return page;
}
