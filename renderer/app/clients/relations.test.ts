/*
 * Runs the relations client against a firm with a working back end, and checks what it answers and
 * the sentences it refuses with. Records are made through the back end's functions or by direct
 * SQL, the latter for states that the client has no call for, such as proposals, ended relations
 * and expired receipts. Two small helpers unwrap each `CallResult`: one for calls that must
 * succeed, the other for refusals. The last groups need less: malformed reads must be stopped
 * before any request, and the prefix stripping is plain text work.
 */
import { describe, expect, test, vi } from 'vitest';
import { anne, firm, in_firm, set_up_page_firm, sign_in } from '#e2e/page-firm.ts';
import { add_document } from '#e2e/sample-library.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import type { CallResult } from '../errors/capability-error.ts';
import * as errors from './relation-errors.ts';
import * as relations from './relations.ts';

/**
 * A well-formed UUID that stands for no record, so it passes checks of form and fails only on
 * lookup.
 */
const NOBODY = '11111111-1111-4111-8111-111111111111';

set_up_page_firm({ member: true });

/**
 * For calls that must succeed: a refusal throws with its code and message, so the test report
 * shows the reason.
 */
async function value<T>(call: Promise<CallResult<T>>): Promise<T> {
  const result = await call;
  if (result.ok) return result.value;
  throw new Error(`${result.error.code}: ${result.error.message}`);
}
/**
 * For calls that should be refused: gives the message. An unexpected success gives its value
 * instead, which then fails the comparison with the expected text.
 */
const outcome_of = async (call: Promise<CallResult<unknown>>) => {
  const result = await call;
  return result.ok ? result.value : result.error.message;
};

/**
 * Creates the record as the signed-in user would and gives back its node id, the id that relations
 * link. On failure the useful text is in the HTTP response, which the client library keeps in
 * `error.context`.
 */
async function new_entity(nature: string, payload: object): Promise<string> {
  const body = { nature, chemin: 'creation', payload };
  const { data, error } = await anne.functions.invoke('entites/creer', { body });
  if (error) throw new Error(await error.context.text());
  return data.noeud_id;
}
const new_person = (nom: string) => new_entity('personne_physique', { nom, prenoms: ['Marie'] });
const new_company = (denomination: string) => new_entity('personne_morale', { denomination });

/** As an analysis would write it. */
const propose = (type_code: string, source_id: string, target_id: string) =>
  in_firm(async (tx) => {
    // The conflict clause covers only relations without an end date, so an ended relation does not
    // block a new one between the same two records.
    const row = await tx.row<{ id: string }>(
      `insert into relations (company_id, type_id, source_id, target_id, status, provenance)
       select $1, id, $3, $4, 'proposed', 'extraite' from types_relations where code = $2
       on conflict (company_id, source_id, type_id, target_id) where date_fin is null do nothing returning id`,
      [firm.company_id, type_code, source_id, target_id],
    );
    // An empty id means that nothing was inserted: either an open relation of this type already
    // links the two in this direction, or the type code is unknown.
    return row?.id ?? '';
  });

/**
 * Reads a single row. Without `tables` the request leaves the choice of tables to the call.
 */
const read = (ressource: string, ligne_id: string, tables?: string[]) =>
  value(relations.relations_lire({ ressource, ligne_ids: [ligne_id], tables }));

// The spaces around the nature are deliberate: they must not prevent the match.
test('the vocabulary says what a nature can be related to, seen from either side', async () => {
  const { types, categories } = await value(
    relations.relations_applicabilite(' personne_morale ', undefined, 'les_deux'),
  );
  // Asking for both directions lists the type twice. Outgoing, a company can only be an officer of
  // another company; incoming, its officers can be companies or natural persons.
  const officer = types.filter(({ type_code }) => type_code === 'dirigeant_de');
  expect(officer.map(({ sens, natures_cibles }) => [sens, natures_cibles])).toEqual([
    ['sortant', ['personne_morale']],
    ['entrant', ['personne_morale', 'personne_physique']],
  ]);
  expect(officer[0]).toMatchObject({ origine: 'systeme', categorie_label: 'Vie des sociétés' });
  expect(categories.map(({ categorie_code }) => categorie_code)).toContain('societe');
  // A capital letter makes the nature malformed, whereas "licorne" has a valid form but is
  // unknown. Both are refused, and each message names the value.
  expect(await outcome_of(relations.relations_applicabilite('Personne'))).toBe(
    "Nature d'entité invalide : « Personne ».",
  );
  expect(await outcome_of(relations.relations_applicabilite('licorne'))).toMatch(/licorne/);
});

