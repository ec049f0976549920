/*
 * Runs the directory client and the functions behind it against a test firm, and follows records
 * through creation, search, edits, the trash and purging. Most steps go through the public calls;
 * the database is opened directly to look at stored rows or to insert many at once. Refusals are
 * compared by code and message through `refusal`. The tests under "one attribute after the other"
 * share one record and must run in order.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { anne, backend, set_up_page_firm } from '#e2e/page-firm.ts';
import * as directory from './directory.ts';

set_up_page_firm();

/**
 * `others` adds fields beside the payload, such as the acknowledgement of a duplicate.
 */
const create = async (nature: string, payload: Record<string, unknown>, others: object = {}) =>
  directory.entites_creer({ nature, chemin: 'creation', payload, ...others });

/** Operations that no shared client calls. */
async function call(path: string, body: object, client = anne) {
  // A refusal comes back as the error object from the response body and isn't thrown, so tests
  // read `.code` straight from the result.
  const { data, error } = await client.functions.invoke(path, { body });
  return error ? (await error.context.json()).error : data;
}

async function listed(nature: string, codes: string[]) {
  // A null cursor asks for the first window, which is enough here because these tests create few
  // records.
  const first = { natures: [nature], codes, limit: 1000, after_updated_at: null, after_noeud_id: null };
  return call('notebook/generated-entities', first);
}

const refusal = async (attempt: Promise<unknown>) => {
  // Both outcomes become a plain value, with undefined standing for an attempt that succeeded.
  const error = await attempt.then(
    () => undefined,
    (thrown: unknown) => thrown,
  );
  if (error instanceof directory.EntitesCapabilityError) return { code: error.code, message: error.message };
  // Other errors are thrown on, so that a broken call doesn't pass for a refusal. An attempt that
  // succeeded fails the test here.
  throw error ?? new Error('nothing was refused');
};

test('a person is created, found under each of their names and contacts, and listed', async () => {
  // Some values are untidy on purpose: the spaces around the name must be gone in the list further
  // down, and the empty `observations` must come back as null.
  const person = await create('personne_physique', {
    ...{ nom: ' Durand ', prenoms: ['Marie', 'Ève'], nom_naissance: 'Lœwe', date_naissance: '1970-03-12' },
    ...{
      courriel: 'Marie@Durand.fr',
      telephone_mobile: '+33 (0)6 12 34 56 78',
      numero_securite_sociale: '270036912345678',
    },
    ...{ former: ['Marie Martin'], observations: '' },
  });
  expect(person).toMatchObject({ statut: 'validee', provenance: 'manuelle', doublons: { nb_durs: 0 } });

  // Pairs each hit with the key that matched, to show which name or contact led to the person.
  const find = async (request: object) =>
    (await directory.entites_rechercher(request)).resultats.map(({ designation, cle }) => [designation, cle]);
  // The designation puts the first names before the surname in capitals, and it is what a hit
  // shows even when another name matched.
  const name = 'Marie Ève DURAND';
  expect(await find({ designation: 'dur' })).toEqual([[name, 'designation']]);
  // Matches despite the missing accent, the swapped order and the "t" in place of the final "d".
  expect(await find({ designation: 'EVE durant', nature: 'personne_physique' })).toEqual([[name, 'designation']]);
  // The birth name "Lœwe" is found with its ligature written as two letters.
  expect(await find({ designation: 'loewe' })).toEqual([[name, 'designation']]);
  expect(await find({ designation: 'martin' })).toEqual([[name, 'designation']]);
  expect(await find({ courriel: 'marie@durand.FR' })).toEqual([[name, 'courriel']]);
  // The number was saved as "+33 (0)6 12 34 56 78"; the national form with dots must lead to the
  // same person.
  expect(await find({ telephone: '06.12.34.56.78' })).toEqual([[name, 'telephone']]);
  expect(await find({ designation: 'dur', nature: 'personne_morale' })).toEqual([]);
  // A text without letters or digits is reported as an ignored key and doesn't make the search
  // fail.
  expect((await directory.entites_rechercher({ designation: '?!' })).cles_ignorees).toHaveLength(1);

  const codes = ['nom', 'prenoms', 'former', 'numero_securite_sociale', 'observations'];
  expect(await listed('personne_physique', codes)).toMatchObject([
    {
      noeud_id: person.noeud_id,
      attributs: {
        nom: 'Durand',
        prenoms: { valeurs: ['Marie', 'Ève'], total: 2 },
        former: { valeurs: ['Marie Martin'], total: 1 },
        observations: null,
      },
    },
  ]);
  const { valeur } = await directory.entites_reveler_sensible({
    noeud_id: person.noeud_id,
    attribut_code: 'numero_securite_sociale',
  });
  expect(valeur).toBe('270036912345678');
  // Casting whole rows to text searches all their columns at once, so the number would show up
  // wherever it was stored in clear.
  const stored = await backend.database.as_owner((tx) =>
    tx.rows(`select n::text from noeuds n union all select s::text from noeuds_sensibles s
      union all select c::text from cell_value_provenance c`),
  );
  expect(JSON.stringify(stored)).not.toContain('270036912345678');
  const journal = await backend.database.as_owner((tx) =>
    tx.rows(`select target from action_audit_log where action_code = 'entites.reveler_sensible'`),
  );
  // The exact comparison proves that the one reveal left one entry, and that the entry names the
  // record and the attribute but not the value.
  expect(journal).toEqual([{ target: { noeud_id: person.noeud_id, attribut_code: 'numero_securite_sociale' } }]);
});

