/*
 * Runs the classification client against a test firm: categories and tags on documents, proposals
 * and refusals, caps, the plan of categories and rights. The firm is shared by the tests while
 * most of them create their own documents, so changes to the plan or to a cap carry over, and a
 * test that needs the old state later must restore it. Client calls come in two styles. Some
 * return a result with an `ok` flag, which `value` and `outcome_of` unwrap, and others reject,
 * which the tests check with `rejects`.
 */
import { expect, test, vi } from 'vitest';
import { add_values } from '#backend/processing/classification/assignments.ts';
import { find_or_create_tags } from '#backend/processing/classification/find-values.ts';
import { require_resource } from '#backend/processing/classification/resources.ts';
import { anne, in_firm, set_up_page_firm, sign_in } from '#e2e/page-firm.ts';
import { add_document } from '#e2e/sample-library.ts';
import type { CallResult } from '../errors/capability-error.ts';
import * as classification from './classification.ts';
import * as limits from './classification-limits.ts';
import * as relations from './relations.ts';

/**
 * A well-formed id that belongs to nothing here, so calls fail because the target is absent and
 * not because the id is malformed.
 */
const NOBODY = '11111111-1111-4111-8111-111111111111';
/**
 * These labels must match the firm's plan to the letter, including the typographic apostrophe.
 */
const [ENVIRONMENT, CHILDREN, INSURANCE] = ['Droit de l’environnement', 'Droit des enfants', 'Droit des assurances'];

set_up_page_firm({ member: true });

/**
 * The random number keeps documents with the same title from having the same text.
 */
const new_document = (title = 'Bail') =>
  in_firm((tx) => add_document(tx, { title, text: `${title} ${Math.random()}` }));

/**
 * For calls that must succeed: a refusal becomes a thrown error with its code and message, so the
 * test's report shows the cause.
 */
async function value<T>(call: Promise<CallResult<T>>): Promise<T> {
  const result = await call;
  if (result.ok) return result.value;
  throw new Error(`${result.error.code}: ${result.error.message}`);
}
/**
 * For calls whose refusal is the point: returns 'ok' or the message. A call that throws still
 * fails the test.
 */
const outcome_of = async (call: Promise<CallResult<unknown>>) => {
  const result = await call;
  return result.ok ? 'ok' : result.error.message;
};

/** A document's assignments, with the origin of each. */
async function assigned_values(document_id: string) {
  // One page of 200 is far more than a test document bears, so the cursor is ignored. A line reads
  // like 'Loyer manuelle'.
  const { valeurs } = await classification.classement_lister({ ressources: [{ document_id }], limite: 200 });
  return valeurs.map(({ libelle, provenance }) => `${libelle} ${provenance}`);
}

/** Tags as an analysis proposes them. */
const propose_tags = (document_id: string, labels: string[]) =>
  in_firm(async (tx) => {
    // Calls the back end's own functions in one transaction, marked 'automate', so the rules for
    // analyses apply instead of those for a person's edits.
    const values = await find_or_create_tags(tx, labels, 'automate');
    return add_values(tx, await require_resource(tx, { document_id }), 'etiquettes', values);
  });

/**
 * Read again at each call, because tests rename, add and delete categories.
 */
const labels_of = async () => (await value(classification.list_categories())).map(({ label }) => label);
/**
 * The cap handed to the client is 2, whatever the firm's cap is at that moment. `current` names
 * the categories that the document already bears.
 */
const classify = async (
  id: string,
  input: Parameters<typeof classification.classify_document>[1],
  current?: string[],
) => outcome_of(classification.classify_document(id, input, await labels_of(), 2, current));

test('changing categories or tags leaves what others wrote in the other one', async () => {
  const id = await new_document();
  // The blank category is dropped, and the two spaces in the tag shrink to one.
  expect(await classify(id, { categoriesPrimary: [CHILDREN, ' '], tags: ['Bail  commercial'] })).toBe('ok');
  // This label is written straight to the table as a marker. If a later edit of the tags or the
  // description rewrote the categories, the marker would be gone.
  await in_firm((tx) =>
    tx.run(`update classement_categories set libelle = 'Classée par Marc' where noeud_id = $1`, [id]),
  );
  // A tag that differs only in case is the same tag, and it keeps the spelling stored first.
  expect(await classify(id, { tags: ['bail commercial', 'Loyer'] })).toBe('ok');
  expect(await classify(id, { description: ' Trois ans. ' })).toBe('ok');
  expect(await assigned_values(id)).toEqual([
    'Classée par Marc manuelle',
    'Bail commercial manuelle',
    'Loyer manuelle',
  ]);
  const body = { document_id: id };
  expect((await anne.functions.invoke('documents-read/document-metadata', { body })).data.description).toBe(
    'Trois ans.',
  );
});

