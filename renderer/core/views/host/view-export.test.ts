import { afterEach, expect, test } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { condition, field, options } from '../model/sample-fields.ts';
import { parse_view_config } from '../model/view-config.ts';
import {
  csv_field,
  export_cell_text,
  export_cell_value,
  export_date_stamp,
  export_file_name,
  exported_columns,
  exported_rows,
  view_to_csv,
  view_to_markdown,
} from './view-export.ts';

afterEach(() => set_locale('fr'));

test.each([
  ['=1+1', "'=1+1"],
  ['+33 6', "'+33 6"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['\t1', "'\t1"],
  ['-3,5', '-3,5'],
  ['-3 €', "'-3 €"],
  ['a,=1+1', '"a,=1+1"'],
  [' a', '" a"'],
  ['a;b\n"c"', '"a;b\n""c"""'],
])('%j is written to CSV as %j', (text, written) => expect(csv_field(text)).toBe(written));

test.each<[unknown, FieldType, string]>([
  [['a', true], 'text_array', 'a ; Oui'],
  [{ date: '2026-09-01', precision: 'mois' }, 'date_precision', 'septembre 2026'],
  ['soon', 'date_precision', '(valeur non exportable)'],
  [{ n: 1n }, 'text', '(valeur non exportable)'],
  [0, 'number', '0'],
  [-1350.5, 'number', '-1350,5'],
  ['1350.50', 'number', '1350,50'],
  ['1350.50', 'text', '1350.50'],
  [[1200.5, 50], 'number', '1200,5 ; 50'],
  [[{ date: '2026-01-01', precision: 'annee' }], 'date_precision', '2026'],
])('%o of type %s is exported as %j', (value, type, text) => expect(export_cell_text(value, type)).toBe(text));

test('the file holds what the table shows, and nothing that is masked', () => {
  const column = (key: string, members = {}) => field('text', { key, label: key, ...members });
  const descriptors = [
    field('text', { non_masquable: true }),
    column('state', { label: 'état', type: 'enum', enumValues: options({ o: 'Ouvert' }) }),
    column('siren', { condition: { attribut_code: 'kind', valeur: 'firm' } }),
    column('note'),
    column('iban', { sensible: true }),
    column('key', { write_only_secret: true }),
    column('cost', { exportable: false }),
  ];
  const secrets = { siren: '123', iban: 'FR76', key: 'sk', cost: '9' };
  const data = [
    { v: 'bail|a', state: 'o', ...secrets },
    { v: 'bail b', state: 'o', kind: 'firm', ...secrets },
    { v: 'bail c', note: 'ouvert' },
    { v: 'acte', state: 'o' },
  ];
  const state = parse_view_config({
    filterTree: { id: 'root', conjunction: 'and', children: [condition('contains', 'bail')] },
    globalFilter: 'ouvert',
    sorts: [{ key: 'v', desc: false }],
    columnOrder: ['v', 'siren', 'gone'],
    columnVisibility: { v: false, note: false, iban: true },
  });
  const view = { data, descriptors, state };
  const [rows, columns] = [exported_rows(view), exported_columns(view)];

  expect(view_to_csv(rows, columns)).toBe('\uFEFFValeur;siren;état\r\nbail b;123;Ouvert\r\nbail|a;;Ouvert\r\n');
  expect(view_to_markdown(rows.slice(1), columns, 'Baux')).toBe(
    '# Baux\n\n| Valeur | siren | état |\n| --- | --- | --- |\n| bail\\|a |  | Ouvert |\n',
  );
  const unfiltered = descriptors.map((descriptor) => ({ ...descriptor, descriptor }));
  expect(view_to_csv(data, unfiltered)).not.toMatch(/FR76|sk|9/);
});

test.each([
  ['fr', 'loyer ; bail — proposition ; caution'],
  ['en', 'loyer ; bail — proposal ; caution'],
])('in %s, a value that nobody has approved yet says so', (locale, text) => {
  set_locale(locale);
  const origin = { detail: '', proposee: true };
  const descriptor = field('text_array', {
    provenance_valeurs_pour: () => ({ bail: origin, caution: { ...origin, protegee: true } }),
  });
  expect(export_cell_value(descriptor, { v: ['loyer', 'bail', 'caution'] })).toBe(text);
});

test('the file is named after the title and the local date', () => {
  const stamp = export_date_stamp(new Date(2026, 0, 5, 23, 59));
  expect(export_file_name('Échéances à venir !', 'csv', stamp)).toBe('echeances-a-venir-20260105.csv');
  expect(export_file_name('« … »', 'md', stamp)).toBe('export-20260105.md');
});
