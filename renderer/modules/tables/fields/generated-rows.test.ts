/*
 * Checks the generated list from end to end: profiles are read for a legal system, turned into
 * fields, and used to read and shape rows. Most tests write records for the test firm first and
 * then read them through the same clients as the pages. They cover sensitive values, reading by
 * windows and simultaneous edits; the last one needs no stored data and only feeds malformed
 * answers to the parser.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { entites_creer, entites_modifier_attribut } from '#renderer/app/clients/directory.ts';
import { fetch_attributs_adresse, read_nature_attribute_profile, read_sensitive_codes } from './attribute-profiles.ts';
import { build_generated_fields, profile_fields_with } from './generated-fields.ts';
import { parse_window, read_generated_rows } from './generated-rows.ts';
import {
  read_applicable_legal_systems,
  read_known_firm_legal_systems,
  resolve_legal_system_for_payload,
} from './legal-systems.ts';

set_up_page_firm();

const IBAN = 'FR7630006000011234567890189';

test('profiles are read along the chain of a legal system, in the language asked', async () => {
  expect(await resolve_legal_system_for_payload({ pays: 'fr' })).toBe('fr');
  const chain = await read_applicable_legal_systems('fr');
  // Only the two ends are fixed, so packs may be added between them. The last one is `universal`
  // in the server's answer and is renamed by the reader.
  expect([chain[0], chain.at(-1)]).toEqual(['fr', 'universel']);
  expect(await read_known_firm_legal_systems('fr')).toContainEqual({ code: 'fr', label: 'Droit français' });
  expect(await read_sensitive_codes()).toContain('iban');

  // The legal system stays French while the language is English, which shows that labels follow
  // the language and not the system.
  const english = await read_nature_attribute_profile('personne_physique', 'fr', undefined, undefined, 'en');
  expect(english.find(({ attribut_code }) => attribut_code === 'prenoms')?.label).toBe('Given names');
  expect(english.find(({ attribut_code }) => attribut_code === 'iban')?.contraintes?.uppercase).toBe(true);
  expect((await fetch_attributs_adresse('fr', 'fr')).map(({ attribut_code }) => attribut_code)).toContain('pays');
});

test('a list holds names and multiple values; a sensitive value comes only by its reveal', async () => {
  const nature = 'personne_physique';
  const payload = { nom: 'Durand', prenoms: ['Marie', 'Anne'], iban: IBAN };
  await entites_creer({ nature, chemin: 'creation', payload });
  const lignes = await read_nature_attribute_profile(nature, 'fr');
  // `profils_par_nature` is required here: without it, `revelation_pour` would return undefined
  // for every row.
  const set = build_generated_fields({
    ...{ lignes, chain: ['fr', 'universel'], regime: 'liste' },
    profils_par_nature: [{ nature, lignes }],
  });
  const table = { label: 'Personnes', natures: [nature] };
  const rows = await read_generated_rows(table, profile_fields_with(set), firm.company_id, undefined, [
    'nom',
    'prenoms',
  ]);
  expect(rows).toMatchObject([
    { designation: 'Marie Anne DURAND', prenoms: { valeurs: ['Marie', 'Anne'], total: 2 }, iban: null },
  ]);
  // Searches the whole serialized answer, so the value would also be caught under an unexpected
  // key.
  expect(JSON.stringify(rows)).not.toContain(IBAN);
  const reveal = set.sensibles
    .find(({ key }) => key === 'iban')
    ?.revelation_pour?.({ ...rows[0], nature_code: nature });
  expect(await reveal?.reveler(new AbortController().signal)).toBe(IBAN);

  // `iban` was filled in, so its code is in the row's `sensibles` and the result is false. The
  // social security number was not, so the result is true.
  const has_no_value = (key: string, row: object = rows[0] ?? {}) =>
    set.sensibles.find((field) => field.key === key)?.revelation_pour?.({ ...row, nature_code: nature })?.sans_valeur;
  expect([has_no_value('iban'), has_no_value('numero_securite_sociale')]).toEqual([false, true]);
  // As a back end answers that doesn't say it.
  expect(has_no_value('numero_securite_sociale', { ...rows[0], sensibles: null })).toBe(false);
});

test('rows written at the same instant are each read once across windows; a lost window fails the read', async () => {
  // With the same timestamp on all 2000 rows, `after_updated_at` can't tell them apart, and only
  // `after_noeud_id` moves the read forward.
  await in_firm((tx) =>
    tx.run(
      `insert into noeuds (company_id, type_id, label, label_norm, payload)
       select auth.company(), id, n, n, jsonb_build_object('denomination', 'Société ' || n)
       from types_entites, generate_series(1, 2000) as n where code = 'personne_morale'`,
    ),
  );
  const table = { label: 'Sociétés', natures: ['personne_morale'] };
  const rows = await read_generated_rows(table, [], firm.company_id, undefined, ['denomination']);
  // Both numbers are needed: one row read twice and another skipped would still give 2000 rows,
  // but only 1999 distinct names.
  expect([rows.length, new Set(rows.map(({ designation }) => designation)).size]).toEqual([2000, 2000]);

  // Kept before the spy is installed, since `fetch` then refers to the mock.
  const send = fetch;
  const network = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => network.mockRestore());
  // The first window passes and the second request fails. That request starts while the first
  // window is still being shaped, so its error must be held and thrown by the next turn rather
  // than lost.
  network.mockImplementationOnce(send).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(read_generated_rows(table, [], firm.company_id)).rejects.toMatchObject({ name: 'FunctionsFetchError' });
});

test('edits of one record that are sent at the same time all stay', async () => {
  const { noeud_id } = await entites_creer({
    nature: 'personne_physique',
    chemin: 'creation',
    payload: { nom: 'Morvan' },
  });
  const edits = { nom: 'Morvaud', lieu_naissance: 'Brest', prenoms: ['Yann'] };
  // All three requests leave before any answer arrives. If each edit rewrote the whole payload
  // from an earlier reading, the last would erase the others.
  await Promise.all(
    Object.entries(edits).map(([attribut_code, valeur]) =>
      entites_modifier_attribut({ noeud_id, attribut_code, valeur }),
    ),
  );
  expect(await in_firm((tx) => tx.row('select payload from noeuds where id = $1', [noeud_id]))).toMatchObject({
    payload: edits,
  });
});

test('a listing that breaks its contract is refused with a sentence that says where', () => {
  // The path of the first schema issue picks the sentence: `{}` fails with no row index, `[null]`
  // with an index alone, and a list in place of `attributs` with an index and that member's name.
  const row = { noeud_id: crypto.randomUUID(), nature: 'lieu', statut: 'actif', created_at: '', updated_at: '' };
  expect(() => parse_window({})).toThrow('Réponse de liste invalide');
  expect(() => parse_window([null])).toThrow('Ligne de liste invalide');
  expect(() => parse_window([{ ...row, attributs: [] }])).toThrow("Projection d'attributs invalide");
});