test('a relation is created once, and only between records that the vocabulary allows', async () => {
  const [marie, acme] = [await new_person('Durand'), await new_company('Acme')];
  const officer = { type_code: 'dirigeant_de', source_noeud_id: marie, target_noeud_id: acme };
  const posed = await value(relations.relations_poser(officer));
  expect(posed).toMatchObject({ deja_posee: false, status: 'approved', provenance: 'manuelle' });
  // Asking again changes nothing: the answer is the same, relation id included, apart from
  // `deja_posee`.
  expect(await value(relations.relations_poser(officer))).toEqual({ ...posed, deja_posee: true });

  const paul = await new_person('Petit');
  const spouse = { type_code: 'conjoint_de', source_noeud_id: marie, target_noeud_id: paul };
  const { relation_id } = await value(relations.relations_poser(spouse));
  const from_paul = { ...spouse, source_noeud_id: paul, target_noeud_id: marie };
  // Marriage has no direction, so posing it from the other spouse finds the relation that already
  // exists instead of making a second one.
  expect(await value(relations.relations_poser(from_paul))).toMatchObject({ relation_id, deja_posee: true });

  // Starts from a request known to be valid and changes one field, so each refusal can only come
  // from that field.
  const pose = (change: object) => outcome_of(relations.relations_poser({ ...officer, ...change }));
  expect(await pose({ type_code: 'filiale_de' })).toBe(
    'La relation « filiale de » n’est pas prévue entre Personne physique et Personne morale.',
  );
  expect(await pose({ target_noeud_id: NOBODY })).toBe('Cet élément est introuvable dans votre cabinet.');
  expect(await pose({ target_noeud_id: 'acme' })).toMatch(/^Relation incomplète/);

  // Ending the relation by SQL frees the pair: the same request now creates another relation with
  // its own id and leaves the ended one alone.
  await in_firm((tx) => tx.run(`update relations set date_fin = '2026-03-05' where id = $1`, [posed.relation_id]));
  const anew = await value(relations.relations_poser(officer));
  expect([anew.deja_posee, anew.relation_id === posed.relation_id]).toEqual([false, false]);
  // The same ISO day must come out in each locale's order, 3/5/26 and then 05/03/2026. French
  // comes last, so it is the locale set for the French sentences expected afterwards.
  for (const [locale, date] of Object.entries({ en: '3/5/26', fr: '05/03/2026' })) {
    set_locale(locale);
    const refusal = errors.RELATIONS_ERROR_MAP['relation_arretee']?.('Cette relation a été arrêtée le 2026-03-05.');
    expect(refusal?.message).toContain(date);
  }

  // Once the company is in the trash, a relation to it is refused even for a type that was not yet
  // posed between the two.
  await anne.functions.invoke('entites/corbeille', { body: { noeud_id: acme, cascade: true } });
  expect(await pose({ type_code: 'associe_de' })).toMatch(/^Cette entité est dans la corbeille/);
});

