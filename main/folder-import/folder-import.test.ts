/*
 * Tests the folder walk, the confinement rule, the file read and the long-name lookup. Apart from
 * the read, these take their system operations or separator as arguments, so folders held in
 * memory and Windows paths work on any platform. The read test needs real files and a real link,
 * and removes them afterwards.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { chemin_autorise, decider_lecture } from './confinement.ts';
import { decider_nom_long } from './long-name.ts';
import { read_whole } from './read-file.ts';
import { collecter_entrees, type ListedEntry, type WalkOperations } from './walk.ts';

/** Folders by their path; what isn't listed is empty. */
function disk(folders: Record<string, (string | ListedEntry)[]>): WalkOperations {
  // A bare string is short for a file of one byte.
  const as_file = (entry: string | ListedEntry) =>
    typeof entry === 'string' ? { nom: entry, repertoire: false, taille: 1 } : entry;
  return {
    lister: async (chemin) => (folders[chemin] ?? []).map(as_file),
    // Keys of `folders` have to be spelled with this slash, or the folder counts as empty.
    joindre: (chemin, nom) => `${chemin}/${nom}`,
  };
}
const folder = (nom: string): ListedEntry => ({ nom, repertoire: true, taille: 0 });

test('the walk reports the count bound as soon as one more entry of any kind is met', async () => {
  // Three files fill a bound of 3 exactly. The folder `a` isn't counted, and the flag is set only
  // when a further entry turns up.
  const full = { '/r': [folder('a')], '/r/a': ['1', '2', '3'] };
  const bounds = { entrees_max: 3 };
  expect(await collecter_entrees('/r', disk(full), bounds)).toMatchObject({ plafond_atteint: false });
  // `vide` is met with three files already listed, and the bound is checked before the kind of
  // entry, so even an empty folder sets the flag.
  const more = await collecter_entrees('/r', disk({ ...full, '/r': [folder('a'), folder('vide')] }), bounds);
  expect(more.plafond_atteint).toBe(true);
  expect(more.entrees.map(({ chemin }) => chemin)).toEqual(['/r/a/1', '/r/a/2', '/r/a/3']);
});

test('the walk leaves out what lies too deep and goes on beside it', async () => {
  // `/r` is level 1, `/r/a` level 2 and `/r/a/b` level 3, so `2` is left out while `z`, listed
  // after `a`, is still reached.
  const folders = { '/r': [folder('a'), 'z'], '/r/a': ['1', folder('b')], '/r/a/b': ['2'] };
  const { entrees, plafond_atteint } = await collecter_entrees('/r', disk(folders), { profondeur_max: 2 });
  expect(entrees.map(({ nom }) => nom)).toEqual(['1', 'z']);
  expect(plafond_atteint).toBe(true);
});

test.each([
  ['/data/dossier/a.pdf', ['/data/dossier'], '/', true],
  ['/data/dossier', ['/data/dossier'], '/', true],
  ['/data/dossier2/a.pdf', ['/data/dossier'], '/', false],
  ['/data/Dossier/a.pdf', ['/data/dossier'], '/', false],
  ['/data/dossier/../b.pdf', ['/data/dossier'], '/', false],
  ['/a.pdf', ['/'], '/', true],
  ['D:\\a.pdf', ['C:\\', 'D:\\'], '\\', true],
  ['/a.pdf', [''], '/', false],
  ['/a.pdf', [], '/', false],
])('%s inside %j: %#', (path, roots, separator, allowed) => {
  // `/data/dossier2` fails because the root is compared with a separator added, while `/` and
  // `D:\` already end with one and don't get a second.
  expect(chemin_autorise(path, roots, separator)).toBe(allowed);
});

test('on Windows, no other machine is asked for a path outside the chosen folders', async () => {
  const asked: string[] = [];
  const operations = {
    resoudre: async (path: string) => {
      asked.push(path);
      return path;
    },
    sonder: async () => ({ repertoire: false, taille: 1 }),
  };
  // The backslash passed as separator is what turns on the Windows rule, whatever system runs the
  // test.
  const decide = (path: string) => decider_lecture(path, ['\\\\nas\\dossiers'], '\\', operations, 10);
  for (const path of ['\\\\ailleurs\\x\\a.pdf', '//ailleurs/x/a.pdf', '\\??\\UNC\\ailleurs\\x\\a.pdf']) {
    expect(await decide(path)).toMatchObject({ ok: false, motif: expect.stringContaining('HORS') });
  }
  // Checked before the next decision, which does resolve its path.
  expect(asked).toEqual([]);
  expect(await decide('\\\\nas\\dossiers\\a.pdf')).toMatchObject({ ok: true });
});

test('a folder that became a link after the check leads nowhere', async () => {
  // `read_whole` compares a path with its real path, so a temporary folder that is itself reached
  // through a link would make the valid read fail too.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'zelu-lecture-')));
  try {
    mkdirSync(join(folder, 'ailleurs'));
    writeFileSync(join(folder, 'ailleurs', 'a.txt'), 'a');
    symlinkSync(join(folder, 'ailleurs'), join(folder, 'dossier'));
    // The last part of the path is a regular file, so opening it without following links still
    // succeeds. The refusal comes from the real path, which goes through `ailleurs` instead of
    // `dossier`.
    await expect(read_whole(join(folder, 'dossier', 'a.txt'))).rejects.toThrow('import:lire — fichier illisible');
    expect(await read_whole(join(folder, 'ailleurs', 'a.txt'))).toEqual({ base64: 'YQ==' });
  } finally {
    rmSync(folder, { recursive: true });
  }
});

test.each([
  ['C:\\D\\RAPPOR~1.DOC', 'C:\\D\\rapport final.docx', 'rapport final.docx'],
  ['C:\\D\\RAPPOR~1', 'C:\\D\\rapport final', 'rapport final'],
  ['C:\\D\\RAPPOR~1', 'C:\\D\\rapport final.docx', null],
  ['C:\\D\\RAPPOR~1.PDF', 'C:\\D\\rapport final.docx', null],
  ['C:\\D\\RAPPOR~1.DOC', 'C:\\Ailleurs\\rapport final.docx', null],
  ['C:\\D\\rappor~1.doc', 'C:\\D\\rapport final.docx', null],
  ['C:\\D\\..\\D\\RAPPOR~1.DOC', 'C:\\D\\rapport final.docx', null],
  ['\\\\serveur\\RAPPOR~1.DOC', 'C:\\D\\rapport final.docx', null],
  ['C:\\D\\RAPPOR~1.DOC', null, null],
])('%s, really %s, is called %s', async (chemin, reel, nom) => {
  const operations = {
    plateforme: 'win32',
    // Any path but the tested one, in practice its parent folder, resolves to `C:\D`. The file
    // really in `C:\Ailleurs` is therefore refused for its folder.
    resoudre_natif: async (path: string) => (path === chemin ? reel : 'C:\\D'),
    est_fichier: async () => true,
  };
  // `.DOC` begins `.DOCX`, so that name is accepted, whereas a short name without extension
  // doesn't match a long one that has `.docx`.
  expect(await decider_nom_long(chemin, operations)).toBe(nom);
  expect(await decider_nom_long(chemin, { ...operations, plateforme: 'linux' })).toBeNull();
});