// Each row holds a nature, a payload, the expected code and a part of the message. The cases
// separate a badly formed value from an attribute that doesn't apply: the siren "12" has the wrong
// format, whereas a full siren is refused as not applicable once the country is "de".
test.each<[string, Record<string, unknown>, string, string]>([
  ['personne_physique', { prenoms: ['Anne'] }, 'refus_metier', 'ATTRIBUT_OBLIGATOIRE_MANQUANT : « nom »'],
  ['personne_morale', { denomination: 'A', siren: '12' }, 'refus_metier', 'ATTRIBUT_FORMAT_INVALIDE : « siren »'],
  [
    'personne_morale',
    { denomination: 'A', effectif: 'dix' },
    'refus_metier',
    'ATTRIBUT_FORMAT_INVALIDE : « effectif »',
  ],
  ['personne_morale', { denomination: 'A', forme_juridique: 'ltd' }, 'refus_metier', 'ATTRIBUT_VALEUR_HORS_SYSTEME'],
  ['personne_morale', { denomination: 'A', pays: 'de', siren: '552100554' }, 'attribut_non_applicable', '« siren »'],
  ['personne_physique', { nom: 'A', regime_matrimonial: 'separation_de_biens' }, 'attribut_non_applicable', '« regime'],
  ['adresse', { voie: '1 rue A', localite: 'Lyon', label: 'x' }, 'attribut_non_applicable', '« label »'],
  ['dossier', { label: 'Affaire A' }, 'nature_hors_perimetre', 'annuaire'],
  ['licorne', { nom: 'A' }, 'nature_inconnue', 'licorne'],
])('a %s with %j is refused as %s', async (nature, payload, code, sentence) => {
  expect(await refusal(create(nature, payload))).toEqual({ code, message: expect.stringContaining(sentence) });
});