test('rows show their relations cell by cell, and say what they leave out', async () => {
  const matter = (await anne.rpc('creer_dossier', { p_label: 'Affaire Martin' })).data[0].dossier_id;
  // 22 documents are more than one cell shows, which is what forces the cut checked below.
  const documents = await in_firm(async (tx) => {
    const ids: string[] = [];
    for (let index = 0; index < 22; index += 1) ids.push(await add_document(tx, { title: `Pièce ${index}` }));
    return ids;
  });
  for (const id of documents) await propose('piece_du_dossier', id, matter);
  await propose('client_du_dossier', await new_person('Martin'), matter);

  const cut = await read('dossiers', matter, ['documents', 'natural_persons']);
  expect(cut).toMatchObject({ cellules_incompletes: [{ ligne_id: matter, table_id: 'documents' }], tronque: true });
  // 20 of the 22 documents plus the one client make 21. Only the documents cell is reported as
  // incomplete; the persons cell is whole.
  expect(cut.relations).toHaveLength(21);
  // The relation was written from the person to the matter, so from the matter's row it is
  // incoming and takes its reverse wording, "a pour client".
  expect(cut.relations.find(({ table_id }) => table_id === 'natural_persons')).toMatchObject({
    ...{ sens: 'entrant', type_libelle: 'a pour client', cible_libelle: 'Marie MARTIN', status: 'proposed' },
  });
  const [one] = documents;
  // The same kind of link read from the document's side is outgoing and leads to the matters
  // table.
  expect((await read('documents', one ?? '')).relations).toMatchObject([{ sens: 'sortant', table_id: 'dossiers' }]);
  // The older resource name still gets an answer, but with a warning that it is deprecated.
  expect((await read('entites', matter)).warnings).toMatchObject([{ code: 'resource_alias_deprecated' }]);
  expect(
    await outcome_of(relations.relations_lire({ ressource: 'licornes', ligne_ids: [], tables: ['documents'] })),
  ).toBe('La recherche demandée est incomplète : ligne, table ou terme manquant.');
});

test('rows that no longer fit are left out whole and can be asked for again', async () => {
  const people = await in_firm((tx) =>
    tx.rows<{ id: string }>(
      `insert into noeuds (company_id, type_id, label, label_norm)
       select $1, id, 'Personne ' || n, 'personne ' || n from types_entites, generate_series(1, 100) as n
       where code = 'personne_physique' returning id`,
      [firm.company_id],
    ),
  );
  // Each of the 100 persons is linked to the first 15, except to themselves. The 85 others alone
  // have 15 relations each, 1275 in all, so a single answer of at most 1000 cannot hold them.
  const ligne_ids = people.map(({ id }) => id);
  await in_firm((tx) =>
    tx.run(
      `insert into relations (company_id, type_id, source_id, target_id, status, provenance)
       select $1, types_relations.id, source, target, 'approved', 'manuelle'
       from types_relations, unnest($2::uuid[]) as source, unnest($3::uuid[]) as target
       where code = 'parent_de' and source <> target`,
      [firm.company_id, ligne_ids, ligne_ids.slice(0, 15)],
    ),
  );
  const ask = (ids: string[]) =>
    value(relations.relations_lire({ ressource: 'natural_persons', ligne_ids: ids, tables: ['natural_persons'] }));
  const seen = new Set<string>();
  let rest = ligne_ids;
  // Asks again with only the rows that were left unread, as a caller of the client has to do.
  while (rest.length > 0) {
    const { relations: rows, lignes_non_lues } = await ask(rest);
    for (const { ligne_id } of rows) seen.add(ligne_id);
    expect(rows.length).toBeLessThanOrEqual(1000);
    // Each answer must settle at least one row; otherwise this loop would never end.
    expect(lignes_non_lues.length).toBeLessThan(rest.length);
    // A row is either given in full or listed as unread, never both. A caller can therefore add up
    // the answers without finding duplicates.
    expect(rows.filter(({ ligne_id }) => lignes_non_lues.includes(ligne_id))).toEqual([]);
    rest = lignes_non_lues;
  }
  expect(seen.size).toBe(100);
});

