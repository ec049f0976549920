/*
 * Exercises the matter link service against an in-memory back end: the order of edits on one
 * document, matching by normalized label, waiting for the matter list, and the search limit. The
 * fake stores nothing but the label lists of accepted writes, so the assertions read the
 * successive states of a document.
 */
import { expect, test } from 'vitest';
import { dossier_link_service, MSG_DOSSIER_INTROUVABLE, matter_candidate, search_matters } from './matter-links.ts';
import type { Matter } from './matters.ts';

/**
 * `lire_dossiers` can be given apart from `dossiers` to play a list that is not loaded yet.
 */
function open_service(dossiers: Matter[] = [], lire_dossiers = async () => dossiers) {
  const written: string[] = [];
  const service = dossier_link_service({
    dossiers,
    lire_dossiers,
    identifiant: ({ id }) => String(id),
    creer_dossier: async (label) => ({ id: label, label }),
    async ecrire_liaison(_document_id, labels) {
      await Promise.resolve();
      // The refusal comes before the push, so `written` holds accepted edits alone.
      if (labels.includes('Refusé')) return { ok: false, message: 'Non.' };
      written.push(labels.join('+'));
      return { ok: true };
    },
  });
  return { service, written };
}
const choice = (label: string) => ({ candidat: matter_candidate(label, label) });

test('quick edits of one document build on each other, also after a failure', async () => {
  const { service, written } = open_service();
  const row = { id: 'd1', dossiers: ['Été'] };
  // All six calls start before any write ends, with the same stale row. The third accepted write
  // still gives A+B, since each step starts from the list its predecessor left.
  const outcomes = await Promise.all([
    ...['A', 'Refusé', 'B', 'ete ', ' '].map((label) => service.ecrire(row, choice(label))),
    service.retirer(row, choice('ÉTÉ').candidat),
  ]);
  expect(written).toEqual(['Été+A', 'Été+A+B', 'A+B']);
  expect(outcomes).toMatchObject([
    { ok: true, deja_posee: false },
    { ok: false, message: 'Non.' },
    { ok: true, deja_posee: false },
    { ok: true, deja_posee: true },
    { ok: false, message: MSG_DOSSIER_INTROUVABLE },
    { ok: true },
  ]);
});

test('a link made elsewhere between two edits is kept', async () => {
  const { service, written } = open_service();
  await service.ecrire({ id: 'd1', dossiers: [] }, choice('A'));
  // This row holds another array than the last one seen and no write is pending, so its list
  // replaces the queue's.
  await service.ecrire({ id: 'd1', dossiers: ['A', 'Ailleurs'] }, choice('B'));
  expect(written.at(-1)).toBe('A+Ailleurs+B');
});

test('a matter that exists by now is taken rather than created again', async () => {
  const { service } = open_service([{ id: 'theirs', label: 'Été' }]);
  expect(await service.creer({ terme: ' ete ' })).toEqual(matter_candidate('theirs', 'Été'));
  expect(await service.creer({ terme: 'Hiver' })).toEqual(matter_candidate('Hiver', 'Hiver'));
});

test('a matter that is not read yet is waited for, and not said to be missing', async () => {
  const { service } = open_service([], async () => [{ id: 'theirs', label: 'Été' }]);
  expect(await service.rechercher({ terme: 'ete' })).toMatchObject({ candidats: [{ id: 'theirs' }] });
});

test('a search ignores accents and says when it was cut', () => {
  // Thirteen is one above the limit; without the first, twelve fit exactly and nothing is cut.
  const matters = Array.from({ length: 13 }, (_, index) => ({ id: `${index}`, label: `Été ${index}` }));
  expect(search_matters(matters, 'ete')).toMatchObject({ candidats: { length: 12 }, tronque: true });
  expect(search_matters(matters.slice(1), null).tronque).toBe(false);
  expect(search_matters(matters, 'hiver').candidats).toEqual([]);
});
