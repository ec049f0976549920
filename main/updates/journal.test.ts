/*
 * Checks the update log against real files in a temporary folder: how a message becomes one line,
 * when the file is rotated, and that failures stay silent. The folder is shared by the tests and
 * removed after the last one.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { ligne_journal, open_journal, TAILLE_MAX_JOURNAL_OCTETS } from './journal.ts';

const folder = mkdtempSync(join(tmpdir(), 'zelu-journal-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * `JSON.stringify` throws on a cycle, so this value takes the `String()` fallback.
 */
const circular: Record<string, unknown> = {};
circular.self = circular;

test.each([
  [' deux\r\n\tlignes ', 'deux lignes'],
  [new TypeError('raté\nencore'), 'TypeError: raté encore'],
  [{ a: [1] }, '{"a":[1]}'],
  [undefined, 'undefined'],
  [circular, '[object Object]'],
  ['m'.repeat(2500), 'm'.repeat(2000)],
])('a message takes one line (%#)', (message, text) => {
  const noon = new Date(Date.UTC(2025, 0, 2, 12, 0, 0, 7));
  expect(ligne_journal('warn', message, noon)).toBe(`2025-01-02T12:00:00.007Z [warn] ${text}\n`);
});

test('a log file over its size limit is rotated, and stays readable beside the new one', async () => {
  const logs = join(folder, 'absent', 'journaux');
  const file = join(logs, 'mises-a-jour.log');
  const journaliser = open_journal(logs);
  await journaliser('info', 'premier');
  // Exactly at the limit, which doesn't rotate yet: the next line is still appended here and takes
  // the file past it.
  writeFileSync(file, 'x'.repeat(TAILLE_MAX_JOURNAL_OCTETS));
  await journaliser('info', 'à la limite');
  expect(existsSync(`${file}.1`)).toBe(false);

  // Both calls find the file too long; only one may rotate it.
  await Promise.all([journaliser('info', 'un'), journaliser('error', 'deux')]);
  expect(readFileSync(`${file}.1`, 'utf8')).toMatch(/^x+.* \[info\] à la limite\n$/);
  expect(readFileSync(file, 'utf8')).toMatch(/^\S+ \[info\] un\n\S+ \[error\] deux\n$/);
});

test('a log file that cannot be written causes no error', async () => {
  writeFileSync(join(folder, 'fichier'), '');
  const journaliser = open_journal(join(folder, 'fichier'));
  await expect(journaliser('info', 'perdu')).resolves.toBeUndefined();
  // This object has a cycle and no prototype, so JSON and `String()` both throw; the error must
  // stay inside the queued write.
  await expect(journaliser('info', Object.assign(Object.create(null), { circular }))).resolves.toBeUndefined();
});
