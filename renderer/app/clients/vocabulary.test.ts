/*
 * Runs the vocabulary clients, and the procedures and functions of the back end, as a member of a
 * test firm. It covers reading the dictionary and the profiles, then the firm's own labels with
 * their approval, then its own list values. The last test looks from a second firm for what the
 * earlier ones wrote, so it belongs after them.
 */
import { expect, test } from 'vitest';
import type { ConceptLabelSetRequest } from '#contract/directory/natures-and-labels.ts';
import { anne, backend, set_up_page_firm } from '#e2e/page-firm.ts';
import { open_firm } from '#e2e/test-backend.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import * as labels from './concept-labels.ts';
import * as directory from './directory.ts';
import * as lists from './value-lists.ts';

set_up_page_firm();

/**
 * Drops the error of the procedure: a failed one yields null, and the test then fails on the
 * comparison.
 */
const rpc = async (name: string, parameters: object) => (await anne.rpc(name, parameters)).data;
/**
 * Returns the body of a refusal instead of throwing it. A refusal and an added value both have a
 * `code`, so a test must compare the exact code to tell them apart.
 */
async function call(path: string, body: object, client = anne) {
  const { data, error } = await client.functions.invoke(path, { body });
  return error ? (await error.context.json()).error : data;
}

test('the vocabulary holds every nature, relation type and value list that the modules name', async () => {
  const { dictionary, tables } = await directory.entites_natures('en');
  const natures = dictionary.map(({ code }) => code);
  const named = MANIFEST_TABLES.flatMap((table) => table.natures);
  // The dictionary may hold more natures than the modules name, but not fewer.
  expect(natures).toEqual(
    expect.arrayContaining([
      ...named,
      ...MODULE_MANIFEST.flatMap((module) => module.declared_natures.map(({ code }) => code)),
    ]),
  );
  expect(dictionary.find(({ code }) => code === 'juridiction')?.label).toBe('Court');
  expect(tables.find(({ table_id }) => table_id === 'legal_persons')?.natures).toMatchObject([
    { code: 'personne_morale', label: 'Legal person', moteur_doublons: 'applique' },
  ]);
  const relation_codes = MODULE_MANIFEST.flatMap((module) => module.declared_relationship_types ?? []);
  const { data: relations } = await anne.from('types_relations').select('code').in('code', relation_codes);
  // A row comes back once however often its code is asked for, so this also needs the modules to
  // declare distinct codes.
  expect(relations).toHaveLength(relation_codes.length);

  // A table without a value list gives an empty array, which `flatMap` drops.
  const list_codes = MANIFEST_TABLES.flatMap((table) => ('referentiel' in table && table.referentiel) || []);
  const read = await lists.read_active_value_lists([
    ...list_codes,
    ...['pays', 'formes_exercice', 'profils_relationnels', 'langues', 'tons_redactionnels', 'types_identifiants'],
  ]);
  // The code is compared along with the result so that a failure names the list that is too short.
  for (const [code, values] of Object.entries(read.valeurs)) expect([code, values.length > 2]).toEqual([code, true]);
  // France before Afghanistan shows that the list has an order of its own, not the alphabetical
  // one.
  expect(read.valeurs['pays']?.slice(0, 2).map(({ label }) => label)).toEqual(['France', 'Afghanistan']);
});

