/*
 * Pins down the pure rules that decide whether updates run and which texts may reach a page.
 * Tables feed one input per row to a function of policy.ts and compare the whole result, so a
 * changed limit or message shows up as a failing row. The functions share no state, so the rows
 * don't depend on their order.
 */
import { expect, test } from 'vitest';
import {
  etat_annoncable,
  note_annoncable,
  notes_annoncables,
  politique_mises_a_jour,
  version_annoncable,
} from './policy.ts';

test.each([
  [false, 'win32', null, 'application non packagée (développement)'],
  [true, 'darwin', null, 'aucun canal de mise à jour pour la plateforme darwin'],
  [true, 'linux', null, 'paquet Linux absent ou inconnu (attendu deb ou rpm)'],
  [true, 'linux', 'pacman', 'paquet Linux absent ou inconnu (attendu deb ou rpm)'],
  [true, 'linux', 'rpm', undefined],
  [true, 'win32', null, undefined],
])('packaged %j on %s from %j: inactive because %j', (est_packagee, plateforme, type_paquet, motif) => {
  const expected = motif === undefined ? { actif: true } : { actif: false, motif };
  expect(politique_mises_a_jour({ est_packagee, plateforme, type_paquet })).toEqual(expected);
});

// A suffix may hold 40 characters, not 41. The trailing newline is refused because $ without the m
// flag matches only at the very end.
test.each([
  ['0.2.41', true],
  [`1.0.0-${'b'.repeat(40)}`, true],
  [`1.0.0-${'b'.repeat(41)}`, false],
  ['v1.0.0', false],
  ['1.0', false],
  ['10000.0.0', false],
  ['1.0.0\n', false],
  [7, false],
])('version %j is shown: %s', (version, is_shown) => {
  expect(version_annoncable(version)).toBe(is_shown ? version : null);
});

// One bullet is removed, and only when whitespace follows it, so '-5 %' keeps its minus. A '<'
// counts as markup only before a letter, '/', '!' or '?'.
test.each([
  ['  •  Recherche\tplus   rapide \u0000', 'Recherche plus rapide'],
  ['* *gras*', '*gras*'],
  ['-5 %', '-5 %'],
  ['a < b et 1 <2', 'a < b et 1 <2'],
  ['<script>x', null],
  ['fin</B>', null],
  ['<!-- caché -->', null],
  [' \u0007 ', null],
  [{ note: 'x' }, null],
  ['n'.repeat(300), 'n'.repeat(280)],
])('the note %j is shown as %j', (line, note) => expect(note_annoncable(line)).toBe(note));

test('notes come from a text or a list, ten at most, and only its beginning is read', () => {
  const fifteen = Array.from({ length: 15 }, (_, index) => `- ${index}`);
  expect(notes_annoncables(fifteen.join('\r\n'))).toEqual(['0', '1', '2', '3', '4', '5', '6', '7', '8', '9']);
  // The 20,000 line breaks use up the whole text allowance, so the words after them are cut off.
  expect(notes_annoncables(`${'\n'.repeat(20_000)}trop loin`)).toEqual([]);
  // Lists are cut to 4 × 10 = 40 entries before filtering: entry 40 is read, entry 41 is not.
  const late = [...Array(39).fill(null), 'la quarantième', 'trop loin'];
  expect(notes_annoncables(late)).toEqual(['la quarantième']);
  expect(notes_annoncables({ 0: 'a' })).toEqual([]);
});

test.each([
  [{ etat: 'installation' }, true],
  [{ etat: 'echec', motif: 'occupe' }, true],
  [{ etat: 'installation', motif: 'echec' }, false],
  [{ etat: 'echec' }, false],
  [{ etat: 'echec', motif: 'autre' }, false],
  [{ etat: 'echec', motif: 'echec', detail: '' }, false],
  [null, false],
])('pages are told the state %j: %s', (state, is_told) =>
  expect(etat_annoncable(state)).toEqual(is_told ? state : null),
);
