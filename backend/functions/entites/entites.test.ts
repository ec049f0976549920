import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';
import { salute } from './salutation.ts';

let client: SupabaseClient;
beforeAll(async () => {
  client = await open_firm(await open_test_backend(), 'Cabinet', 'anne@cabinet.fr');
});

async function call(path: string, body: object) {
  const { data, error } = await client.functions.invoke(`entites/${path}`, { body });
  if (error) throw new Error(await error.context.text());
  return data;
}
const create = async (nature: string, payload: object): Promise<string> =>
  (await call('creer', { nature, chemin: 'creation', payload })).noeud_id;

test('the history is searched as names are, whatever stands between their words', async () => {
  const noeud_id = await create('personne_physique', { nom: 'Durand-Lévy' });
  await call('modifier-attribut', { noeud_id, attribut_code: 'nom', valeur: 'Martin' });
  const { lignes } = await call('historique', { recherche: 'durand levy' });
  expect(lignes).toMatchObject([{ noeud_id, valeur_avant: 'Durand-Lévy', valeur_apres: 'Martin' }]);
});

test.each([
  ['avocat', 'avocat', 'madame', 'Chère Consœur', 'complet'],
  ['avocat', 'notaire', 'madame', 'Cher Maître', 'complet'],
  ['avocat', 'avocat', null, 'Cher Confrère', 'sans_civilite'],
  ['avocat', 'particulier', 'madame', 'Madame', 'complet'],
  ['avocat', 'greffier', 'madame', 'Madame', 'couple_non_declare'],
  [null, 'avocat', 'madame', 'Madame', 'profil_emetteur_absent'],
  ['avocat', null, null, 'Madame, Monsieur', 'sans_civilite'],
  ['avocat', null, 'reine', 'Madame, Monsieur', 'civilite_hors_referentiel'],
])('a letter from %s to %s (%s) begins « %s »', (sender, recipient, title, formule, precision) => {
  const civility = title === 'madame' ? { element_appel: 'Madame' } : undefined;
  expect(salute(sender, recipient, title, civility)).toEqual({ formule, precision });
});

test('a record stands in the legal system that it is given, and another is proposed by its country', async () => {
  const noeud_id = await create('personne_morale', { denomination: 'Roux', siren: '552100554', pays: 'fr' });
  expect(await call('legal-system-proposal', { noeud_id })).toEqual({ proposal: null });
  expect(await call('legal-system-change', { noeud_id, system_code: 'ca-qc' })).toEqual({
    ...{ noeud_id, system_code: 'ca-qc', system_precedent: 'fr' },
    format_warnings: [],
  });
  expect((await call('legal-system-proposal', { noeud_id })).proposal).toMatchObject({
    ...{ system_code: 'fr', source_kind: 'payload_country', source_code: 'fr' },
  });
  await expect(call('legal-system-change', { noeud_id, system_code: 'zz' })).rejects.toThrow('n’existe pas');

  expect(await call('civilites', {})).toMatchObject({
    nb: 5,
    rejetees: 0,
    valeurs: [{ origine: 'systeme' }, {}, {}, {}, {}],
  });
  expect(await call('formule-appel', { noeud_id })).toMatchObject({ precision: 'personne_morale_derivee' });
});
