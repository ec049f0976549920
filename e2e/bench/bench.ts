import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type Plugin, preview } from 'vite';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { open_backend } from '#backend/open-backend.ts';
import { find_chromium } from '../../scripts/chromium.mjs';
import { make_data_template } from '../database-template.ts';
import { open_firm } from '../firms.ts';
import { identity_of } from '../sample-library.ts';

const ROOT = fileURLToPath(new URL('../../', import.meta.url));

export type Bench = ReturnType<typeof open_bench>;
export type BenchBackEnd = { origin: string; data_folder: string; pid: number; child: ChildProcess };

/** What a file of subjects may ask for. Nothing starts before it is asked for, and `close` ends all of it. */
export function open_bench() {
  const endings: (() => unknown)[] = [];
  let browser: Promise<Browser> | undefined;

  function at_the_end(end: () => unknown): void {
    endings.push(end);
  }

  function new_folder(): string {
    const folder = mkdtempSync(join(tmpdir(), 'zelu-mesure-'));
    at_the_end(() => rmSync(folder, { recursive: true, force: true }));
    return folder;
  }

  /** For a back end that is about to be filled. The empty embedded database is copied, which saves seconds. */
  async function new_data_folder(database_url?: string): Promise<string> {
    const folder = new_folder();
    if (!database_url) cpSync(await make_data_template(), folder, { recursive: true });
    return folder;
  }

  /** A page of 1280 by 800 that shares nothing with the other pages. */
  async function new_page(): Promise<Page> {
    if (!browser) at_the_end(async () => (await browser)?.close());
    browser ??= chromium.launch({ executablePath: find_chromium() });
    const page = await (await browser).newPage({ locale: 'fr-FR', viewport: { width: 1280, height: 800 } });
    // tsx wraps named functions in `__name`, also inside the callbacks that `evaluate` sends to the page.
    await page.addInitScript('globalThis.__name = (value) => value');
    page.on('pageerror', (error) => console.error(error));
    return page;
  }

  /** An empty back end in a process of its own, as it runs for a user. */
  async function start_back_end(environment: Record<string, string> = {}): Promise<BenchBackEnd> {
    const data_folder = new_folder();
    const child = spawn(process.execPath, [...process.execArgv, join(ROOT, 'backend/start.ts')], {
      env: { ...process.env, ZELU_DATA: data_folder, ZELU_PORT: '0', ZELU_SANS_DEMONSTRATION: '1', ...environment },
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    });
    const exit = once(child, 'exit');
    at_the_end(() => child.kill('SIGTERM') && exit);
    const [message] = await Promise.race([once(child, 'message'), exit]);
    if (!message?.origin) throw new Error('The back end did not start; see above.');
    return { origin: message.origin, data_folder, pid: child.pid ?? 0, child };
  }

  /** The origin of a back end with one firm, whose rows `write` has added. */
  async function start_filled_firm(email: string, write: (tx: FirmTransaction) => Promise<void>): Promise<string> {
    const data_folder = await new_data_folder();
    const backend = await open_backend({ data_folder, port: 0, durable: false });
    try {
      const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', email);
      await backend.database.as_system(await identity_of(client), write);
      await backend.database.as_owner((tx) => tx.run('analyze'));
    } finally {
      await backend.close();
    }
    return (await start_back_end({ ZELU_DATA: data_folder })).origin;
  }

  /**
   * Builds a script of `pages/` as the application is built, and returns the address of a page that runs it. The page
   * has the application's styles and an empty `#root`.
   */
  async function serve_page(script: string): Promise<string> {
    const outDir = new_folder();
    const input = join(ROOT, 'e2e/bench/pages', script);
    const output = { entryFileNames: 'page.js', assetFileNames: '[name][extname]' };
    await build({
      configFile: join(ROOT, 'vite.config.ts'),
      root: join(ROOT, 'renderer'),
      logLevel: 'error',
      plugins: [with_styles(input)],
      build: { outDir, cssCodeSplit: false, rolldownOptions: { input, output } },
    });
    writeFileSync(join(outDir, 'index.html'), PAGE);
    const server = await preview({ configFile: false, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
    at_the_end(() => server.close());
    return `http://127.0.0.1:${Object(server.httpServer.address()).port}/`;
  }

  async function close(): Promise<void> {
    const end = endings.pop();
    if (!end) return;
    // An ending that fails must not leave the others undone.
    try {
      await end();
    } finally {
      await close();
    }
  }

  return { new_folder, new_data_folder, new_page, start_back_end, start_filled_firm, serve_page, at_the_end, close };
}

const PAGE = `<!doctype html>
<html lang="fr" data-density="compact" data-ramp="galet" data-accent="blue">
<meta charset="utf-8"><link rel="stylesheet" href="style.css">
<div id="root"></div><script type="module" src="page.js"></script>`;

function with_styles(entry: string): Plugin {
  const styles = join(ROOT, 'renderer/ui/tokens.css');
  return {
    name: 'with-styles',
    transform: (code, id) => (id === entry ? `import ${JSON.stringify(styles)};${code}` : undefined),
  };
}
