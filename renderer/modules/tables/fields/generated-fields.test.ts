import { expect, test } from 'vitest';
import { type AttributeProfileRow, attribute_fields_for_system, best_profile_rows } from './attribute-profiles.ts';
import { build_generated_fields, type GeneratedFieldInputs } from './generated-fields.ts';
import { row_shaper } from './generated-rows.ts';

const CHAIN = ['fr', 'universel'];
const FIRM = { company_id: 'firm' };

function row(attribut_code: string, members: Partial<AttributeProfileRow> = {}): AttributeProfileRow {
  return {
    ...{ attribut_code, label: attribut_code, type_champ: 'text', stockage: 'payload', referentiel: null },
    ...{ obligatoire: false, ordre: 1, pack: 'universel', company_id: null, sensible: false, origine: null },
    ...{ cardinalite: 'unique', condition_attribut_code: null, condition_valeur: null },
    ...members,
  };
}

const build = (lignes: AttributeProfileRow[], inputs: Partial<GeneratedFieldInputs> = {}) =>
  build_generated_fields({ lignes, chain: CHAIN, regime: 'liste', ...inputs });

test('the winning row of an attribute depends on the chain, the single system or the address rule', () => {
  const rows = [
    row('a', { label: 'firm, belgian', pack: 'be', ...FIRM }),
    row('a', { label: 'platform' }),
    row('a', { label: 'firm', ...FIRM }),
    row('a', { label: 'platform, french', pack: 'fr' }),
  ];
  const all = [...rows, row('a', { label: 'firm, french', pack: 'fr', ...FIRM })];
  expect(best_profile_rows(rows, CHAIN)[0]?.label).toBe('platform, french');
  expect(best_profile_rows(all, CHAIN)[0]?.label).toBe('firm, french');
  expect(best_profile_rows(all, 'fr')[0]?.label).toBe('firm');
  expect(attribute_fields_for_system(rows, 'FR')[0]?.label).toBe('firm');
  expect(attribute_fields_for_system(all, 'FR')[0]?.label).toBe('firm, french');
  // A country that derives a field doesn't ask for it; others do.
  const derived_in_france = [row('region'), row('region', { pack: 'fr', ordre: 900 })];
  const asked_in = (country: string) => attribute_fields_for_system(derived_in_france, country).length;
  expect([asked_in('FR'), asked_in('BE')]).toEqual([0, 1]);
  const ordered = best_profile_rows([row('z'), row('b', { ordre: 2 }), row('c')], CHAIN);
  expect(ordered.map(({ attribut_code }) => attribut_code)).toEqual(['c', 'z', 'b']);
});

test.each([
  [row('statut'), 'technique_interne', 'technique_interne'],
  [row('a', { ordre: 900 }), 'technique_interne', 'technique_interne'],
  [row('a', { stockage: null }), 'stockage_non_lisible', 'stockage_non_lisible'],
  [row('a', { type_champ: 'blob' }), 'stockage_non_lisible', 'stockage_non_lisible'],
  [row('a', { condition_valeur: 'x' }), 'stockage_non_lisible', 'stockage_non_lisible'],
  [row('a', { type_champ: 'enum' }), undefined, 'saisie_indisponible'],
])('exclusion %#', (attribute, in_list, in_form) => {
  expect(build([attribute]).ecartes[0]?.motif_code).toBe(in_list);
  expect(build([attribute], { regime: 'creation' }).ecartes[0]?.motif_code).toBe(in_form);
});

test('a creation form takes 60 fields, not counting the excluded ones', () => {
  const rows = Array.from({ length: 61 }, (_, ordre) => row(`a${ordre}`, { ordre }));
  const { tous, ecartes } = build([row('statut', { ordre: 0 }), ...rows], { regime: 'creation' });
  expect(tous).toHaveLength(60);
  expect(ecartes.at(-1)).toMatchObject({ code: 'a60', motif_code: 'limite_creation' });
});

