/*
 * Runs the update service against a simulated desktop, with a temporary folder standing for its
 * logs, resources and temporary files. The tests start the service, then publish updates, reload
 * pages, click install or report failures through that desktop. They judge the outcome by the
 * calls recorded in done, the messages pages received and the lines of the journal file. Platforms
 * are forced by overriding plateforme, so both branches run on any system.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { open_desktop } from './desktop-for-tests.ts';
import { demarrer_mises_a_jour } from './service.ts';
import { THIS_SYSTEM } from './system.ts';

const ONE_HOUR_MS = 3_600_000;
const WINDOWS = { ...THIS_SYSTEM, plateforme: 'win32' };
const LINUX = { ...THIS_SYSTEM, plateforme: 'linux' };

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelu-mises-a-jour-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const open = (is_packaged?: boolean) =>
  open_desktop({ logs: folder, resources: folder, temporary: folder }, is_packaged);

/** The log lines, without timestamps. */
const journal = () =>
  readFileSync(join(folder, 'mises-a-jour.log'), 'utf8')
    .split('\n')
    .map((line) => line.slice(line.indexOf(' ') + 1))
    .filter((line) => line !== '');

// The service is started twice on the same host; counts that rise by one show that the second
// start adds no timers.
test('checks fall 15 s and every full hour after the start, until an update is announced', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  try {
    const { host, done, publish } = open();
    await demarrer_mises_a_jour(host, WINDOWS);
    await demarrer_mises_a_jour(host, WINDOWS);
    const checks_after = async (ms: number) => {
      await vi.advanceTimersByTimeAsync(ms);
      return done.length;
    };
    expect(await checks_after(14_999)).toBe(0);
    expect(await checks_after(1)).toBe(1);
    // 15,000 + 3,600,000 − 15,001 = 3,599,999 ms since the start, one short of the hourly check.
    // The hour runs from the start, not from the first check.
    expect(await checks_after(ONE_HOUR_MS - 15_001)).toBe(1);
    expect(await checks_after(1)).toBe(2);
    publish({ version: '1.0.0' });
    // The hourly timer goes on firing, but it no longer asks for a check once an update is
    // announced.
    expect(await checks_after(3 * ONE_HOUR_MS)).toBe(2);
  } finally {
    vi.useRealTimers();
  }
});

test('every page learns of the update each time it has loaded', async () => {
  const { host, first_page, open_window, publish } = open();
  await demarrer_mises_a_jour(host, WINDOWS);
  first_page.load_again();
  expect(first_page.received).toEqual([]);

  const announcement = ['updates:ready', { version: '1.2.0', notes: ['Une note'] }];
  publish({ version: '1.2.0', release_notes: '- Une note' });
  first_page.load_again();
  const later_page = open_window();
  // A new window gets the announcement when its page has loaded, not when it opens.
  expect(later_page.received).toEqual([]);
  later_page.load_again();
  // Same version as the one announced, so neither its notes nor a second message go out.
  publish({ version: '1.2.0', release_notes: 'la même version' });
  expect(first_page.received).toEqual([announcement, announcement]);
  expect(later_page.received).toEqual([announcement]);

  // This text doesn't match the version pattern and becomes null, which differs from '1.2.0', so
  // it is announced as a new update.
  publish({ version: 'sans nom' });
  expect(later_page.received.at(-1)).toEqual(['updates:ready', { version: null, notes: [] }]);
});

test('a page installs a downloaded update once, and again after a failure', async () => {
  const { host, done, publish, fail, click_install } = open();
  await demarrer_mises_a_jour(host, WINDOWS);
  click_install();
  publish({ version: '1.0.0' });
  click_install('https://ailleurs.example/');
  click_install();
  click_install();
  // Polled because the service awaits its journal before it calls quit and install.
  await expect.poll(() => done).toEqual(['quit and install']);
  // The reported error clears the mark of a running installation, so the next click is accepted.
  fail(new Error('fichier verrouillé'));
  click_install();
  await expect.poll(() => done).toEqual(['quit and install', 'quit and install']);

  const installing = "[info] installation demandée depuis l'application : zelu se ferme, s'installe et se relance";
  expect(journal()).toEqual([
    '[warn] installation demandée sans mise à jour téléchargée : ignorée',
    "[info] version 1.0.0 prête, annoncée dans l'application (installation au clic ou à la fermeture)",
    "[warn] demande d'installation hors fenêtre de zelu : ignorée",
    installing,
    '[warn] installation déjà lancée : demande ignorée',
    '[error] Error: fichier verrouillé',
    installing,
  ]);
});

test.each([
  ['a development run', false, 'deb', 'application non packagée (développement)'],
  ['a copy that no package installed', true, undefined, 'paquet Linux absent ou inconnu (attendu deb ou rpm)'],
  ['an endless type', true, `deb${'b'.repeat(14)}`, 'paquet Linux absent ou inconnu (attendu deb ou rpm)'],
  ['a Debian package', true, ' deb\n', undefined],
])('on Linux, %s', async (_case, is_packaged, type, reason) => {
  // A type of 3 + 14 = 17 characters passes the limit of 16 and counts as unknown. Without a type
  // no file is written, and the failed read is treated the same way.
  if (type) writeFileSync(join(folder, 'package-type'), type);
  const { host, first_page, publish, click_install } = open(is_packaged);
  await demarrer_mises_a_jour(host, LINUX);
  publish({ version: '1.0.0' });
  expect(first_page.received).toHaveLength(reason ? 0 : 1);
  if (!reason) return;
  // An inactive service listens to no messages, so this click adds no line to the journal.
  click_install();
  expect(journal()).toEqual([`[info] mises à jour inactives : ${reason}`]);
});
