import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render_hook } from '#e2e/component/render-hook.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { save_vocabulary_cap } from '#renderer/app/clients/classification-limits.ts';
import { useClassificationProvenance } from './use-classification-provenance.ts';
import { useTagVocabularyCap, useVocabularyCap } from './vocabulary-caps.ts';

/** A document with the proposed category "Cat" and the proposed tags "bail" and "loyer". */
async function open_proposals(as: 'admin' | 'membre') {
  const firm = await open_firm();
  const id = await firm.add_document();
  await firm.insert('taxonomie_categories', { company_id: firm.company_id, label: 'Cat' });
  await firm.call('classement/remplacer', { document_id: id, categories: ['Cat'], etiquettes: ['bail', 'loyer'] });
  for (const table of ['classement_categories', 'classement_etiquettes']) {
    await firm.sql(
      `update ${table} set provenance = 'extraite', approbation = null, approuvee_par = null, approuvee_le = null`,
    );
  }
  const { now } = await render_hook(useClassificationProvenance, { firm, as });
  now().onPageRowsChange([id]);
  /** `listed`: what the table's own list, read earlier, says of the row. */
  const tag = (label: string, listed: object = {}) =>
    now()
      .enrichir({ key: 'tags', label: '', type: 'text_array' })
      .provenance_valeurs_pour?.({ id, ...listed })?.[label];
  await expect.poll(() => tag('bail')?.approuver).toBeDefined();
  return { firm, now, tag, category: () => now().valeurs.get(id)?.categories?.Cat };
}

test.each([
  ['admin', /^Extraite du document · Protégée · Approuvée par \S+@\S+ · Approuvée le \d/],
  ['membre', /Approuvée par Membre du cabinet · [0-9a-f]{8} ·/],
] as const)('an approved value names its approver for the role %s, and offers no more actions', async (as, detail) => {
  const { tag } = await open_proposals(as);
  await tag('bail')?.approuver?.();
  await expect.poll(() => tag('bail')?.detail).toMatch(detail);
  expect(tag('bail')?.refuser).toBeUndefined();
});

test('a value that a colleague removed fails alone, but counts as refused within a series', async () => {
  const { firm, now, tag } = await open_proposals('admin');
  const [bail, loyer] = [tag('bail'), tag('loyer')];
  await firm.sql('delete from classement_etiquettes');
  await loyer?.refuser?.({ differe: true });
  await expect(bail?.approuver?.()).rejects.toThrow();
  await expect.poll(() => now().erreur).toBeInstanceOf(Error);
  expect(tag('bail')).toBeUndefined();
});

test('a proposal that a colleague refuses never looks approved, while the table still names it', async () => {
  const { firm, tag } = await open_proposals('admin');
  await firm.sql(`delete from classement_etiquettes where libelle = 'bail'`);
  await tag('loyer')?.approuver?.();
  await expect.poll(() => tag('loyer')?.protegee).toBe(true);
  expect(tag('bail')).toBeUndefined();
  const listed = { proposals: { tags: { bail: 'extraite', loyer: 'extraite' } } };
  expect(tag('bail', listed)).toEqual({ detail: 'Extraite du document', proposee: true });
  expect(tag('loyer', listed)?.protegee).toBe(true);
});

test('a block with an unknown value sends nothing; another refuses its values at once and offers to undo', async () => {
  const { tag, category } = await open_proposals('admin');
  const lot = tag('bail')?.lot;
  const ids = [tag('bail'), tag('loyer'), category()].flatMap((value) => value?.ids_en_bloc ?? []);
  lot?.debut();
  await expect.poll(() => category()?.occupe).toBe(true);
  await expect(lot?.en_bloc?.('refuser', [...ids, crypto.randomUUID()])).rejects.toThrow(
    'CLASSEMENT_REFUS_LOT_INVALIDE',
  );
  await lot?.en_bloc?.('refuser', ids.slice(0, 2));
  await lot?.en_bloc?.('approuver', ids.slice(2));
  await lot?.fin();
  await expect
    .poll(() => [tag('bail'), category()?.protegee, category()?.occupe])
    .toEqual([undefined, true, undefined]);
  await expect.element(page.getByRole('button', { name: /Annuler/ })).toBeVisible();
});

const useCaps = () => [useVocabularyCap('documents'), useTagVocabularyCap('documents'), useVocabularyCap('places')];

test('a cap that cannot be read keeps the hard maximum and locks the editor', async () => {
  const firm = await open_firm();
  // Whatever is stored.
  const marks = { replaced_value: undefined };
  await save_vocabulary_cap('documents', 'categories', 4, marks);
  await save_vocabulary_cap('documents', 'etiquettes', 7, marks);
  const { now } = await render_hook(useCaps, { firm });
  await expect
    .poll(now)
    .toMatchObject([
      { plafond: 4, raisonVerrou: undefined },
      7,
      { plafond: 10, raisonVerrou: "Aucun plafond n'est déclaré pour ces Catégories." },
    ]);
});
