/*
 * Runs the tag merge functions against a test firm and its database, from the preview of a merge
 * to aliases, stored proposals and the purge of unused tags. The helpers create tagged documents
 * and look tags up by their text, so the tests can speak in labels. `merge` always takes a new
 * preview first, because a merge must present the fingerprint of the state it was decided on.
 * Steps within a test build on each other: counts depend on the documents tagged so far.
 */
import { expect, test, vi } from 'vitest';
import { find_or_create_tags } from '#backend/processing/classification/find-values.ts';
import { propose_merge } from '#backend/processing/classification/merge-proposals.ts';
import { firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document, insert } from '#e2e/sample-library.ts';
import * as classification from './classification.ts';
import * as merges from './tag-merges.ts';

set_up_page_firm();

/** Creates documents with these tags, assigned by hand. */
async function tagged(...tags: string[][]): Promise<string[]> {
  // The documents are created one after another, so the ids come back in the order of the
  // arguments.
  const ids: string[] = [];
  for (const etiquettes of tags) {
    const document_id = await in_firm((tx) => add_document(tx, { text: `Bail ${Math.random()}` }));
    // Tags are assigned through the client, as a person would, so a known alias or another
    // spelling is resolved on the way. Several tests rely on this to see where a typed label ends
    // up.
    await classification.classement_remplacer({ document_id, etiquettes });
    ids.push(document_id);
  }
  return ids;
}

async function tags_of(document_id: string) {
  const { valeurs } = await classification.classement_lister({ ressource: { document_id } });
  return valeurs.map(({ libelle }) => libelle);
}

/**
 * Takes the first hit of a search, so the text must lead to the tag that is meant. When nothing is
 * found it returns a fallback instead of throwing, which the last test uses to see that a tag is
 * gone.
 */
async function tag(texte: string): Promise<string> {
  const found = await merges.etiquettes_fusionner({ mode: 'rechercher', texte });
  return (found.mode === 'rechercher' && found.etiquettes[0]?.id) || '';
}

async function preview(source: string, target: string) {
  const ids = { source_id: await tag(source), cible_id: await tag(target) };
  const answer = await merges.etiquettes_fusionner({ mode: 'apercu', ...ids });
  // The answer is a union by `mode`; this check narrows it, and makes a wrong mode fail with its
  // name.
  if (answer.mode !== 'apercu') throw new Error(answer.mode);
  return { ...answer.apercu, ids };
}

async function merge(source: string, target: string, change: object = {}) {
  const { ids, empreinte } = await preview(source, target);
  // `change` is spread last so that a test can override any part of the order, for instance with
  // an old `empreinte`.
  const order = { mode: 'fusionner', ...ids, empreinte, motif: 'Doublon', ...change } as const;
  const answer = await merges.etiquettes_fusionner(order);
  if (answer.mode !== 'fusionner') throw new Error(answer.mode);
  return answer.resultat;
}

test('a merge does what its preview said, once, and leaves the old label as an alias', async () => {
  // The first document has both labels and the second only `Local commercial`. That makes two uses
  // of the source, one of the target and one collision, as the preview must say.
  const [both, source_only] = await tagged(['Bail commercial', 'Local commercial'], ['Local commercial']);
  const seen = await preview('Local commercial', 'Bail commercial');
  expect(seen).toMatchObject({
    ...{ source: { usages: 2, usages_proteges: 2, choisie_par_personne: true }, cible: { usages: 1 } },
    ...{ meme_forme: false, collisions: { nombre: 1, corbeille: 0 }, equivalence: 'creee', bloquants: [] },
  });
  // A third use of the source is added after the preview, so its fingerprint no longer fits and
  // the merge must be refused.
  const [later] = await tagged(['Local commercial']);
  await expect(merge('Local commercial', 'Bail commercial', { empreinte: seen.empreinte })).rejects.toMatchObject({
    code: 'ETIQUETTE_FUSION_APERCU_PERIME',
  });
  // With a new preview the three uses split up: two move to the target, and one is absorbed
  // because its document already had the target.
  expect(await merge('Local commercial', 'Bail commercial')).toMatchObject({
    ...{ assignations_transferees: 2, assignations_absorbees: 1, equivalence_resultat: 'creee' },
  });
  for (const id of [both, source_only, later]) expect(await tags_of(id ?? '')).toEqual(['Bail commercial']);
  // The plural is a form of the old label, so the alias must lead automatic tagging to the target
  // instead of creating a tag.
  const [proposed] = await in_firm((tx) => find_or_create_tags(tx, ['locaux commerciaux'], 'automate'));
  expect(proposed?.label).toBe('Bail commercial');
  const [typed] = await tagged(['local COMMERCIAL']);
  expect(await tags_of(typed ?? '')).toEqual(['Bail commercial']);

  const journal = await merges.etiquettes_fusionner({ mode: 'journal' });
  // One entry only: the refused attempt must leave no trace in the journal.
  expect(journal.mode === 'journal' && journal.fusions).toMatchObject([{ source_label: 'Local commercial' }]);
  const { propositions } = await merges.etiquettes_equivalences_lister();
  expect(propositions).toMatchObject([
    { alias: 'Local commercial', canonique: 'Bail commercial', statut: 'approuvee' },
  ]);
  // Once the alias is revoked, the old label must stand for a tag of its own again.
  await merges.etiquettes_equivalences_revoquer(propositions[0]?.id ?? '');
  expect(await tags_of((await tagged(['Local commercial']))[0] ?? '')).toEqual(['Local commercial']);
});

