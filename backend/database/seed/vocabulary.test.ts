import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { RELATION_TYPES_PER_TARGET_MAX } from '#contract/directory/relation-reads.ts';
import { make_data_template } from '#e2e/database-template.ts';
import { open_data_folder } from '../data-folder.ts';
import { platform_id, vocabulary_rows } from './vocabulary-rows.ts';

const rows_of = (name: string) => vocabulary_rows().find((table) => table.name === name)?.rows ?? [];

/** Labels that are used for more than one code. */
function repeated_labels(): string[] {
  const labels = new Map(rows_of('types_attributs').map(({ id, label }) => [id, label]));
  const shown = rows_of('profils_attributs').map(({ nature_id, attribut_id }) => `${nature_id} ${attribut_id}`);
  const named = [...new Set(shown)].map((line) => `${line.split(' ')[0]} ${labels.get(line.split(' ')[1])}`);
  return named.filter((name, index) => named.indexOf(name) !== index);
}

/** How many ways there are to link two natures, in both directions. */
function most_links_of_a_pair(): number {
  const counts = new Map<string, number>();
  for (const { nature_source_id, nature_cible_id } of rows_of('applicabilite_relations')) {
    for (const pair of [
      [nature_source_id, nature_cible_id],
      [nature_cible_id, nature_source_id],
    ]) {
      counts.set(pair.join(), (counts.get(pair.join()) ?? 0) + 1);
    }
  }
  return Math.max(...counts.values());
}

test('the vocabulary fits what screens can show', () => {
  const attributes = rows_of('types_attributs');
  expect(attributes.filter(({ code }) => !/^[a-z_]{1,64}$/.test(String(code)))).toEqual([]);
  expect(
    attributes.filter(({ type_champ, referentiel_id }) => (type_champ === 'enum') !== Boolean(referentiel_id)),
  ).toEqual([]);
  expect(repeated_labels()).toEqual([]);
  expect(most_links_of_a_pair()).toBeLessThanOrEqual(RELATION_TYPES_PER_TARGET_MAX);
});

test('vocabulary ids never change, because records refer to them', () => {
  expect(platform_id('types_entites', 'personne_physique')).toBe('e6993477-49ac-56af-9111-39796bea58b8');
});

test('a start updates the platform’s vocabulary and leaves the firms’ own entries alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-test-'));
  cpSync(await make_data_template(), folder, { recursive: true });
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const open = () => open_data_folder(folder, { durable: false, declarations: { cells: new Map(), reads: new Map() } });

  const before = await open();
  await before.database.as_owner(async (tx) => {
    await tx.run(`insert into companies (name, slug) values ('Cabinet', 'cabinet')`);
    await tx.run(
      `insert into lists_valeurs (company_id, referentiel_id, code, label)
       select owner.id, liste.id, 'ancienne', 'Ancienne' from lists_referentiels as liste,
         (select id from companies union all select null) as owner
       where liste.code = 'professions'`,
    );
    await tx.run(`update lists_valeurs set label = 'Défenseur' where code = 'avocat'`);
    await tx.run('delete from applicabilite_relations');
    await tx.run(`update schema_files set hash = '' where name = 'seed/vocabulary'`);
  });
  await before.close();

  const after = await open();
  const [links, values] = await after.database.as_owner(async (tx) => [
    await tx.rows('select from applicabilite_relations'),
    await tx.rows(
      `select valeur.label, actif, valeur.company_id is null as is_platform from lists_valeurs as valeur
       join lists_referentiels as liste on liste.id = referentiel_id
       where liste.code = 'professions' and valeur.code in ('ancienne', 'avocat') order by 1, 2`,
    ),
  ]);
  await after.close();
  expect(links).toHaveLength(rows_of('applicabilite_relations').length);
  expect(values).toEqual([
    { label: 'Ancienne', actif: false, is_platform: true },
    { label: 'Ancienne', actif: true, is_platform: false },
    { label: 'Avocat', actif: true, is_platform: true },
  ]);
});