test('a profile is read for a legal system, in a language', async () => {
  expect(await rpc('applicable_legal_systems', { p_code: 'fr' })).toEqual(['fr', 'universal']);
  expect(await rpc('applicable_legal_systems', { p_code: '' })).toEqual(['universal']);
  const system_of = (p_payload: object) => rpc('legal_system_for_payload', { p_payload });
  // No country gives French law, a country without a system of its own gives the universal one,
  // and a subdivision can decide: Canada with `ca-qc` gives Quebec.
  expect(await Promise.all([{}, { pays: 'de' }, { pays: 'ca', subdivision: 'ca-qc' }].map(system_of))).toEqual([
    'fr',
    'universal',
    'ca-qc',
  ]);
  expect(await rpc('known_firm_legal_systems', { p_language: 'en' })).toEqual([
    { code: 'fr', label: 'French law' },
    { code: 'ca-qc', label: 'Quebec law' },
  ]);

  // This function spells the shared pack `universel`, where the procedures say `universal`.
  const { lignes } = await call('entites/attribute-profile', {
    mode: 'profile',
    nature_code: 'adresse',
    packs: ['fr', 'universel'],
  });
  const localized = await rpc('localized_attribute_profile_by_codes', {
    ...{ p_nature_code: 'adresse', p_category_code: null, p_system: 'fr', p_language: 'en' },
  });
  // Both ways of reading the profile must give the same attributes from the same packs, in the
  // same order.
  expect(localized.map(({ code, pack }: Record<string, string>) => [code, pack])).toEqual(
    lignes.map(({ attribut_code, pack }: Record<string, string>) => [attribut_code, pack]),
  );
  expect(localized).toContainEqual(
    expect.objectContaining({
      code: 'code_postal',
      pack: 'fr',
      label: 'Postal code',
      contraintes: { regex: '^[0-9]{2} ?[0-9]{3}$', enforced: ['regex'] },
    }),
  );
  const { codes } = await call('entites/attribute-profile', { mode: 'sensitive_codes' });
  expect(codes).toEqual(['iban', 'numero_piece_identite', 'numero_securite_sociale']);
});

test('the firm sets its own labels: an administrator at once, a member after approval', async () => {
  const { data } = await anne.from('types_attributs').select('id').eq('code', 'denomination').single();
  const concept = { kind: 'attribute', source_id: data?.id } as const;
  // `others` is spread last, so it overrides the defaults. A null `expected_revision` says that
  // the firm has no such label yet.
  const set = (label: string, others: Partial<ConceptLabelSetRequest> = {}) =>
    labels.concept_labels_set_firm_label({
      ...{ ...concept, label, language: 'fr', legal_system: 'universal', gloss: null },
      ...{ machine_translated: false, expected_revision: null, ...others },
    });
  const shown = async (system: string | null = null) => {
    const request = { ...concept, system };
    // The same request goes in twice, so this also checks that a batch may hold duplicates.
    const read = await labels.concept_labels_read([request, request], 'fr');
    return read.labels.get(labels.concept_label_request_key(request));
  };
  // Turns a rejection into its code. An attempt that passes gives its result instead, which fails
  // the comparison with a code.
  const refused = (attempt: Promise<unknown>) => attempt.catch((error: { code: string }) => error.code);

  expect(await shown()).toBe('Dénomination');
  // `universal` is sent but null comes back, which is why the decision further down names the
  // legal system as null.
  expect(await set('Raison sociale')).toMatchObject({ review_status: 'approved', revision: '1', legal_system: null });
  expect(await set('Dénomination sociale', { legal_system: 'fr' })).toMatchObject({ legal_system: 'fr' });
  // Quebec has no label of its own here, so it falls back on the firm's universal one; French law
  // has one, which wins.
  expect([await shown(), await shown('fr'), await shown('ca-qc')]).toEqual([
    'Raison sociale',
    'Dénomination sociale',
    'Raison sociale',
  ]);
  // The label was set on the attribute, so it also shows in the profile of a nature that uses it.
  const profile = await rpc('localized_attribute_profile_by_codes', {
    p_nature_code: 'juridiction',
    p_system: 'fr',
    p_language: 'fr',
  });
  expect(profile[0]).toMatchObject({ code: 'denomination', label: 'Dénomination sociale' });

  // The universal French label exists since `Raison sociale`, at revision 1, so a null revision is
  // out of date.
  expect(await refused(set('Nom'))).toBe('concept_label_revision_conflict');
  expect(await refused(set('Firma', { language: 'de' }))).toBe('concept_label_pack_language');
  expect(await refused(set('Nom', { legal_system: 'zz' }))).toBe('concept_label_invalid_input');

  // There is no `where`: everyone's role changes, and it must be set back before the approval
  // below.
  await backend.database.as_owner((tx) => tx.run(`update companies_roles set role = 'membre'`));
  // The revision is the right one this time, so the refusal comes from the role and not from a
  // conflict.
  expect(await refused(set('Nom', { expected_revision: '1' }))).toBe('concept_label_refused');
  // The firm has no English label yet, so a member's text goes in as a proposal instead of
  // replacing an approved one.
  const proposal = await set('Corporate name', { language: 'en' });
  expect(proposal.review_status).toBe('proposed');
  const decision = { ...concept, legal_system: null, language: 'en', expected_revision: '1' };
  expect(await refused(labels.concept_labels_approve(decision))).toBe('forbidden');
  await backend.database.as_owner((tx) => tx.run(`update companies_roles set role = 'admin'`));
  // Approving counts as a change: the proposal at revision 1 becomes revision 2.
  expect(await labels.concept_labels_approve(decision)).toMatchObject({ review_status: 'approved', revision: '2' });
  // With the current revision 2, only the state can refuse: an approved label is no longer a
  // proposal.
  expect(await refused(labels.concept_labels_reject({ ...decision, expected_revision: '2' }))).toBe(
    'concept_label_not_proposed',
  );

  const { variants } = await labels.concept_labels_variants_read(concept);
  // The pack's labels have no company and stay beside the firm's. The refused attempts have left
  // no variant.
  expect(variants.map(({ label, company_id, origin }) => [label, company_id === null, origin])).toEqual([
    ['Dénomination', true, 'pack'],
    ['Raison sociale', false, 'human'],
    ['Dénomination sociale', false, 'human'],
    ['Name', true, 'pack'],
    ['Corporate name', false, 'human'],
  ]);
});