test('a refused relation is gone everywhere, comes back with its receipt, and is not proposed again', async () => {
  const [document, company] = [
    await in_firm((tx) => add_document(tx, { title: 'Statuts' })),
    await new_company('Belair'),
  ];
  const id = await propose('mentions', document, company);
  // Counts only the approvals about this relation, so other pending items in the firm do not
  // disturb the result.
  const proposals = async () => {
    const { data } = await anne.functions.invoke('approvals/list', { body: {} });
    return data.items.filter((item: { object_id: string }) => item.object_id === id).length;
  };
  // `as const` keeps "tri" as a literal type, which the request's type needs to tell the
  // operations apart.
  const column = { ressource: 'documents', table: 'legal_persons', operation: 'tri' } as const;
  const graph = async () => {
    const body = { projection: 'graph', root_noeud_id: document, depth: 1, max_nodes: 10 };
    return (await anne.functions.invoke('entites/graph', { body })).data.edges.length;
  };
  // Looks at the relation from four places: the row's cells, the sort of the whole column, the
  // graph and the list of approvals. A refusal or its undoing has to show in all four at once.
  const sight = async () => [
    (await read('documents', document)).relations.length,
    (await value(relations.relations_colonne(column))).operation === 'tri' &&
      Object(await value(relations.relations_colonne(column))).lignes.includes(document),
    await graph(),
    await proposals(),
  ];
  expect(await sight()).toEqual([1, true, 1, 1]);

  // Unknown ids do not make the whole request fail: one relation is refused and the other id is
  // counted under `introuvables`.
  const refusal = await value(relations.refuser_relations({ relation_ids: [id, NOBODY] }));
  expect(refusal).toMatchObject({ refusees: 1, deja_approuvees: 0, introuvables: 1 });
  expect(await sight()).toEqual([0, false, 0, 0]);
  // The insert that worked above now creates nothing, so an analysis that finds the same mention
  // again does not bring the proposal back.
  expect(await propose('mentions', document, company)).toBe('');

  // Moves the expiry an hour ahead, so that the next refusals cannot be due to a receipt that has
  // run out.
  await in_firm((tx) => tx.run(`update recus_refus set expires_at = now() + interval '1 hour'`));
  await sign_in('marc@centre.fr');
  // The whole refusal answer is not a valid request, even though it contains the receipt's id.
  // Only `recu_id` may be sent, as below.
  expect(await outcome_of(relations.annuler_refus(refusal))).toBe(
    'Relation incomplète : un type et une entité cible sont requis.',
  );
  const { recu_id } = refusal;
  // Now the form is right, and what stops the call is that someone else made the refusal.
  expect(await outcome_of(relations.annuler_refus({ recu_id }))).toMatch(/autre personne/);
  await sign_in('anne@centre.fr');
  expect(await value(relations.annuler_refus({ recu_id }))).toEqual({ domain: 'relations', restaurees: 1 });
  expect(await sight()).toEqual([1, true, 1, 1]);
  // A receipt works once; a second use is refused and does not count as another success.
  expect(await outcome_of(relations.annuler_refus({ recu_id }))).toBe('Ce refus est déjà annulé.');

  const again = await value(relations.refuser_relations({ relation_ids: [id] }));
  // One second in the past is enough to make the new receipt expire without waiting.
  await in_firm((tx) => tx.run(`update recus_refus set expires_at = now() - interval '1 second'`));
  expect(await outcome_of(relations.annuler_refus({ recu_id: again.recu_id }))).toMatch(/le délai est passé/);
  const posed = { type_code: 'mentions', source_noeud_id: document, target_noeud_id: company };
  // Even when the refusal can no longer be undone, a person may still pose the relation by hand,
  // and it is approved directly.
  expect(await value(relations.relations_poser(posed))).toMatchObject({ deja_posee: false, status: 'approved' });
  // Approving the original id finds it already approved, which shows that posing by hand reused
  // the refused relation instead of adding one beside it.
  expect(await value(relations.approuver_relations({ relation_ids: [id] }))).toEqual({
    ...{ approuvees: 0, deja_approuvees: 1, introuvables: 0 },
  });
});

