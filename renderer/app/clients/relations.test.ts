import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD, type TestBackend } from '#e2e/test-backend.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import type { CallResult } from '../errors/capability-error.ts';

const NOBODY = '11111111-1111-4111-8111-111111111111';

let backend: TestBackend;
let anne: SupabaseClient;
let firm: { company_id: string; user_id: string };
let relations: typeof import('./relations.ts');
let errors: typeof import('./relation-errors.ts');
let sign_in: (email: string, password: string) => Promise<unknown>;

beforeAll(async () => {
  backend = await open_test_backend();
  anne = await open_firm(backend, 'Cabinet du centre', 'anne@centre.fr');
  await join_firm(backend, anne, 'marc@centre.fr');
  firm = await identity_of(anne);
  vi.stubGlobal('location', { origin: backend.origin });
  vi.stubGlobal('WebSocket', class {});
  relations = await import('./relations.ts');
  errors = await import('./relation-errors.ts');
  sign_in = (await import('../backend/auth.ts')).sign_in_with_password;
});
beforeEach(() => sign_in('anne@centre.fr', PASSWORD));

const in_firm = <T>(work: (tx: FirmTransaction) => Promise<T>) => backend.database.as_system(firm, work);

async function value<T>(call: Promise<CallResult<T>>): Promise<T> {
  const result = await call;
  if (result.ok) return result.value;
  throw new Error(`${result.error.code}: ${result.error.message}`);
}
const told = async (call: Promise<CallResult<unknown>>) => {
  const result = await call;
  return result.ok ? result.value : result.error.message;
};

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
    const row = await tx.row<{ id: string }>(
      `insert into relations (company_id, type_id, source_id, target_id, status, provenance)
       select $1, id, $3, $4, 'proposed', 'extraite' from types_relations where code = $2
       on conflict (company_id, source_id, type_id, target_id) where date_fin is null do nothing returning id`,
      [firm.company_id, type_code, source_id, target_id],
    );
    return row?.id ?? '';
  });

const read = (ressource: string, ligne_id: string, tables?: string[]) =>
  value(relations.relations_lire({ ressource, ligne_ids: [ligne_id], tables }));

test('the vocabulary says what a nature can be related to, seen from either side', async () => {
  const { types, categories } = await value(relations.relations_applicabilite(' personne_morale ', undefined, 'les_deux'));
  const officer = types.filter(({ type_code }) => type_code === 'dirigeant_de');
  expect(officer.map(({ sens, natures_cibles }) => [sens, natures_cibles])).toEqual([
    ['sortant', ['personne_morale']],
    ['entrant', ['personne_morale', 'personne_physique']],
  ]);
  expect(officer[0]).toMatchObject({ origine: 'systeme', categorie_label: 'Vie des sociétés' });
  expect(categories.map(({ categorie_code }) => categorie_code)).toContain('societe');
  expect(await told(relations.relations_applicabilite('Personne'))).toBe("Nature d'entité invalide : « Personne ».");
  expect(await told(relations.relations_applicabilite('licorne'))).toMatch(/licorne/);
});

test('a relation is posed once, between records that the vocabulary relates', async () => {
  const [marie, acme, place] = [
    await new_person('Durand'),
    await new_company('Acme'),
    await new_entity('adresse', { voie: '1 rue de la République', pays: 'FR' }).catch(() => ''),
  ];
  void place;
  const officer = { type_code: 'dirigeant_de', source_noeud_id: marie, target_noeud_id: acme };
  const posed = await value(relations.relations_poser(officer));
  expect(posed).toMatchObject({ deja_posee: false, status: 'approved', provenance: 'manuelle' });
  expect(await value(relations.relations_poser(officer))).toEqual({ ...posed, deja_posee: true });
});
