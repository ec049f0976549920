/*
 * Starts the real window process on a page from a small local server, and checks what the page can
 * and can't do through its bridge. The page keeps asking the server for work: a function is queued
 * as source text, evaluated in the page, and its outcome is matched to a promise by number. Shell
 * scripts placed first on the PATH stand for the system's browser and folder chooser. The tests
 * share one process and depend on their order, because pages are found by the position of their
 * load and the last test ends the process.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { open_window } from '../browser.ts';

const ROOT = fileURLToPath(new URL('../../', import.meta.url));
/** The window's process and its browser start in seconds, but not beside all the other journeys. */
const TIMEOUT_MS = 120_000;
/**
 * The page's script needs eval to run what it is sent. Frames may come from anywhere, so that a
 * foreign one does load and its refusal is the host's doing, not the policy's.
 */
const POLICY = "default-src 'self'; script-src 'self' 'unsafe-eval'; frame-src *; connect-src 'self'";

/** A page that does what the test sends it. */
const PAGE_SCRIPT = `
  const channel = crypto.randomUUID();
  (async () => {
    for (;;) {
      const { id, code } = await (await fetch('/next?page=' + channel)).json();
      const answer = { id };
      try { answer.value = await eval(code); } catch (error) { answer.error = error.message; }
      await fetch('/answer', { method: 'POST', body: JSON.stringify(answer) });
    }
  })();`;
/** Frames don't get the bridge, but the browser driver leaves its own binding in each of them. */
const FOREIGN_FRAME_SCRIPT = `
  const tell = (text) => parent.postMessage(text, '*');
  const call = { kind: 'request', id: 'x', channel: 'import:read', values: ['/etc/passwd'] };
  if (window.messageBridge || window.__zelu_host) tell('has a bridge');
  else window.__playwright__binding__controller__.callBinding('__zelu_host', call)
    .then(() => tell('answered'), (error) => tell('refused: ' + error.message));`;

/** A one-page PDF whose left half links to a web site, and its right half to another page of our own origin. */
const pdf_with_links = () => `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 600 600] /Annots [4 0 R 5 0 R] >> endobj
4 0 obj << /Type /Annot /Subtype /Link /Rect [0 0 300 600] /A << /S /URI /URI (https://exemple.fr/acte) >> >> endobj
5 0 obj << /Type /Annot /Subtype /Link /Rect [300 0 600 600] /A << /S /URI /URI (${origin}/trap) >> >> endobj
trailer << /Root 1 0 R >>`;

/**
 * The code is the source of one expression, and the id pairs it with its answer.
 */
type Command = { id: number; code: string };
/**
 * A missing error means success. The value is missing too when the function returned undefined,
 * which JSON drops.
 */
type Answer = { id: number; value?: unknown; error?: string };

/** One loaded page of the application, as the test reaches it. */
class RemotePage {
  /**
   * Commands wait here, oldest first, while the page is still busy with an earlier one.
   */
  #commands: Command[] = [];
  /**
   * Answers the request that the page holds open; undefined while the page has none waiting.
   */
  #deliver: ((command: Command) => void) | undefined;

  /** Runs a function in the page and gives what it returns. */
  run<A extends unknown[], R>(action: (...values: A) => R, ...values: A): Promise<Awaited<R>> {
    const id = ++last_command;
    // The function travels as text, so it can't use variables from around it, and its arguments
    // must survive JSON. For example, run((a) => a + 1, 2) sends ((a) => a + 1)(...[2]).
    this.#commands.push({ id, code: `(${action})(...${JSON.stringify(values)})` });
    this.#flush();
    // Registering after the flush loses nothing: the answer comes in by a later request, which
    // can't be handled before this method has returned.
    return new Promise((resolve, reject) => {
      answers.set(id, ({ value, error }) =>
        error === undefined ? resolve(value as Awaited<R>) : reject(new Error(error)),
      );
    });
  }

  /**
   * Called when the page asks for work. With an empty queue the request stays open until run adds
   * a command.
   */
  next(deliver: (command: Command) => void): void {
    this.#deliver = deliver;
    this.#flush();
  }

  #flush(): void {
    // A command leaves the queue only if a request is there to carry it, so none is lost in
    // between.
    const command = this.#deliver && this.#commands.shift();
    if (!command) return;
    this.#deliver?.(command);
    // An HTTP response can be sent once; the next command has to wait for the page's next request.
    this.#deliver = undefined;
  }
}