test('targets are found by name, with the relation types that lead to them', async () => {
  const [document, company] = [
    await in_firm((tx) => add_document(tx, { title: 'Contrat de travail' })),
    await new_company('Société Générale d’Édition'),
  ];
  // `change` is spread last, so it replaces the defaults, including with `undefined` to drop the
  // row's id.
  const search = (terme: string, change: object = {}) =>
    value(
      relations.relations_cibles_table({
        ...{ ressource: 'documents', ligne_id: document, table: 'legal_persons', terme },
        ...change,
      }),
    );
  // Accents and capitals do not count, and "édit" is enough to find "Édition".
  const { ligne, cibles } = await search('generale édit');
  expect([ligne, cibles.map(({ noeud_id }) => noeud_id)]).toEqual([
    { nature: 'document', noeud_id: document },
    [company],
  ]);
  // One target can be reached by types in both directions, each worded as seen from the document.
  expect(cibles[0]?.types).toContainEqual({ type_code: 'edite_par', sens: 'sortant', libelle: 'édité par' });
  expect(cibles[0]?.types).toContainEqual({ type_code: 'signataire_de', sens: 'entrant', libelle: 'signé par' });
  // A term that is too short is not an error: the list is empty and a degradation says why.
  expect(await search('g')).toMatchObject({ cibles: [], degradations: [{ code: 'TERME_TROP_COURT' }] });
  // An unknown row does not stop the search. The company is still found, while the row's node is
  // null and a degradation reports it.
  expect(await search('generale', { ligne_id: NOBODY })).toMatchObject({
    ...{ ligne: { noeud_id: null }, cibles: [{ noeud_id: company }], degradations: [{ code: 'LIGNE_SANS_NOEUD' }] },
  });
  // A document in the trash still leads to its node. It is restored straight afterwards because
  // the next search must find it as a target.
  await in_firm((tx) => tx.run('update documents set deleted_at = now() where id = $1', [document]));
  expect((await search('generale')).ligne.noeud_id).toBe(document);
  await in_firm((tx) => tx.run('update documents set deleted_at = null where id = $1', [document]));
  // With no row id, the nature of the row is enough to know which types apply. The words of the
  // term may also come in another order than in the title.
  const of_person = { ressource: 'natural_persons', ligne_id: undefined, nature_ligne: 'personne_physique' };
  expect((await search('travail contrat', { ...of_person, table: 'documents' })).cibles).toMatchObject([
    { designation: 'Contrat de travail', ref_id: document },
  ]);
  const no_type = { ressource: 'parcels', nature_ligne: 'parcelle_cadastrale', table: 'juridictions', terme: 'ab' };
  expect(await outcome_of(relations.relations_cibles_table(no_type))).toMatch(/^Aucun type de relation/);

  // The limit equals the number of matches, so nothing is cut and `tronque` stays false.
  const by_type = await value(relations.relations_cibles({ type_code: 'edite_par', terme: 'edition', limite: 1 }));
  expect(by_type).toMatchObject({ cibles: [{ noeud_id: company }], tronque: false });
});

test('a whole table is sorted and filtered by what its rows are related to', async () => {
  const [zoe, ada] = [await new_person('Zola'), await new_person('Ader')];
  const [first, second] = await in_firm(async (tx) => [await add_document(tx), await add_document(tx, { title: 'b' })]);
  // The first document gets the author whose name sorts last, so sorting by author has to reverse
  // the order of creation.
  await propose('a_pour_auteur', first ?? '', zoe);
  await propose('a_pour_auteur', second ?? '', ada);
  const column = { ressource: 'documents', table: 'natural_persons' };
  const ask = async (criterion: object) =>
    Object(await value(relations.relations_colonne({ ...column, ...Object(criterion) })));

  const sorted = await ask({ operation: 'tri' });
  expect(sorted.lignes.indexOf(second)).toBeLessThan(sorted.lignes.indexOf(first));
  // There is one rank for each row of the total, not only for the two documents compared above.
  expect(sorted.rangs).toHaveLength(sorted.total);
  // A capital and a circumflex that the name does not have must not prevent the match.
  expect((await ask({ operation: 'contient', terme: 'ZÔLA' })).lignes).toEqual([first]);
  expect(await ask({ operation: 'lie_a', cible_id: ada })).toMatchObject({
    ...{ lignes: [second], cible: { libelle: 'Marie ADER', nature: 'personne_physique' } },
  });
  // Both persons have the same first name, so the search among the column's values gives the two
  // of them.
  expect((await ask({ operation: 'valeurs', terme: 'marie' })).cibles).toHaveLength(2);
  // `total` keeps counting all the matching rows, 2 here, when the limit lets only one through.
  expect(await ask({ operation: 'tri', limite: 1 })).toMatchObject({ tronque: true, total: 2 });
});

test('a name is found however many documents there are', async () => {
  const clement = await new_person('Clément');
  // The term "ment" also occurs in the normalised label of these 6000 documents, "document::1" and
  // so on. They must neither appear in the result nor crowd out the one person whose name contains
  // it.
  await in_firm((tx) =>
    tx.run(
      `insert into noeuds (company_id, type_id, label, label_norm)
       select $1, id, 'Pièce', 'document::' || n from types_entites, generate_series(1, 6000) as n
       where code = 'document'`,
      [firm.company_id],
    ),
  );
  const { cibles } = await value(relations.relations_cibles({ type_code: 'mentions', terme: 'ment' }));
  expect(cibles.map(({ noeud_id }) => noeud_id)).toEqual([clement]);
});