test('tags that differ in form only are shown together, and merge without an alias', async () => {
  // Gives `Préavis` two uses and `preavis !` one, which settles the order of that group. The two
  // spellings of `à relire` have one use each, so the accents decide.
  await tagged(['Préavis'], ['Préavis'], ['preavis !'], ['a relire'], ['à relire']);
  const found = await merges.etiquettes_fusionner({ mode: 'collisions' });
  expect(found.mode === 'collisions' && found.groupes).toMatchObject([
    { cle: 'preavi', etiquettes: [{ label: 'Préavis', usages: 2 }, { label: 'preavis !' }] },
    // Used equally, the word with its accents is kept.
    { cle: 'a relire', etiquettes: [{ label: 'à relire' }, { label: 'a relire' }] },
  ]);
  // Both labels share the key `preavi`, so typing the old one already finds the kept tag and an
  // alias would add nothing.
  expect((await merge('preavis !', 'Préavis')).equivalence_resultat).toBe('forme_identique');
  expect(await tags_of((await tagged(['Preavis !']))[0] ?? '')).toEqual(['Préavis']);
  // Three names give two tags: `préavi` finds the existing one, and `Congé` and `congés` share a
  // form within the same request.
  const proposed = await in_firm((tx) => find_or_create_tags(tx, ['préavi', 'Congé', 'congés'], 'automate'));
  expect(proposed.map(({ label }) => label)).toEqual(['Préavis', 'Congé']);

  // After this merge the old form must lead to `Congé`, even in a spelling that differs from the
  // merged label.
  await merge('Préavis', 'Congé');
  expect(await tags_of((await tagged(['preavis !']))[0] ?? '')).toEqual(['Congé']);
});

test('a document in the trash with both tags blocks their merge', async () => {
  // Only the first document, which has both tags, goes to the trash; `id` is its id.
  const [id] = await tagged(['Saisie', 'Saisie-vente'], ['Saisie']);
  await in_firm((tx) => tx.run('update documents set deleted_at = now() where id = $1', [id]));
  expect((await preview('Saisie-vente', 'Saisie')).bloquants).toEqual(['collision_en_corbeille']);
  // `merge` takes its own preview, so the fingerprint is current and the refusal comes from the
  // collision alone.
  await expect(merge('Saisie-vente', 'Saisie')).rejects.toMatchObject({
    code: 'ETIQUETTE_FUSION_COLLISION_EN_CORBEILLE',
  });
});

test('proposed aliases are decided; an alias stands for one tag only', async () => {
  const [rent, charges] = await in_firm((tx) => find_or_create_tags(tx, ['Loyer', 'Charges'], 'automate'));
  // Inserts the proposal straight into the table, as one made by `ia`, because the test is about
  // deciding proposals and not about making them.
  const propose = (etiquette_id = '', alias = 'Redevance') =>
    in_firm((tx) =>
      insert(tx, 'etiquettes_equivalences', {
        ...{ company_id: firm.company_id, etiquette_id, alias, alias_norm: alias.toLowerCase() },
        ...{ justification: 'Synonyme', origine: 'ia' },
      }),
    );
  // Both proposals claim the alias `Redevance`, each for a different tag, so only one of them can
  // be approved.
  const [first, second] = [await propose(rent?.id), await propose(charges?.id)];
  expect(await merges.etiquettes_equivalences_decider(first, true)).toEqual({ resultat: 'approuvee' });
  await expect(merges.etiquettes_equivalences_decider(second, true)).rejects.toMatchObject({
    code: 'ETIQUETTE_EQUIVALENCE_CONFLIT',
  });
  // The conflict left the second proposal open, so it can still be rejected. Once decided it
  // counts as not found, as the next step checks.
  expect(await merges.etiquettes_equivalences_decider(second, false)).toEqual({ resultat: 'rejetee' });
  await expect(merges.etiquettes_equivalences_decider(second, true)).rejects.toMatchObject({ code: 'not_found' });
  // `Charges` is itself the label of a tag, so it can't become an alias of `Loyer`; the message
  // must point to a merge instead.
  const tag_of_its_own = await propose(rent?.id, 'Charges');
  await expect(merges.etiquettes_equivalences_decider(tag_of_its_own, true)).rejects.toThrow(/fusionnez-la/);
});