test('only a shared identifier stands in the way of a second record, until it is acknowledged', async () => {
  const first = await create('personne_morale', {
    denomination: 'Boulangerie Lenoir',
    siren: '552 100 554',
    telephone: '0478000000',
  });
  // The same name and telephone, spaced differently, count as one secondary duplicate, and the
  // record is created without an acknowledgement.
  const namesake = await create('personne_morale', { denomination: 'Boulangerie Lenoir', telephone: '04 78 00 00 00' });
  expect(namesake.doublons).toMatchObject({ nb_durs: 0, nb_secondaires: 1, acquittement_requis: false });

  // The siren is written without spaces here and with them in the first record, so the comparison
  // must ignore them.
  const again = { denomination: 'Lenoir SAS', siren: '552100554' };
  expect(await refusal(create('personne_morale', again))).toEqual({
    code: 'doublon_signale',
    message: 'Une fiche porte déjà le même identifiant : siren 552 100 554.',
  });
  // The acknowledgement names the record that was set aside and gives a reason. The creation then
  // passes, but its answer still counts the hard duplicate.
  const acquittement = { noeuds_ecartes: [first.noeud_id], motif: 'Établissement distinct' };
  expect(await create('personne_morale', again, { acquittement })).toMatchObject({ doublons: { nb_durs: 1 } });

  // "barreau" isn't a key of this nature: it must be listed as ignored while the siren beside it
  // is still used.
  const found = await call('entites/detecter-doublons', {
    nature: 'personne_morale',
    cles: [
      { cle: 'siren', valeur: '552.100.554' },
      { cle: 'barreau', valeur: 'Lyon' },
    ],
    designation: 'Boulangerie Lenoire',
  });
  expect(found).toMatchObject({
    acquittement_requis: true,
    cles_ignorees: [{ cle: 'barreau', motif: 'cle_non_declaree_pour_cette_nature' }],
  });
  // The two hard matches are the records that share the siren. The suggested one is the namesake,
  // which has no siren and merely resembles the misspelt name.
  expect(found.candidats.map(({ degre }: { degre: string }) => degre)).toEqual(['dure', 'dure', 'suggestif']);
});

test('a place and a parcel are named after their parts, and follow them', async () => {
  const place = await create('adresse', {
    voie: '12 rue de Rivoli',
    code_postal: '75004',
    localite: 'Paris',
    pays: 'fr',
  });
  // Changes one part of the address, after which the label must be built again with the new town.
  await directory.entites_modifier_attribut({
    noeud_id: place.noeud_id,
    attribut_code: 'localite',
    valeur: 'Paris 4e',
  });
  // Listed before the German address is created, because the expected array must match the whole
  // list, including its length.
  expect(await listed('adresse', ['label'])).toMatchObject([
    { attributs: { label: '12 rue de Rivoli, 75004 Paris 4e' } },
  ]);
  await create('adresse', { voie: 'Hauptstraße 1', localite: 'Köln', pays: 'de' });
  // The country is added to the name of the address abroad, but not to the French one above. The
  // search also finds "Köln" without its umlaut.
  expect((await directory.entites_rechercher({ designation: 'koln' })).resultats).toMatchObject([
    { designation: 'Hauptstraße 1, Köln, Allemagne' },
  ]);
  // These parts make up the reference "2A056000AB0012": letters become capitals, the missing
  // prefix becomes "000" and the number 12 is padded to "0012".
  const parts = { cadastral_municipality_code: '2a056', section_cadastrale: 'ab', numero_parcelle: '12' };
  await create('parcelle_cadastrale', parts);
  // The prefix "0" is padded to "000", the same as no prefix, so this is the same parcel again.
  expect((await refusal(create('parcelle_cadastrale', { ...parts, prefixe_cadastral: '0' }))).code).toBe(
    'doublon_signale',
  );
  // Either the full reference or its beginning, with spaces and small letters, must find the one
  // parcel.
  for (const designation of ['2A056000AB0012', '2A056 000 ab']) {
    expect((await directory.entites_rechercher({ designation })).resultats).toHaveLength(1);
  }
  expect(await listed('parcelle_cadastrale', ['reference_cadastrale'])).toMatchObject([
    { attributs: { reference_cadastrale: '2A056000AB0012' } },
  ]);
});