test('categories come from the firm’s plan, within its cap; those that a document bears may stay', async () => {
  const id = await new_document();
  expect(await classify(id, { categoriesPrimary: ['Licornes'] })).toMatch(/« Licornes » n'appartient pas/);
  expect(await classify(id, { categoriesPrimary: [ENVIRONMENT, CHILDREN, INSURANCE] })).toBe(
    'Au maximum 2 catégories.',
  );
  // Goes straight to the replacing call, without `classify_document` and the cap given to it, so
  // the refusals here are the back end's.
  const replace = (categories: string[]) => classification.classement_remplacer({ document_id: id, categories });
  await expect(replace([ENVIRONMENT, CHILDREN, INSURANCE])).rejects.toMatchObject({
    code: 'PLAFOND_CLASSEMENT_DEPASSE',
  });
  // The cap has been lowered since it was read.
  const too_many = { categoriesPrimary: [ENVIRONMENT, CHILDREN, INSURANCE] };
  // Given a cap of 3, the client lets the three categories through, and the back end, still at 2,
  // refuses them with its own code.
  expect(await classification.classify_document(id, too_many, await labels_of(), 3)).toMatchObject({
    error: { code: 'PLAFOND_CLASSEMENT_DEPASSE' },
  });
  await replace([ENVIRONMENT, CHILDREN]);
  await expect(replace([])).rejects.toThrow(/doit garder au moins une Catégorie/);
  // Since the document already bears a category, emptying the list is refused, here with the
  // client's wording.
  expect(await classify(id, { categoriesPrimary: [] }, [CHILDREN])).toBe('Au moins une Catégorie est requise.');

  // The plan and the cap change around the document.
  const category = (await value(classification.list_categories())).find(({ label }) => label === CHILDREN);
  // Renaming changes the plan but not what the document bears, so it now has a label that the plan
  // no longer contains.
  await value(classification.category_update(category?.id ?? '', { label: 'Mineurs' }));
  expect(await limits.save_vocabulary_cap('documents', 'categories', 1)).toBe(1);
  // The document keeps its two categories under the new cap of 1, which makes it the only one
  // counted.
  expect(await limits.count_documents_over_category_cap()).toBe(1);
  // Accepted although the plan lacks one label and the firm's cap is 1, because the document
  // already bears both. Only their order differs.
  expect(await classify(id, { categoriesPrimary: [CHILDREN, ENVIRONMENT] }, [ENVIRONMENT, CHILDREN])).toBe('ok');
  expect(await assigned_values(id)).toEqual([`${ENVIRONMENT} manuelle`, `${CHILDREN} manuelle`]);
  // The new label is found whatever its case, and one category brings the document back within the
  // cap.
  await replace(['mineurs']);
  expect(await assigned_values(id)).toEqual(['Mineurs manuelle']);
  // Restores the label and the cap, which later tests rely on.
  await value(classification.category_update(category?.id ?? '', { label: CHILDREN }));
  await limits.save_vocabulary_cap('documents', 'categories', 2);
});

test('proposed tags are approved, or refused for good unless a person takes that back', async () => {
  const id = await new_document();
  expect(await propose_tags(id, ['Loyer', 'Charges', 'Indexation'])).toMatchObject({ nombre: 3 });
  // Falls back to `NOBODY` when the tag isn't found, so the call that follows is refused instead
  // of being sent without an id.
  const assignment = async (label: string) => {
    const { valeurs } = await classification.classement_lister({ ressource: { document_id: id } });
    return valeurs.find(({ libelle }) => libelle === label)?.assignation_id ?? NOBODY;
  };
  const [rent, charges] = [await assignment('Loyer'), await assignment('Charges')];
  const approve = () => classification.classement_approuver({ classement: 'etiquettes', assignation_id: rent });
  // Approving twice is harmless: the second call only reports that the tag is already protected.
  expect([(await approve()).resultat, (await approve()).resultat]).toEqual(['approuvee', 'deja_protegee']);

  const refuse = (ids: string[]) =>
    classification.classification_reject({ classement: 'etiquettes', assignation_ids: ids });
  const refusal = await refuse([rent, charges]);
  // Two ids were sent but one was refused, because the approved tag is protected. Approval doesn't
  // change its origin, which stays 'inferee'.
  expect(refusal.refusees).toBe(1);
  expect(await assigned_values(id)).toEqual(['Indexation inferee', 'Loyer inferee']);
  // The receipt of a refusal is what undoes it, through the relations client, and it brings back
  // the single tag that was removed.
  const { recu_id } = refusal;
  expect(await value(relations.annuler_refus({ recu_id }))).toEqual({ domain: 'classification', restaurees: 1 });
  expect(await assigned_values(id)).toHaveLength(3);

  await refuse([charges]);
  // A tag already refused can no longer be found, whereas refusing only an approved one is
  // reported as a conflict.
  await expect(refuse([charges])).rejects.toMatchObject({ code: 'CLASSEMENT_ASSIGNATION_INTROUVABLE' });
  await expect(refuse([rent])).rejects.toMatchObject({ code: 'CLASSEMENT_CONFLIT_REESSAYER' });
  // The refusal is remembered whatever the case of the label, so the analysis adds nothing.
  expect(await propose_tags(id, ['charges'])).toMatchObject({ nombre: 0 });
  // Removing a proposed value in the editor also counts as a refusal.
  expect(await classify(id, { tags: ['Loyer'] })).toBe('ok');
  expect(await propose_tags(id, ['Indexation'])).toMatchObject({ nombre: 0 });
  // A person may still add the refused tag, and it then counts as entered by hand. 'Loyer', which
  // was there before, keeps its origin.
  expect(await classify(id, { tags: ['Loyer', 'Charges'] })).toBe('ok');
  expect(await assigned_values(id)).toEqual(['Charges manuelle', 'Loyer inferee']);
});

test('no new tag is invisible, and one that is stored neither keeps others away nor disappears', async () => {
  const id = await new_document();
  // The second tag holds only a zero-width space and a word joiner. It is left out without failing
  // the edit.
  expect(await classify(id, { tags: ['Loyer', '\u200b\u2060'] })).toBe('ok');
  expect(await assigned_values(id)).toEqual(['Loyer manuelle']);
  // Written directly to the table, since the editor's path has just been shown not to create such
  // a tag.
  await in_firm((tx) =>
    tx.insert('etiquettes', { label: '\u200b', label_norm: '\u200b', forme: '\u200b', origine: 'manuelle' }),
  );
  // Now that the tag exists, the same input assigns it next to the visible ones.
  expect(await classify(id, { tags: ['Loyer', '\u200b', 'Charges'] })).toBe('ok');
  // Sorted here so that the check doesn't depend on where the list places an invisible label.
  // `toSorted` compares character codes, which puts it last.
  expect((await assigned_values(id)).toSorted()).toEqual(['Charges manuelle', 'Loyer manuelle', '\u200b manuelle']);
});

test('the firm’s cap of tags binds analyses and advises people', async () => {
  const id = await new_document();
  const labels = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j', 'k'].map((letter) => `Mot ${letter}`);
  // Six proposed tags exceed the firm's cap of 5, and the analysis is refused.
  await expect(propose_tags(id, labels.slice(0, 6))).rejects.toThrow(/5 au plus/);
  // A person may go past 5, up to 10. The document then counts as above the cap, and an eleventh
  // tag is refused even to a person.
  expect(await classify(id, { tags: labels.slice(0, 10) })).toBe('ok');
  expect(await limits.count_documents_over_tag_cap()).toBe(1);
  expect(await classify(id, { tags: labels })).toBe('Plafond atteint (Étiquettes) : 10 au plus par élément.');
});

test('the plan of categories changes as a whole: unique labels, no cycle, and nothing left behind', async () => {
  const create = (label: string) => value(classification.category_create(label, ''));
  const [baux, ruraux, urbains] = [await create('Baux'), await create('Baux ruraux'), await create('Baux urbains')];
  // Labels are compared without regard to case, repeated spaces or no-break spaces, so each of
  // these is taken already.
  for (const same of ['BAUX', 'Baux  ruraux', 'Baux\u00a0ruraux'])
    expect(await outcome_of(classification.category_create(same, ''))).toMatch(/existe déjà/);
  expect(await outcome_of(classification.category_update(ruraux.id, { label: 'baux' }))).toMatch(/existe déjà/);
  expect(await outcome_of(classification.category_create('x'.repeat(121), ''))).toMatch(
    /^Saisie de classement invalide/,
  );

  const attach = (parent: string, child: string) => outcome_of(classification.category_attach_relation(parent, child));
  // Builds the chain Baux, Baux ruraux, Baux urbains. Putting Baux under Baux urbains would close
  // the loop.
  expect([await attach(baux.id, ruraux.id), await attach(ruraux.id, urbains.id)]).toEqual(['ok', 'ok']);
  expect(await attach(urbains.id, baux.id)).toBe('Cette relation créerait un cycle dans les Catégories.');
  expect(await attach(baux.id, NOBODY)).toBe('Cette catégorie n’existe plus.');
  // Only the two accepted links are stored, so the refused ones have left nothing behind.
  expect(await value(classification.list_category_relations())).toHaveLength(2);

  // One document bears both categories, the other only the one that is about to be deleted.
  const [both, one] = [await new_document(), await new_document()];
  await classify(both, { categoriesPrimary: ['Baux ruraux', 'Baux urbains'] });
  await classify(one, { categoriesPrimary: ['Baux ruraux'] });
  // An unknown replacement stops the deletion, as the next call can still delete the same
  // category.
  expect(await outcome_of(classification.category_delete(ruraux.id, 'Licornes'))).toMatch(/^Catégorie introuvable/);
  expect(await outcome_of(classification.category_delete(ruraux.id, ' baux URBAINS '))).toBe('ok');
  // The replacement is found despite its spaces and case. The first document bears it once and not
  // twice, and the second receives it.
  expect([await assigned_values(both), await assigned_values(one)]).toEqual([
    ['Baux urbains manuelle'],
    ['Baux urbains manuelle'],
  ]);
  // Both links passed through the deleted category, so no link remains.
  expect(await value(classification.list_category_relations())).toEqual([]);
  const usage = { projection: 'usage', dimension: 'category', offset: 0 };
  const { data } = await anne.functions.invoke('classement/classification-data', { body: usage });
  expect(data).toContainEqual(expect.objectContaining({ value: 'Baux urbains', doc_count: 2 }));
  // Deleted without a replacement, the category simply disappears from documents, even where it
  // was the last one.
  expect(await outcome_of(classification.category_delete(urbains.id))).toBe('ok');
  expect(await assigned_values(one)).toEqual([]);
});

test('a member classifies, but only an administrator changes the plan and its caps', async () => {
  const id = await new_document();
  await sign_in('marc@centre.fr');
  expect(await classify(id, { categoriesPrimary: [CHILDREN] })).toBe('ok');
  expect(await outcome_of(classification.category_create('Baux', ''))).toMatch(/administrateurs/);
  // The client turns the back end's refusal into the code 'forbidden' with its own text, which
  // differs from the message of a refused read.
  await expect(limits.save_vocabulary_cap('documents', 'categories', 3)).rejects.toMatchObject({
    ...{ code: 'forbidden', message: 'Action réservée à un administrateur du cabinet.' },
  });
});

test('a cap is read for declared tables and the firm’s own, and stays within its bounds', async () => {
  const read = (table: string) => limits.read_vocabulary_cap(table, 'categories');
  // The first value relies on an earlier test having put the documents' cap back to 2.
  expect([await read('documents'), await read('legal_persons')]).toEqual([2, 2]);
  await expect(read('places')).rejects.toMatchObject({
    ...{ code: 'invalid_input', message: "Aucun plafond n'est déclaré pour ces Catégories." },
  });
  // This value has the form of an id, so the client asks for a firm's own table and not for a
  // declared one.
  await expect(read(NOBODY)).rejects.toMatchObject({ code: 'invalid_input' });
  // The 10 in the message is taken from the back end's refusal by `cap_refusal_reason`.
  await expect(limits.save_vocabulary_cap('documents', 'categories', 11)).rejects.toThrow(
    'Réglage refusé : la valeur doit être un nombre entier entre 1 et 10.',
  );
});

test('a long list comes in pages that neither repeat nor leave out a value', async () => {
  const documents = [await new_document(), await new_document(), await new_document()];
  // Each document gets one category and three tags, so three documents make 12 values, read as
  // pages of 5, 5 and 2.
  for (const id of documents) await classify(id, { categoriesPrimary: [INSURANCE], tags: ['Un', 'Deux', 'Trois'] });
  const ressources = documents.map((document_id) => ({ document_id }));
  const seen: string[] = [];
  let curseur: string | undefined;
  // The first request has no cursor, and the loop ends when a page returns none.
  do {
    const page = await classification.classement_lister({ ressources, limite: 5, curseur });
    seen.push(...page.valeurs.map(({ assignation_id }) => assignation_id ?? ''));
    curseur = page.curseur_suivant ?? undefined;
  } while (curseur);
  // The length shows that nothing is left out, and the set's size that nothing comes twice.
  expect([seen.length, new Set(seen).size]).toEqual([12, 12]);
  const { valeurs } = await classification.classement_lister({ limite: 200 });
  expect(valeurs.find(({ libelle }) => libelle === INSURANCE)?.description).toEqual(expect.any(String));
});

test('what is in the trash keeps its classification', async () => {
  const id = await new_document();
  await classify(id, { tags: ['Un'] });
  // Sets only the deletion date, so the row still exists. That is why the refusal speaks of the
  // trash, while an unknown id is told that the document no longer exists.
  await in_firm((tx) => tx.run('update documents set deleted_at = now() where id = $1', [id]));
  expect(await classify(id, { tags: [] })).toMatch(/dans la corbeille/);
  expect(await classify(NOBODY, { tags: [] })).toBe('Ce document n’existe plus.');
});

test('rows of the firm’s own tables are classified within the caps of their table', async () => {
  // Returns the error from the response's body instead of throwing, so a failed step shows up in
  // the next comparison.
  const call = async (operation: string, body: object) => {
    const { data, error } = await anne.functions.invoke(operation, { body });
    return error ? (await error.context.json()).error : data;
  };
  const described = { table_kind: 'simple', label: 'Échéances', description: 'Pour l’essai', acknowledged_matches: [] };
  // The table declares tags as its only vocabulary, which is why categories are refused at the end
  // of this test.
  const { table } = await call('notebook/create-table', { ...described, classification_types: ['etiquettes'] });
  const { row } = await call('notebook/create-row', { table_id: table.id, payload: {} });
  // The table's id stands where a declared table's name would, for saving as well as for reading.
  expect(await limits.save_vocabulary_cap(table.id, 'etiquettes', 3)).toBe(3);
  expect(await limits.read_vocabulary_cap(table.id, 'etiquettes')).toBe(3);
  await classification.classement_remplacer({ ligne_id: row.id, etiquettes: ['Urgent'] });
  const asked = { projection: 'row_classifications', row_ids: [row.id], offset: 0 };
  expect(await call('classement/classification-data', asked)).toMatchObject([{ ligne_id: row.id, libelle: 'Urgent' }]);
  const categories = [CHILDREN];
  await expect(classification.classement_remplacer({ ligne_id: row.id, categories })).rejects.toThrow(/Catégories/);
});

test('a plan that is too large fails rather than being read in part', async () => {
  const row = { id: NOBODY, company_id: NOBODY, label: 'Baux', description: null, source: 'custom' };
  const page = JSON.stringify(Array.from({ length: 1000 }, () => ({ ...row, created_at: '', updated_at: '' })));
  // Builds a new response for each call, because a response's body can be read only once.
  const answer = async () => new Response(page, { headers: { 'content-type': 'application/json' } });
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation(answer);
  expect(await outcome_of(classification.list_categories())).toBe('Catalogue des Catégories trop volumineux.');
  // Every page comes back full with 1000 rows, so the end is never reached. The client gives up
  // after 21 requests with an error, and no partial list is returned.
  expect(fetching).toHaveBeenCalledTimes(21);
  // Without this, later calls in this file would still get the fake page.
  fetching.mockRestore();
});

// The order of the checks matters: a pending read is reported first, then a failed one, and only
// then does the role count. Any role but 'admin' keeps the lock.
test.each([
  [{ isPending: true, isError: false }, 'Vérification de vos droits en cours…'],
  [{ isPending: false, isError: true }, "Vos droits n'ont pas pu être vérifiés."],
  [{ isPending: false, isError: false, data: 'membre' as const }, 'Réservé à un administrateur du cabinet.'],
  [{ isPending: false, isError: false, data: 'admin' as const }, null],
])('with the role %j a cap is locked by %j', (role, reason) =>
  expect(limits.classification_limits_rights_message(role)).toBe(reason),
);

test('documents alone are counted above their caps', () => {
  const reader = limits.classification_excess_reader;
  // `toBe` compares the functions themselves, so nothing is counted and no request is sent.
  expect(reader('documents', 'categories')).toBe(limits.count_documents_over_category_cap);
  expect(reader('documents', 'etiquettes')).toBe(limits.count_documents_over_tag_cap);
  expect([reader('legal_persons', 'categories'), reader('legal_persons', 'etiquettes')]).toEqual([null, null]);
});
