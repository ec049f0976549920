import { expect, test } from 'vitest';
import { DEFAULT_DATE_PATTERN } from '../model/date-patterns.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { parse_record_ref, safe_https_url } from './cell-rules.ts';
import { fit_chip_count, refit_collapsed } from './chip-fitting.ts';
import { cell_editability, date_precision_changed, edit_text_to_value } from './edit-values.ts';
import { find_record_opener, record_screen_code, register_record_opener } from './record-openers.ts';
import { field_value_text } from './value-formats.ts';
import { parse_identifiers, parse_role, read_several_values } from './value-parts.ts';

test.each([
  ['HTTPS://Legifrance.GOUV.fr:443', 'https://legifrance.gouv.fr/'],
  ['http://exemple.fr', null],
  ['javascript:alert(1)//https://a.fr', null],
  [' https://exemple.fr', null],
  ['https://anne@exemple.fr', null],
  ['https://', null],
  [{ href: 'https://exemple.fr' }, null],
])('the address %j links to %j', (value, url) => expect(safe_https_url(value)).toBe(url));

test('a record reference needs a table and a row, and a label that is a text', () => {
  const reference = { table: 'documents', row_id: '1' };
  expect(parse_record_ref({ ...reference, label: '  ' })).toEqual({ ...reference, label: null });
  for (const bad of [{ ...reference, label: 4 }, { ...reference, row_id: '' }, [reference], null]) {
    expect(parse_record_ref(bad)).toBeNull();
  }
});

test('a table is opened by the last opener registered under the code of its record screen', () => {
  const second = () => null;
  register_record_opener('document', () => null);
  register_record_opener('document', second);
  expect(find_record_opener('documents')).toBe(second);
  expect(find_record_opener('nowhere')).toBeNull();
  expect(() => register_record_opener('Document', second)).toThrow("Code d'ouvreur hors format : Document");

  const module = (component: string) => ({ tables: [{ id: 't', record_screen: { component } }] });
  expect(record_screen_code('t', [{}, module('a')])).toBe('a');
  expect(record_screen_code('t', [module('a'), module('a')])).toBeNull();
  expect(record_screen_code('t', [module('A')])).toBeNull();
});

const cycle: Record<string, unknown> = { name: 'a' };
cycle.self = cycle;

test.each<[FieldDescriptor['type'], unknown, FieldDescriptor['numberFormat'], string | RegExp]>([
  ['number', 999, 'file_size', '999\u202Fo'],
  ['number', 1_536_000, 'file_size', '1,5\u202FMo'],
  ['number', 999_999, 'file_size', '1\u202FMo'],
  ['number', -1e13, 'file_size', '-10\u202F000\u202FGo'],
  ['number', Number.POSITIVE_INFINITY, 'file_size', 'Infinity'],
  ['number', 0.000000123, undefined, '0,00000012'],
  ['number', 1.123456789, undefined, '1,123457'],
  ['number', 1.123456789, 'raw', '1.123456789'],
  ['number', 0.00005, 'currency', '< 0,0001\u00A0€'],
  ['number', 'douze', 'currency', 'douze'],
  ['boolean', 0, undefined, 'Non'],
  ['date', '2024-03-05T23:30:00Z', undefined, '2024-03-05'],
  ['timestamp', new Date(2024, 2, 5, 14, 30).toISOString(), undefined, '2024-03-05 14:30'],
  ['date_precision', { date: '2024-03-15', precision: 'mois' }, undefined, 'Date indisponible'],
  ['jsonb', 'a'.repeat(78), undefined, `"${'a'.repeat(78)}"`],
  ['jsonb', 'a'.repeat(79), undefined, `"${'a'.repeat(78)}…`],
  ['jsonb', cycle, undefined, /^a/],
  ['record_ref', { table: 't', row_id: '1' }, undefined, 'Sans titre'],
])('%s, case %#', (type, value, numberFormat, expected) => {
  const options = { dateDisplay: 'datetime', datePattern: DEFAULT_DATE_PATTERN, numberFormat } as const;
  const text = field_value_text(type, value, options);
  if (typeof expected === 'string') expect(text).toBe(expected);
  else expect(text).toMatch(expected);
});

test('a list of several values shows twelve, counts the rest, and is refused when it contradicts itself', () => {
  const texts = (count: number) => Array.from({ length: count }, (_, index) => `v${index}`);
  expect(read_several_values('text', { valeurs: texts(3), total: 10 })?.more).toBe(7);
  expect(read_several_values('text', [...texts(14), {}])).toEqual({ items: texts(12), more: 3 });
  for (const bad of [{ valeurs: texts(3), total: 2 }, ['a', {}], 'a']) {
    expect(read_several_values('text', bad)).toBeNull();
  }
  expect(read_several_values('date_precision', ['2024-01-01'])).toBeNull();
});

test('identifiers and roles are read from texts and records, without their unreadable parts', () => {
  expect(parse_identifiers([' 12 ', { pays: 'FR' }, { valeur: 7, numero: '34', type_code: 'siren' }])).toEqual([
    { value: '12' },
    { value: '34', kind: 'siren' },
  ]);
  expect(parse_role('r'.repeat(300))?.role).toBe(`${'r'.repeat(256)}…`);
});

test.each([
  // Three chips of 50 with gaps of 4 need 158; the trigger takes 28.
  [158, 3, 2],
  [157, 2, 2],
  [135, 1, 1],
  [10, 1, 1],
  [186, 3, 3],
])('in %i px, %i chips fit, and %i once the row has collapsed', (width, fresh, collapsed) => {
  expect(fit_chip_count([50, 50, 50], 4, width, 28)).toBe(fresh);
  expect(refit_collapsed([50, 50, 50], 4, width, 28)).toBe(collapsed);
});

test('typed text becomes the value of its type', () => {
  expect(edit_text_to_value('text', ' a ')).toBe(' a ');
  expect(edit_text_to_value('text_array', ' a, ,b ')).toEqual(['a', 'b']);
  expect(['1.5', ' '].map((text) => edit_text_to_value('number', text))).toEqual([1.5, null]);

  const march = { date: '2024-03-01', precision: 'mois' };
  expect(date_precision_changed(march, { ...march })).toBe(false);
  expect(date_precision_changed(march, { ...march, precision: 'jour' })).toBe(true);
  expect([undefined, 'unreadable'].map((stored) => date_precision_changed(stored, null))).toEqual([false, true]);
});

test('a field is locked when its editor would drop values that it does not hold', () => {
  const editable = (type: FieldDescriptor['type'], value: unknown) =>
    cell_editability({ key: 'k', label: 'K', type, cardinalite: 'multiple' }, value, true).editable;
  expect(editable('text_array', { valeurs: ['a'], total: 1 })).toBe(true);
  expect(editable('text_array', { valeurs: ['a'], total: 2 })).toBe(false);
  expect(editable('date', ['2024-01-01', '2024-01-02'])).toBe(false);
});