describe('what can’t be right is refused without a call', () => {
  // A valid request on its own; each case below spoils it with one change.
  const rows = { ressource: 'documents', ligne_ids: [NOBODY] };
  // Gives distinct texts, so a long list is refused for its length and not for duplicates. The 101
  // row ids, "0" to "100", are not UUIDs either, yet the message is about their number: the count
  // is checked before the form.
  const many = (count: number, text: string) => Array.from({ length: count }, (_, index) => `${text}${index}`);
  test.each([
    [{ ressource: 'legal_persons' }, 'Liste des tables invalide'],
    [{ sens: 'entrant' }, 'Le sens des relations exige'],
    [{ tables: many(17, 't') }, 'Trop de tables'],
    [{ tables: [] }, 'Liste des tables invalide'],
    [{ tables: ['a', 'a'] }, 'Liste des tables invalide'],
    [{ tables: ['A'] }, 'Table invalide'],
    [{ ligne_ids: many(101, '') }, 'Trop de lignes'],
    [{ ligne_ids: ['x'] }, 'Identifiant de ligne invalide'],
    [{ ligne_ids: 'x' }, 'Liste des identifiants'],
    [{ ressource: 'Documents' }, 'Ressource inconnue'],
    [{ autre: 1 }, 'La lecture des relations contient'],
  ])('a read with %j: "%s…"', async (change, message) => {
    // The spy lets requests through and only records them, so the check below proves that none was
    // sent.
    const calls = vi.spyOn(globalThis, 'fetch');
    // `Object` loosens the type, which lets the test send shapes that the compiler would reject.
    // Only the beginning of each message is compared.
    expect(await outcome_of(relations.relations_lire(Object({ ...rows, ...change })))).toMatch(
      new RegExp(`^${message}`),
    );
    expect(calls).not.toHaveBeenCalled();
    calls.mockRestore();
  });
});

// The third case has five codes and loses four, the most that are taken off. "ABC" is too short to
// count as a code, and the last text is nothing but a code, so the fallback is shown.
test.each([
  ['RELATION: HORS_CONTRAT: Rien à relier.', 'Rien à relier.'],
  ['ABC: reste', 'ABC: reste'],
  ['AAAA: BBBB: CCCC: DDDD: EEEE: reste', 'EEEE: reste'],
  [' RELATION_REFUSED: ', 'sinon'],
])('%j is shown as %j', (text, expected) => expect(errors.strip_code_prefixes(text, 'sinon')).toBe(expected));

test('namesakes are told apart by what differs: date of birth, town, number', async () => {
  // Everyone gets the same name, so only the values passed in can tell them apart.
  const person = (values: object) => new_entity('personne_physique', { nom: 'Dupuis', prenoms: ['Marie'], ...values });
  await person({ date_naissance: '1978-05-04', adresse_postale: '12 rue du Héron\n69003 Lyon' });
  // The town is found even when a country follows it, and the postcode is dropped: "75011 Paris,
  // France" gives "Paris".
  await person({ date_naissance: '1991-01-20', adresse_postale: '3 quai Y, 75011 Paris, France' });
  // A four-digit postcode is kept with its town, so the detail is "1000 Bruxelles".
  await person({ adresse_postale: '4 place Neuve\n1000 Bruxelles' });
  // With neither date nor address there is nothing to show, and the detail is null.
  await person({});
  await new_entity('personne_morale', { denomination: 'Dupuis', siren: '552100554' });
  const details = async (table: string) => {
    const request = { ressource: 'natural_persons', nature_ligne: 'personne_physique', table, terme: 'dupuis' };
    const { cibles } = await value(relations.relations_cibles_table(request));
    return cibles.map(({ detail }) => detail);
  };
  // Sorting makes the check independent of the order of the answer. Values are compared as text,
  // so null counts as "null" and comes after the digits.
  expect((await details('natural_persons')).toSorted()).toEqual([
    '1000 Bruxelles',
    '1978-05-04 · Lyon',
    '1991-01-20 · Paris',
    null,
  ]);
  // For a company the detail is its SIREN number, accepted with or without spaces between the
  // groups of three digits.
  expect(await details('legal_persons')).toEqual([expect.stringMatching(/^SIREN 552 ?100 ?554$/)]);
});