test('a firm adds values to a list, and only changes its own', async () => {
  const add = (label: string) => call('entites/vocabulaire-ajouter-valeur', { table_id: 'professions', label });
  expect(await add('Détective privé')).toEqual({ code: 'detective_prive', label: 'Détective privé', actif: true });
  // Case and accents don't make a new value: this label collides with `detective_prive`. The
  // second call names a table that is not a value list.
  const codes = [
    await add('detective PRIVÉ'),
    await call('entites/vocabulaire-ajouter-valeur', { table_id: 'places', label: 'x' }),
  ];
  expect(codes.map(({ code }) => code)).toEqual(['VOCABULAIRE_VALEUR_EXISTE', 'VOCABULAIRE_TABLE_INCONNUE']);
  const change = (code: string, others: object) =>
    call('entites/vocabulaire-modifier-valeur', { table_id: 'professions', code, ...others });
  // `avocat` comes with the system, so the firm can't rename it.
  expect((await change('avocat', { label: 'Conseil' })).code).toBe('VOCABULAIRE_VALEUR_SYSTEME');
  await change('detective_prive', { description: 'Enquêteur', actif: false });

  // The whole list keeps a value that was switched off; the active lists read below leave it out.
  const whole = await lists.read_value_list('professions');
  expect(whole.find(({ code }) => code === 'detective_prive')).toMatchObject({
    origine: 'cabinet',
    actif: false,
    description: 'Enquêteur',
  });
  const active = await lists.read_active_value_lists(['professions']);
  expect(active.valeurs['professions']?.some(({ code }) => code === 'detective_prive')).toBe(false);
  expect(active.revision_fingerprint).not.toBe('');
  set_locale('en');
  const english = await lists.read_active_value_lists(['professions']);
  // The read takes no language and follows the locale. It is set back before the check, so that a
  // failed check doesn't leave English to the next test.
  set_locale('fr');
  expect(english.valeurs['professions']?.find(({ code }) => code === 'notaire')?.label).toBe('Notary');
});

test('another firm sees none of it', async () => {
  const zoe = await open_firm(backend, 'Cabinet voisin', 'zoe@voisins.fr');
  // Rows with a company are the values that firms added; the neighbour must not see
  // `detective_prive` among them.
  const { data } = await zoe.from('lists_valeurs').select('code').not('company_id', 'is', null);
  expect(data).toEqual([]);
  const profile = { p_nature_code: 'juridiction', p_system: 'fr', p_language: 'fr' };
  // The pack's label, not the `Dénomination sociale` that the first firm set for the same nature
  // and system.
  expect((await zoe.rpc('localized_attribute_profile_by_codes', profile)).data[0].label).toBe('Dénomination');
});
