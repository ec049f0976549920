/*
 * Checks what happens when a second write is based on a reading that is out of date: separate
 * changes are merged, and a change to the same part is refused. The first test drives
 * write_attribute_edit with a list, the second drives update_name_variant with one stored name.
 * Each reads once, lets another write get in, and writes with that first reading.
 */
import { expect, test } from 'vitest';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { set_up_page_firm } from '#e2e/page-firm.ts';
import { entites_creer, entites_modifier_attribut } from '#renderer/app/clients/directory.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { module_table } from '#renderer/manifest/table-lookups.ts';
import { read_generated_rows } from '../fields/generated-rows.ts';
import { write_attribute_edit } from './attribute-edits.ts';
import {
  BLANK_VARIANT_REQUEST,
  name_variant_list,
  name_variant_manage,
  update_name_variant,
} from './name-variant-calls.ts';

set_up_page_firm();

test('given names that two people add to one person at the same moment are both kept', async () => {
  const create = (nom: string, prenoms: string[]) =>
    entites_creer({ nature: 'personne_physique', chemin: 'creation', payload: { nom, prenoms } });
  // Durand and Petit are stored around the tested person, so a lookup that took the first or last
  // record instead of matching noeud_id would return the wrong names.
  await create('Durand', ['Paul']);
  const { noeud_id } = await create('Martin', ['Anne', 'Lise']);
  await create('Petit', ['Luc']);
  const field = { key: 'prenoms', label: 'Prénoms', type: 'text_array', cardinalite: 'multiple' } as const;
  const read = async () => {
    const rows = await read_generated_rows({ ...module_table('annuaire', 'natural_persons'), label: '' }, [field], '');
    return rows.find((row) => row.noeud_id === noeud_id) ?? {};
  };

  const seen = await read();
  const write = (valeur: unknown, marks?: RequestMarks) =>
    entites_modifier_attribut({ noeud_id, attribut_code: 'prenoms', valeur }, marks);
  // The flag limits the colleague's write to the first attempt, so that a further attempt meets a
  // list that no longer moves.
  let is_first = true;
  await write_attribute_edit(seen, 'prenoms', ['Anne', 'Rose'], async (valeur, marks) => {
    if (is_first) await write(['Anne', 'Lise', 'Marie']);
    is_first = false;
    return write(valeur, marks);
  });
  // From Anne and Lise, the edit drops Lise and adds Rose while the colleague adds Marie, which
  // leaves Anne, Rose and Marie.
  expect(await read()).toMatchObject({ prenoms: { valeurs: ['Anne', 'Rose', 'Marie'] } });
});

test('two people who change the same other name keep both changes, and neither replaces the other’s unseen', async () => {
  const payload = { nom: 'Grand', prenoms: ['Zoé'] };
  const { noeud_id: node_id } = await entites_creer({ nature: 'personne_physique', chemin: 'creation', payload });
  const name = { ...BLANK_VARIANT_REQUEST, node_id, variant: 'Zoe Big', kind: 'alias', language: 'en' } as const;
  const { id } = await name_variant_manage({ ...name, action: 'add' });
  const read = async () => (await name_variant_list({ node_id })).variants.find((variant) => variant.id === id);
  const seen = await read();
  if (!seen) throw new Error('no name');
  const shown = { ...name, action: 'update', variant_id: id } as const;
  await Promise.all([
    update_name_variant({ ...shown, valid_from: '2020-01-01' }, seen),
    update_name_variant({ ...shown, variant: 'Zoe Tall', language: null }, seen),
  ]);
  expect(await read()).toMatchObject({ variant: 'Zoe Tall', language: null, valid_from: '2020-01-01' });

  // The reading still says Zoe Big while Zoe Tall is stored, and both writes touch the name
  // itself, so nothing can be merged.
  await expect(update_name_variant({ ...shown, variant: 'Zoe Large' }, seen)).rejects.toThrow(ValueConflict);
  expect(await read()).toMatchObject({ variant: 'Zoe Tall' });
});
