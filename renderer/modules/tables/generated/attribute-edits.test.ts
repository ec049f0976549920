import { expect, test } from 'vitest';
import { set_up_page_firm } from '#e2e/page-firm.ts';
import { entites_creer, entites_modifier_attribut } from '#renderer/app/clients/directory.ts';
import { module_table } from '#renderer/manifest/table-lookups.ts';
import { read_generated_rows } from '../fields/generated-rows.ts';
import { write_attribute_edit } from './attribute-edits.ts';

set_up_page_firm();

test('given names that two people add to one person are both kept', async () => {
  const create = (nom: string, prenoms: string[]) =>
    entites_creer({ nature: 'personne_physique', chemin: 'creation', payload: { nom, prenoms } });
  await create('Durand', ['Paul']);
  const { noeud_id } = await create('Martin', ['Anne', 'Lise']);
  await create('Petit', ['Luc']);
  const field = { key: 'prenoms', label: 'Prénoms', type: 'text_array', cardinalite: 'multiple' } as const;
  const read = async () => {
    const rows = await read_generated_rows({ ...module_table('annuaire', 'natural_persons'), label: '' }, [field], '');
    return rows.find((row) => row.noeud_id === noeud_id) ?? {};
  };

  const seen = await read();
  for (const names of [
    ['Anne', 'Lise', 'Marie'],
    ['Anne', 'Rose'],
  ]) {
    await write_attribute_edit(seen, 'prenoms', names, (valeur) =>
      entites_modifier_attribut({ noeud_id, attribut_code: 'prenoms', valeur }),
    );
  }
  expect(await read()).toMatchObject({ prenoms: { valeurs: ['Anne', 'Rose', 'Marie'] } });
});
