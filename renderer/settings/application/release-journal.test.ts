import { expect, test } from 'vitest';
import { parse_release_journal, RELEASE_JOURNAL } from './release-journal.ts';

const entry = (version: string, notes = ['Une note.']) => ({ version, date: '2026-11-21', notes });

test('the journal of the application is valid and begins with the running version', () => {
  expect(parse_release_journal(RELEASE_JOURNAL)?.[0]?.version).toBe(__APP_VERSION__);
});

test('versions are ordered as numbers, and notes are trimmed before they are measured', () => {
  const long = 'a'.repeat(280);
  expect(parse_release_journal([entry('0.10.0', [` ${long}\n`]), entry('0.9.9', ['1 < 2'])])).toEqual([
    entry('0.10.0', [long]),
    entry('0.9.9', ['1 < 2']),
  ]);
});

test.each([
  ['no list', null],
  ['no entry', []],
  ['a version twice', [entry('1.0.0'), entry('1.0.0')]],
  ['ascending versions', [entry('1.0.0'), entry('1.0.1')]],
  ['a fourth component', [entry('1.0.0.1')]],
  ['an unknown key', [{ ...entry('1.0.0'), title: '' }]],
  ['no note', [entry('1.0.0', [])]],
  ['eleven notes', [entry('1.0.0', Array(11).fill('a'))]],
  ['a long note', [entry('1.0.1'), entry('1.0.0', ['a'.repeat(281)])]],
  ['markup', [entry('1.0.0', ['un <B>mot'])]],
  ['a line break', [entry('1.0.0', ['un\nmot'])]],
])('a journal with %s is rejected whole', (_name, journal) => expect(parse_release_journal(journal)).toBeNull());