/**
 * Handlers by command number. One counter serves all pages, so a number can't mean two commands.
 */
const answers = new Map<number, (answer: Answer) => void>();
/**
 * Pages by the random name that a load gives itself. A reload therefore adds an entry, and the map
 * keeps the order in which they came, on which loaded_page relies.
 */
const pages = new Map<string, RemotePage>();
let last_command = 0;
/**
 * Loads of the address that the PDF's right half links to, whichever window they come from.
 */
let trap_visits = 0;

let folder: string;
let server: Server;
let origin: string;
let zelu: ChildProcess;

// The order matters: the process gets the server's address in its environment, and it must find
// the replaced programs from its start.
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zelu-window-'));
  server = await serve_test_page();
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Fake system programs: a browser that records its URL, and a folder chooser with a fixed answer.
  for (const browser of ['xdg-open', 'open']) write_program(browser, `printf '%s\\n' "$1" >> ${folder}/opened`);
  for (const chooser of ['zenity', 'osascript']) write_program(chooser, `cat ${folder}/choice`);
  // Created empty, so that the addresses can be read before a first one is recorded.
  writeFileSync(join(folder, 'opened'), '');
  zelu = start_zelu('inherit');
});

afterAll(async () => {
  // Both are null only while the process runs. Waiting for the exit of one that has already ended
  // would hang.
  if (zelu.exitCode === null && zelu.signalCode === null) {
    zelu.kill();
    await once(zelu, 'exit');
  }
  // Pages leave requests for work open, and close alone would wait for them to end.
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

function write_program(name: string, script: string): void {
  const file = join(folder, 'bin', name);
  mkdirSync(join(folder, 'bin'), { recursive: true });
  writeFileSync(file, `#!/bin/sh\n${script}\n`);
  // Without the execute bit the search along the PATH would pass over the script and could reach a
  // real program.
  chmodSync(file, 0o755);
}

/**
 * Both starts use the same data folder, which is what makes the second one clash with the first.
 * With 'pipe' the caller can read what the process writes to standard error.
 */
function start_zelu(errors: 'inherit' | 'pipe'): ChildProcess {
  return spawn(process.execPath, ['--import', 'tsx', 'main/host/chromium/start.ts'], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', errors],
    env: {
      ...process.env,
      PATH: `${join(folder, 'bin')}${delimiter}${process.env.PATH}`,
      ZELU_PAGE_URL: `${origin}/app/`,
      ZELU_DATA: join(folder, 'data'),
      ZELU_HEADLESS: '1',
    },
  });
}

async function serve_test_page(): Promise<Server> {
  const created = createServer(async (request, response) => {
    const url = new URL(request.url ?? '/', 'http://127.0.0.1');
    const send = (type: string, body: string) => response.writeHead(200, { 'Content-Type': type }).end(body);
    switch (url.pathname) {
      case '/app/':
        response.setHeader('Content-Security-Policy', POLICY);
        send('text/html', '<!doctype html><html lang="fr"><title>zelu</title><script src="/page.js"></script>');
        return;
      case '/page.js':
        send('text/javascript', PAGE_SCRIPT);
        return;
      case '/foreign':
        send('text/html', `<!doctype html><script>${FOREIGN_FRAME_SCRIPT}</script>`);
        return;
      case '/reader':
        send(
          'text/html',
          '<!doctype html><title>lecture</title><iframe src="/acte.pdf#toolbar=0" width="600" height="600">',
        );
        return;
      case '/acte.pdf':
        send('application/pdf', pdf_with_links());
        return;
      case '/trap':
        trap_visits += 1;
        send('text/html', '<!doctype html><title>piège</title>');
        return;
      case '/next': {
        const name = url.searchParams.get('page') ?? '';
        const page = pages.get(name) ?? new RemotePage();
        pages.set(name, page);
        // The response isn't sent here but when a command is ready, so the page waits without
        // asking again and again.
        page.next((command) => send('application/json', JSON.stringify(command)));
        return;
      }
      case '/answer': {
        let text = '';
        for await (const chunk of request) text += chunk;
        const answer: Answer = JSON.parse(text);
        answers.get(answer.id)?.(answer);
        // The page's script awaits this reply before it asks for its next command.
        send('text/plain', '');
        return;
      }
      default:
        response.writeHead(404).end();
    }
  });
  // Port 0 lets the system pick a free one, which the setup then reads back.
  await new Promise<void>((resolve) => created.listen(0, '127.0.0.1', resolve));
  return created;
}

/** The page loaded as the nth since the start. */
async function loaded_page(position: number): Promise<RemotePage> {
  // The failure throws, which makes waitFor try again until the page has loaded or the time is up.
  // Positions start at 0.
  return vi.waitFor(() => [...pages.values()][position] ?? expect.fail(`no page ${position}`), TIMEOUT_MS);
}

/** Addresses that were opened in the system's browser. */
function opened_addresses(): string[] {
  return readFileSync(join(folder, 'opened'), 'utf8').split('\n').filter(Boolean);
}

test('a page finds its bridge and drives its window', async () => {
  const page = await loaded_page(0);
  expect(
    await page.run(() =>
      Object.keys(window).filter((name) => /Bridge$|^secureCache|^importFichiers|^misesAJour|zelu/.test(name)),
    ),
  ).toEqual(['messageBridge', 'secureCache', 'importFichiers', 'misesAJour']);
  expect(await page.run(() => window.secureCache?.isAvailable())).toBe(false);
  await expect(page.run(() => window.secureCache?.encrypt('secret'))).rejects.toThrow(
    /^secure-cache: chiffrement indisponible$/,
  );
  expect(await page.run(() => window.importFichiers?.nomLong(new File(['a'], 'RAPPOR~1.DOC')))).toBeNull();

  const next_state = (channel: 'window:request-state' | 'window:toggle-maximize') =>
    page.run((sent) => {
      const bridge = window.messageBridge;
      return new Promise((resolve) => {
        // The listener is in place before the message goes out, so a quick reply isn't missed, and
        // it removes itself after the first one.
        const stop = bridge?.on('window:maximize-changed', (_event, maximized) => {
          stop?.();
          resolve(maximized);
        });
        bridge?.send(sent);
      });
    }, channel);
  expect(await next_state('window:request-state')).toBe(false);
  expect(await next_state('window:toggle-maximize')).toBe(true);
  expect(await next_state('window:request-state')).toBe(true);
  // The second toggle also gives the window its first size back for the tests that follow.
  expect(await next_state('window:toggle-maximize')).toBe(false);
});

test('a notification carries its document back when it is clicked', async () => {
  const page = await loaded_page(0);
  const seen = await page.run(() => {
    const bridge = window.messageBridge;
    return new Promise((resolve) => {
      let shown: unknown;
      // The replacement records what would be shown and clicks itself, so no real notification or
      // permission is needed.
      window.Notification = class extends EventTarget {
        onclick: (() => void) | null = null;
        constructor(title: string, { body }: NotificationOptions = {}) {
          super();
          shown = { title: title.length, body };
          // The click is put off because onclick can be assigned only after the constructor has
          // returned.
          setTimeout(() => this.onclick?.());
        }
      } as unknown as typeof Notification;
      bridge?.on('notify:activate', (_event, payload) => resolve({ shown, payload }));
      bridge?.send('notify:show', { title: 'x'.repeat(201), body: 'Terminé', document_id: 'd-1' });
    });
  });
  // A title of 201 characters is cut to 200. The document's id isn't part of what is shown, but
  // must come back with the click.
  expect(seen).toEqual({ shown: { title: 200, body: 'Terminé' }, payload: { document_id: 'd-1' } });
});

test('the page stays in its window, and only secure addresses and the mail box reach the browser', async () => {
  const page = await loaded_page(0);
  await page.run((own) => {
    const follow = (address: string, target = '') => {
      const link = Object.assign(document.createElement('a'), { href: address, target });
      document.body.append(link);
      link.click();
    };
    follow('https://exemple.fr/lien');
    follow('https://exemple.fr/onglet', '_blank');
    window.open('https://exemple.fr/fenetre');
    window.open('http://exemple.fr/clair', '_blank');
    follow('http://127.0.0.1:54321/courrier', '_blank');
    follow('http://127.0.0.1:54321/autre', '_blank');
    follow('mailto:greffe@exemple.fr');
    // Navigation comes last: if it weren't stopped, the page would be gone before it had tried the
    // other addresses.
    location.href = `${own}/foreign`;
  }, origin);
  await vi.waitFor(() => expect(opened_addresses()).toHaveLength(4), TIMEOUT_MS);
  // Of the seven links and windows tried, four get through: three https addresses and /courrier on
  // the local port. Plain http elsewhere, another path on that port and mailto: don't. The list is
  // sorted because the programs may write in another order.
  expect(opened_addresses().sort()).toEqual([
    'http://127.0.0.1:54321/courrier',
    ...['fenetre', 'lien', 'onglet'].map((name) => `https://exemple.fr/${name}`),
  ]);
  expect(await page.run(() => location.pathname)).toBe('/app/');
  // A page that had left and come back would have registered a second time.
  expect(pages.size).toBe(1);
});

test('a frame of another origin has no bridge and is refused', async () => {
  const page = await loaded_page(0);
  const told = await page.run(
    (address) => {
      const frame = Object.assign(document.createElement('iframe'), { src: address });
      document.body.append(frame);
      return new Promise((resolve) => {
        window.addEventListener('message', ({ data }) => resolve(data), { once: true });
      });
    },
    `${origin.replace('127.0.0.1', 'localhost')}/foreign`,
  );
  // The frame did reach the driver's binding, as it tells of a refusal; the messages for a bridge
  // or an answer would not match.
  expect(told).toMatch(/^refused: .*Appel refusé/);
});

test('a link in a PDF document reaches the browser, and loads nothing in this window or another', async () => {
  // This window is started from the test's own process, which needs the replaced browser program
  // on its PATH as well.
  vi.stubEnv('PATH', `${join(folder, 'bin')}${delimiter}${process.env.PATH}`);
  const [page] = (await open_window(join(folder, 'reader'), `${origin}/reader`)).pages();
  const site_visits = () => opened_addresses().filter((address) => address === 'https://exemple.fr/acte').length;
  // The default is evaluated at the call, so it holds the count before the first click. Clicks are
  // repeated until the PDF viewer reacts and may record more than one visit, hence "greater than".
  const follow_site_link = (known = site_visits()) =>
    vi.waitFor(
      async () => {
        await page?.mouse.click(150, 300);
        expect(site_visits()).toBeGreaterThan(known);
      },
      { timeout: TIMEOUT_MS, interval: 300 },
    );
  await follow_site_link();
  // The wait begins before the click, or the new page could open unnoticed.
  const popup = page?.context().waitForEvent('page');
  await page?.mouse.click(450, 300, { button: 'middle' });
  await popup;
  await page?.mouse.click(450, 300);
  // Following the site link again shows that the document is still in place after the click on the
  // right half, and gives a load of the trap time to be counted.
  await follow_site_link();
  expect([await page?.evaluate(() => document.title), trap_visits]).toEqual(['lecture', 0]);
  await page?.context().close();
  vi.unstubAllEnvs();
});

test('files are read from chosen folders and from nowhere else', async () => {
  const chosen = join(folder, 'Dossier été');
  const outside = join(folder, 'secret.txt');
  mkdirSync(join(chosen, 'pièces'), { recursive: true });
  writeFileSync(outside, 'secret');
  writeFileSync(join(chosen, 'pièces', 'acte.txt'), 'Acte authentique');
  writeFileSync(join(chosen, 'limite.bin'), '');
  // Extends the empty file to 25,000,000 bytes without having to write them.
  truncateSync(join(chosen, 'limite.bin'), 25_000_000);
  symlinkSync(outside, join(chosen, 'lien.txt'));
  // This link leads to the folder that contains the chosen one, so following it would list outside
  // files and come round to itself.
  symlinkSync(folder, join(chosen, 'ailleurs'));
  // Opening a named pipe to read it normally blocks until something writes to it, so a careless
  // read would hang.
  execFileSync('mkfifo', [join(chosen, 'tube')]);
  writeFileSync(join(folder, 'choice'), `${chosen}\n`);

  const page = await loaded_page(0);
  const choice = await page.run(() => window.importFichiers?.choisir('dossier'));
  expect(choice).toMatchObject({ annule: false, plafond_atteint: false });
  // Links to files and the pipe are listed with a size, 6 being the length of "secret", though
  // reading them is refused below. Nothing appears from the linked folder.
  expect(choice?.entrees.map(({ nom, taille }) => `${nom} ${taille}`).sort()).toEqual([
    'acte.txt 16',
    'lien.txt 6',
    'limite.bin 25000000',
    'tube 0',
  ]);

  const read = (path: string, from = page) => from.run((chemin) => window.importFichiers?.lire(chemin), path);
  expect(await read(join(chosen, 'pièces', 'acte.txt'))).toEqual({
    base64: Buffer.from('Acte authentique').toString('base64'),
  });
  // Only the length is sent back, which keeps the answer small: 25,000,000 / 3 rounds up to
  // 8,333,334 groups of 4, or 33,333,336 characters.
  expect(
    await page.run(
      async (chemin) => (await window.importFichiers?.lire(chemin))?.base64.length,
      join(chosen, 'limite.bin'),
    ),
  ).toBe(Math.ceil(25_000_000 / 3) * 4);
  // The link lies in the chosen folder but leads out of it, so it is the place it leads to that
  // must count.
  for (const path of [outside, join(chosen, '..', 'secret.txt'), join(chosen, 'lien.txt'), '/etc/passwd']) {
    await expect(read(path)).rejects.toThrow(/^import:lire — chemin HORS des dossiers choisis/);
  }
  await expect(read(join(chosen, 'tube'))).rejects.toThrow(/^import:lire — fichier illisible$/);
  await expect(read(chosen)).rejects.toThrow(/^import:lire — un dossier ne se lit pas$/);

  await page.run(() => window.messageBridge?.send('window:new'));
  const second = await loaded_page(1);
  // A choice made in one window gives no access to another.
  await expect(read(join(chosen, 'pièces', 'acte.txt'), second)).rejects.toThrow(/HORS des dossiers/);
  // The reload is put off so that the page can still post its answer. The same window then comes
  // back as page 2 and keeps its chosen folders.
  await page.run(() => void setTimeout(() => location.reload()));
  const reloaded = await loaded_page(2);
  expect(await read(join(chosen, 'pièces', 'acte.txt'), reloaded)).toHaveProperty('base64');
});

test('a search-console sign-in comes back through the loopback address', async () => {
  // Page 1 is the second window, opened by the test before this one.
  const page = await loaded_page(1);
  const sign_in = (auth_endpoint: string) =>
    page.run(
      (endpoint) =>
        window.messageBridge?.invoke('gsc-oauth:authorize', {
          client_id: 'client',
          scope: 'lire',
          auth_endpoint: endpoint,
        }),
      auth_endpoint,
    );
  await expect(sign_in('')).rejects.toThrow(/^gsc-oauth: configuration OAuth invalide$/);
  await expect(sign_in('https://exemple.fr/auth')).rejects.toThrow(/^oauth_untrusted_auth_endpoint$/);

  // Not awaited yet: the promise settles once the loopback address has been called, further down.
  const result = sign_in('https://accounts.google.com/o/oauth2/v2/auth');
  const address = await vi.waitFor(
    () => new URL(opened_addresses().find((opened) => opened.includes('accounts.')) ?? ''),
    TIMEOUT_MS,
  );
  const redirect_uri = address.searchParams.get('redirect_uri') ?? '';
  // Plays the browser's part after the sign-in: it returns to the loopback address with a code and
  // the state taken from the request.
  const answer = await fetch(`${redirect_uri}?code=abc&state=${address.searchParams.get('state')}`);
  expect(await answer.text()).toContain('Search Console connecté ✓');
  expect(await result).toEqual({ code: 'abc', code_verifier: expect.stringMatching(/^[\w-]{43}$/), redirect_uri });
});

test('a second start on the same data says why it ends, the last closed window ends the first', async () => {
  const other = start_zelu('pipe');
  const said: string[] = [];
  other.stderr?.setEncoding('utf8').on('data', (text) => said.push(text));
  expect(await once(other, 'exit')).toEqual([1, null]);
  expect(said.join('')).toBe('zelu est déjà ouvert.\n');

  // Listening starts before the windows are closed, so that the exit can't be missed.
  const ended = once(zelu, 'exit');
  // These are the two windows still open: page 0 was replaced by page 2 when it was reloaded.
  for (const position of [1, 2]) {
    const page = await loaded_page(position);
    // The page may be gone before it answers.
    void page.run(() => void setTimeout(() => window.messageBridge?.send('window:close')));
  }
  expect(await ended).toEqual([0, null]);
});
