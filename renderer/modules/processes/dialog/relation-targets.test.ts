import { expect, test, vi } from 'vitest';
import type { RelationValue } from '#renderer/core/processes/types.ts';
import { relation_add_inputs } from './relation-picker.ts';
import { type ApplicableType, search_relation_targets } from './relation-targets.ts';

const TARGET = { noeud_id: crypto.randomUUID(), nature_code: 'dossier', designation: null, statut: null };
const TYPES: ApplicableType[] = [...'abcdefghi'].map((code) => ({
  ...{ type_code: `type_${code}`, label_forward: code.toUpperCase() },
  ...{ sens: 'sortant', natures_cibles: ['dossier'] },
}));

test('eight types are searched, the others are named, and a target gives one option for each type', async () => {
  // Every search returns the same record twice, so eight searched types yield 16 hits. The
  // expected eight options show that a repeat within one type is dropped while the same record
  // under another type is kept.
  const search = async () => ({ ok: true as const, value: { cibles: [TARGET, TARGET], tronque: false } });
  const { options, note } = await search_relation_targets(TYPES, 'du', new AbortController().signal, search);
  // Any whitespace character in a label counts as a plain space here, so the comparison does not
  // depend on which kind the label uses.
  expect(options.map(({ label }) => label.replace(/\s/g, ' '))).toEqual(
    [...'ABCDEFGH'].map((type) => `${type} : (sans désignation)`),
  );
  // Nine types with eight searched leave one out: the note opens with the count 1, mentions the
  // limit 8 and ends with the label I.
  expect(note).toMatch(/^1 .*8.*I\.$/);
});

test('the panel never commits a repeat, an unknown type or a link past the cap, nor takes a record of another nature', async () => {
  let values: RelationValue[] = [];
  const create = vi.fn(async () => TARGET);
  const { ecrire, creer } = relation_add_inputs({
    ...{ title: 'Relations', types: TYPES, values, latest_values: () => values, track_creation: (made) => made },
    declaration: {
      ...{ nature_source: 'document', max_items: 2, loading: '', empty: '', unavailable: 'Indisponible' },
      writer_adapters: { create },
    },
    picker: {
      resource: 'documents',
      tables: ['dossiers'],
      creation: { table: 'dossiers', source: { kind: 'capacity', name: 'create' }, action_code: 'create' },
    },
    // Rebinding the variable leaves the `values` passed above as the initial empty list. Later
    // writes see earlier ones through latest_values, which reads the variable at call time.
    commit(next) {
      values = next;
    },
  });
  const candidat = await creer?.({ table: 'dossiers', terme: 'Durand' });
  if (!candidat) throw new Error('creation is not offered');
  const answers = [];
  // With max_items at 2, type_a is stored, its repeat is answered as already there, the unknown
  // type is refused, type_b fills the last place and type_c is refused.
  for (const type_code of ['type_a', 'type_a', 'unknown', 'type_b', 'type_c']) {
    const option = { type_code, sens: 'sortant', libelle: '' } as const;
    const answer = await ecrire({ table: 'dossiers', candidat, option, ligne_noeud_id: null });
    answers.push(answer.ok ? answer.deja_posee : answer.message);
  }
  expect(answers).toEqual([false, true, 'Indisponible', false, 'Indisponible']);
  expect(values.map(({ type_code }) => type_code)).toEqual(['type_a', 'type_b']);

  // The types accept 'dossier' targets alone, so a created record that comes back as 'lieu' must
  // make the creation reject.
  create.mockResolvedValue({ ...TARGET, nature_code: 'lieu' });
  await expect(creer?.({ table: 'dossiers', terme: 'Lyon' })).rejects.toThrow('Indisponible');
});