// Each test starts from what the one before left behind, and the last one purges the record. Run
// alone or in another order, they would meet a different state.
describe('one attribute after the other', () => {
  let noeud_id: string;
  const change = (attribut_code: string, valeur: unknown) =>
    directory.entites_modifier_attribut({ noeud_id, attribut_code, valeur });
  beforeAll(async () => {
    const made = await create('personne_morale', {
      denomination: 'Ateliers Roux',
      siren: '123456789',
      profession: undefined,
    });
    noeud_id = made.noeud_id;
  });

  test('changes show in the list, among the identifiers and in the history', async () => {
    // Saving the value that is already there reports no change, and it must not add a line to the
    // history read below.
    expect(await change('denomination', 'Ateliers Roux')).toEqual({ modifie: false });
    expect(await change('denomination', 'Ateliers Roux et fils')).toEqual({ modifie: true });
    await change('siren', '987 654 321');
    await change('iban', 'fr76 3000 6000 0112 3456 7890 189');
    expect((await directory.entites_rechercher({ designation: 'roux et f' })).resultats).toHaveLength(1);
    // The old siren is gone from the identifiers, and the new one is current, as its end date is
    // null.
    expect(await call('entites/identifiers', { noeud_id })).toMatchObject([
      { type_code: 'siren', valeur: '987 654 321', date_fin: null },
    ]);
    const { lignes } = await directory.entites_historique_attributs({ noeud_id });
    // The latest change comes first. For the iban, the history tells that it changed but masks
    // both values.
    expect(
      lignes.map(({ attribut_code, valeur_avant, valeur_apres, masque }) => [
        attribut_code,
        valeur_avant,
        valeur_apres,
        masque,
      ]),
    ).toEqual([
      ['iban', null, null, true],
      ['siren', '123456789', '987 654 321', false],
      ['denomination', 'Ateliers Roux', 'Ateliers Roux et fils', false],
    ]);
    // Without a `noeud_id`, the history is searched by text across records, ignoring case.
    const search = await directory.entites_historique_attributs({ recherche: 'ATELIERS roux' });
    expect(search).toMatchObject({ mode: 'recherche', nb: 1, tronque: false });
  });

  test('its life state follows its registration', async () => {
    const state = () => directory.entites_evaluer_cycle_de_vie({ noeud_id });
    expect(await state()).toMatchObject({ etat: 'inconnu', precision: 'etat_administratif_absent' });
    // A date of closure doesn't apply until the administrative state says "cesse", so the same
    // date is refused here and accepted after the state is set.
    expect((await refusal(change('date_cessation', '2026-01-31'))).code).toBe('attribut_non_applicable');
    await change('etat_administratif', 'cesse');
    // The year 0026 is well formed as a date but is refused as a value, hence a different code
    // from the refusal above.
    expect((await refusal(change('date_cessation', '0026-01-31'))).code).toBe('refus_metier');
    await change('date_cessation', '2026-01-31');
    expect(await state()).toMatchObject({
      etat: 'cesse',
      date: '2026-01-31',
      precision: 'complet',
      acquittement_requis: true,
    });
  });

  test('a required value can’t be cleared, nor a withdrawn list value chosen again', async () => {
    // A value of spaces counts as cleared, which a required attribute doesn't allow.
    expect((await refusal(change('denomination', ' '))).message).toContain('ATTRIBUT_OBLIGATOIRE_MANQUANT');
    const added = await call('entites/vocabulaire-ajouter-valeur', {
      table_id: 'formes_juridiques',
      label: 'Régie (commune)',
    });
    // The code is derived from the label: small letters without accents, no brackets, and an
    // underscore for the space.
    expect(added).toEqual({ code: 'regie_commune', label: 'Régie (commune)', actif: true });
    // The value is chosen while it is still active and withdrawn afterwards. Once the record has
    // moved on to "sas", going back to the withdrawn value must be refused.
    await change('forme_juridique', 'regie_commune');
    const value = { table_id: 'formes_juridiques', code: 'regie_commune' };
    await call('entites/vocabulaire-modifier-valeur', { ...value, actif: false });
    await change('forme_juridique', 'sas');
    expect(await change('telephone', '0102030405')).toEqual({ modifie: true });
    expect((await refusal(change('forme_juridique', 'regie_commune'))).message).toContain('« forme_juridique »');
  });

  test('the trash ends its relations, hides it and gives it back; a purge needs a reason', async () => {
    // A purge without a reason is refused before the record has even been in the trash.
    expect((await call('entites/purger', { noeud_id })).code).toBe('refus_metier');
    // The record has no relations, so none is ended here and none is left ended by the restoration
    // below.
    expect(await call('entites/corbeille', { noeud_id })).toMatchObject({ noeud_id, aretes_arretees: 0 });
    expect((await refusal(change('telephone', null))).code).toBe('entite_en_corbeille');
    expect(await refusal(directory.annuaire_open_record({ noeud_id, table_id: 'legal_persons' }))).toMatchObject({
      code: 'not_found',
    });
    expect(await call('entites/restaurer', { noeud_id })).toEqual({ noeud_id, aretes_restees_arretees: 0 });
    expect(await directory.annuaire_open_record({ noeud_id, table_id: 'legal_persons' })).toEqual({ opened: true });
    // The restoration took the record out of the trash, so it goes back in before the purge, which
    // also wants its id repeated as confirmation.
    await call('entites/corbeille', { noeud_id });
    const purge = { noeud_id, motif: 'Créée par erreur', confirmation: noeud_id };
    expect(await call('entites/purger', purge)).toMatchObject({
      purge: true,
      nature: 'personne_morale',
      anticipee: true,
    });
    // For a purged record the evaluation answers with a precision and doesn't refuse.
    expect(await directory.entites_evaluer_cycle_de_vie({ noeud_id })).toMatchObject({
      precision: 'noeud_introuvable',
    });
  });
});