test('a proposed merge is carried out as it was seen, or says why it no longer holds', async () => {
  await tagged(['Succession', 'Héritage'], ['Héritage'], ['Donation'], ['Libéralité']);
  const propose = async (source: string, target: string) => {
    const ids = [await tag(source), await tag(target)] as const;
    return (await in_firm((tx) => propose_merge(tx, ...ids, 'Même notion'))).id;
  };
  const id = await propose('Héritage', 'Succession');
  // Proposing the same pair again returns the open proposal and doesn't add a second one.
  expect(await propose('Héritage', 'Succession')).toBe(id);
  const { rows, has_more } = await merges.tag_merge_list();
  // `Héritage` is on two documents, one of which also has `Succession`: two uses, one collision.
  expect([rows, has_more]).toMatchObject([[{ pair: 'Héritage → Succession', source_usages: 2, collisions: 1 }], false]);

  await tagged(['Héritage']);
  const decide = (proposal_id: string) => merges.tag_merge_approve({ proposal_id, retain_equivalence: true });
  const stale = await propose('Donation', 'Libéralité');
  // A new use after the proposal makes it stale: approving it merges nothing, and `merge_id` stays
  // null.
  await tagged(['Donation']);
  expect(await decide(stale)).toMatchObject({ status: 'stale', merge_id: null });
  // This pair also gained a use since it was proposed. Here the detail is read first and shows the
  // new count of 3, and the approval after it goes through.
  expect(await merges.tag_merge_detail(id)).toMatchObject({ status: 'proposed', source_usages: 3 });
  expect(await decide(id)).toMatchObject({ status: 'approved', merge_id: expect.any(String) });
  // Approving twice is harmless: the second call reports the same status and no error.
  expect(await decide(id)).toMatchObject({ status: 'approved' });

  const refused = await propose('Libéralité', 'Donation');
  expect(await merges.tag_merge_reject({ proposal_id: refused, reason: ' non ' })).toMatchObject({
    status: 'rejected',
  });
  // The same pair can be proposed again after a rejection. Its expiry is then moved into the past,
  // and both the list and the approval must report it as expired.
  const late = await propose('Libéralité', 'Donation');
  await in_firm((tx) =>
    tx.run(`update tag_merge_proposals set expires_at = now() - interval '1 day' where id = $1`, [late]),
  );
  expect((await merges.tag_merge_list()).rows.find((row) => row['id'] === late)).toMatchObject({ status: 'expired' });
  expect(await decide(late)).toMatchObject({ status: 'expired' });
  // The spy is set only now, so it counts just the requests of the next call: a negative page must
  // be refused before anything is sent.
  const calls = vi.spyOn(globalThis, 'fetch');
  await expect(merges.tag_merge_list(-1)).rejects.toThrow('Page invalide');
  expect(calls).not.toHaveBeenCalled();
  calls.mockRestore();
});

test('old unused tags are purged', async () => {
  await in_firm((tx) => find_or_create_tags(tx, ['Oubliée', 'Récente'], 'personne'));
  // Ages one unused tag and `Donation`, which the previous test assigns to documents. Age alone
  // must not make a tag purgeable, so the count is 1; `Récente` is unused but too new.
  const age = `update etiquettes set created_at = now() - interval '2 days' where label in ('Oubliée', 'Donation')`;
  await in_firm((tx) => tx.run(age));
  expect(await merges.compter_etiquettes_purgeables()).toEqual({ nombre: 1 });
  expect(await merges.purger_etiquettes()).toEqual({ nombre: 1 });
  expect([await tag('Oubliée'), await tag('Récente')]).toEqual(['', expect.stringMatching(/-/)]);
});
