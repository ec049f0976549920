import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { VocabularyCatalogue } from '#contract/directory/vocabulary-catalogue.ts';
import { call_as } from '#e2e/call-as.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';

let anne: SupabaseClient;
let describe_vocabulary: (language: string) => Promise<VocabularyCatalogue>;
let rename: (source_id: string, label: string) => Promise<unknown>;

beforeAll(async () => {
  const backend = await open_test_backend();
  anne = await open_firm(backend, 'Cabinet du centre', 'anne@centre.fr');
  describe_vocabulary = async (language) =>
    VocabularyCatalogue.parse((await anne.functions.invoke('graph-contract/describe', { body: { language } })).data);
  rename = (source_id, label) =>
    anne.functions.invoke('entites/concept-label-set', {
      body: {
        ...{ kind: 'list', source_id, language: 'fr', legal_system: null, label, gloss: null },
        ...{ machine_translated: false, expected_revision: null },
      },
    });
});

test('the vocabulary is described in both languages, with what declares and uses each entry', async () => {
  const [french, english] = [await describe_vocabulary('fr'), await describe_vocabulary('en')];
  const court = ({ entity_types }: VocabularyCatalogue) =>
    entity_types.items.find(({ code }) => code === 'juridiction');
  expect([court(french)?.label, court(english)?.label]).toEqual(['Juridiction', 'Court']);
  expect(court(french)).toMatchObject({
    ...{ origin: 'system', declared_by: { kind: 'module', module_id: 'annuaire' } },
    used_by: [{ kind: 'table', table_code: 'juridictions', table_label: 'Juridictions' }],
  });
  const officer = french.relationship_types.items.find(({ code }) => code === 'dirigeant_de');
  expect([officer?.label, officer?.label_reverse]).toEqual(['dirigeant de', 'dirigé par']);
  const systems = french.attribute_system_rules.items.map(({ legal_system_label }) => legal_system_label);
  expect(new Set(systems)).toEqual(new Set(['Droit français', 'Droit québécois']));
  for (const { items } of [french.attribute_applicability, french.relationship_applicability, french.value_lists]) {
    expect(items.length).toBeGreaterThan(5);
    expect(items.filter(({ label }) => label === '')).toEqual([]);
  }
  expect(french.fingerprint).not.toBe(english.fingerprint);
});

test('a label of the firm’s own shows, and changes the fingerprint', async () => {
  const before = await describe_vocabulary('fr');
  expect((await describe_vocabulary('fr')).fingerprint).toBe(before.fingerprint);
  const [list] = before.value_lists.items;
  await rename(list?.id ?? '', 'Notre liste');
  const after = await describe_vocabulary('fr');
  expect(after.value_lists.items[0]?.label).toBe('Notre liste');
  expect(after.fingerprint).not.toBe(before.fingerprint);
});

test('a list is used by the own table whose column takes its values from it', async () => {
  const { value_list } = await call_as(anne, 'notebook/create-value-list', { label: 'Salles' });
  const hearings = { table_kind: 'simple', label: 'Audiences', description: 'Les audiences du cabinet.' };
  const { table } = await call_as(anne, 'notebook/create-table', hearings);
  const column = { table_id: table.id, label: 'Salle', field_type: 'enum', value_list_id: value_list.id };
  await call_as(anne, 'notebook/add-column', column);
  const { items } = (await describe_vocabulary('fr')).value_lists;
  expect(items.find(({ id }) => id === value_list.id)?.used_by).toMatchObject([
    { kind: 'table', table_label: 'Audiences' },
  ]);
});