test('an attribute is the designation only when it alone names every nature of the table', () => {
  const company = { nature: 'company', lignes: [row('denomination'), row('pays')] };
  const person = { nature: 'person', lignes: [row('nom'), row('prenoms')] };
  expect(build(company.lignes)).toMatchObject({ designation_source: 'denomination', codes_lisibles: ['pays'] });
  expect(build(company.lignes, { regime: 'creation' }).designation_source).toBeNull();
  expect(build([row('denomination', { sensible: true })]).designation_source).toBeNull();
  expect(build([row('nom')]).designation_source).toBeNull();
  const mixed = build([...company.lignes, ...person.lignes], { profils_par_nature: [company, person] });
  expect(mixed.designation_source).toBeNull();
});

test('labels, default columns, value lists and what a list may edit', () => {
  const rows = [
    row('a', { label: 'Forme', type_champ: 'enum', referentiel: 'formes' }),
    row('b', { label: 'Forme', type_champ: 'enum', referentiel: 'empty' }),
    row('c', { type_champ: 'date_precision' }),
    row('d', { stockage: 'coordonnee', cardinalite: 'multiple' }),
  ];
  const formes = [
    { code: 'sa', label: 'SA', origine: 'systeme' },
    { code: 'sci', label: 'SCI', origine: 'systeme' },
    { code: 'sa', label: 'Société anonyme', origine: 'cabinet' },
  ] as const;
  const lists = { valeurs_vocabulaires: { formes, empty: [] }, vocabulaires_declares: new Set(['formes']) };
  const { champs } = build(rows, { ...lists, ecriture: true, colonnes_defaut: ['a'] });
  expect(champs).toMatchObject([
    { label: 'Forme (a)', editable: true, group: 'classification', enumValues: [{ label: 'Société anonyme' }, {}] },
    { label: 'Forme (b)', editable: false, group: 'general', defaultHidden: true },
    { label: 'c', editable: true },
    { editable: false, sortable: false, filterable: false },
  ]);
  expect(champs[0]?.defaultHidden).toBeUndefined();
  expect(build(rows, lists).champs.some(({ editable }) => editable)).toBe(false);
});

test('a sensitive field can only be revealed, and only on rows whose nature has it', () => {
  const lignes = [row('secret', { sensible: true })];
  const profils_par_nature = [
    { nature: 'person', lignes },
    { nature: 'place', lignes: [] },
  ];
  const { champs, sensibles } = build(lignes, { ecriture: true, profils_par_nature });
  expect(champs).toEqual([]);
  expect(sensibles).toMatchObject([{ editable: false, exportable: false, filterable: false, groupable: false }]);
  expect(sensibles[0]?.revelation_pour?.({ noeud_id: 'n', nature_code: 'person' })?.cle).toBe('n:secret');
  expect(sensibles[0]?.revelation_pour?.({ noeud_id: 'n', nature_code: 'place' })).toBeUndefined();
});

test('a row drops sensitive values, keeps its own columns and refuses a list that contradicts itself', () => {
  const shape = row_shaper(
    [
      { key: 'secret', label: '', type: 'text', sensible: true },
      { key: 'statut', label: '', type: 'text' },
      { key: 'list', label: '', type: 'text_array', cardinalite: 'multiple' },
    ],
    ['statut', 'list'],
  );
  const dates = { created_at: '', updated_at: '' };
  const node = { noeud_id: 'n', nature: 'person', statut: 'validee', ...dates, sensibles: ['secret'] };
  const of = (attributs: Record<string, unknown>) => shape({ ...node, attributs });
  expect(of({ secret: 'x', statut: 'marié', list: { valeurs: [], total: 3 } })).toEqual({
    ...{ ...node, secret: null, a_statut: 'marié', list: { valeurs: [], total: 3 } },
    ...{ designation: 'Entité sans nom', nature_code: 'person', projection_conditions_verifiees: true },
  });
  expect(() => of({ list: { valeurs: ['a'], total: 0 } })).toThrow('Cardinalité de liste invalide');
  expect(() => of({ list: { valeurs: [{}], total: 1 } })).toThrow('Valeur de liste invalide');
});