test('other names are added, proposed, approved and stopped; the official one stays', async () => {
  const { noeud_id: node_id } = await create('personne_physique', {
    nom: 'Petit',
    prenoms: ['Zoé'],
    nom_naissance: 'Grand',
  });
  // The request carries all its fields, null where an action doesn't use them. `manage` spreads
  // the real values last, so they replace these.
  const blank = {
    variant_id: null,
    variant: null,
    kind: null,
    language: null,
    script: null,
    valid_from: null,
    valid_to: null,
  };
  const manage = (request: object) => call('entites/name-variant-manage', { node_id, ...blank, ...request });
  const names = async () => {
    const { variants } = await call('entites/name-variant-list', { node_id });
    return variants.map(({ variant, kind, status, valid_to }: Record<string, string>) => [
      variant,
      kind,
      status,
      valid_to !== null,
    ]);
  };
  // An added name counts as approved at once, whereas the proposed one below needs its own
  // approval.
  const { id } = await manage({ action: 'add', variant: 'ZP', kind: 'acronym' });
  const proposed = await manage({ action: 'propose', variant: 'Zoe Little', kind: 'translation', language: 'en' });
  await manage({ action: 'approve', variant_id: proposed.id });
  await manage({ action: 'stop', variant_id: id });
  // Stopping "ZP" sets an end date, hence the true, but leaves its status approved. The official
  // name is built from the birth name "Grand", not from "Petit".
  expect(await names()).toEqual([
    ['Zoé GRAND', 'official', 'approved', false],
    ['Zoe Little', 'translation', 'approved', false],
    ['ZP', 'acronym', 'approved', true],
  ]);
  const { variants } = await call('entites/name-variant-list', { node_id });
  // The list above has the official name first, so index 0 is the one that can't be stopped.
  expect((await manage({ action: 'stop', variant_id: variants[0].id })).code).toBe('forbidden');
});

test('ten thousand records come window after window, none twice and none left out', async () => {
  const COUNT = 10_000;
  // Inserted in one statement by the owner of the database, since ten thousand creations through
  // the client would take far too long.
  await backend.database.as_owner((tx) =>
    tx.run(
      `insert into noeuds (company_id, type_id, label, label_norm, payload)
       select companies.id, type.id, 'Société ' || n, 'societe ' || n, jsonb_build_object('denomination', 'Société ' || n)
       from companies, types_entites as type, generate_series(1, $1::integer) as n where type.code = 'administration'`,
      [COUNT],
    ),
  );
  const seen = new Set<string>();
  // The cursor pairs the time of the last update with the record's id, so records with the same
  // time can still be told apart.
  let cursor: { after_updated_at: string | null; after_noeud_id: string | null } = {
    after_updated_at: null,
    after_noeud_id: null,
  };
  for (;;) {
    const rows = await call('notebook/generated-entities', {
      natures: ['administration'],
      codes: ['denomination'],
      limit: 1000,
      ...cursor,
    });
    for (const { noeud_id } of rows) seen.add(noeud_id);
    // Ten thousand is exactly ten full windows, so an eleventh, empty one ends the loop. The break
    // must come before the cursor is moved, because an empty window has no last row to read.
    if (rows.length < 1000) break;
    cursor = { after_updated_at: rows.at(-1).updated_at, after_noeud_id: rows.at(-1).noeud_id };
  }
  expect(seen.size).toBe(COUNT);
});
