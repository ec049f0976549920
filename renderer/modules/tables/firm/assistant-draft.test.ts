import { expect, test } from 'vitest';
import { translate } from '#renderer/i18n/translate.ts';
import {
  assistant_validation_messages,
  blank_column,
  blank_draft,
  type ColumnEntry,
  dedupe_value_labels,
} from './assistant-draft.ts';

const values = (...labels: string[]) => labels.map((label, index) => ({ id: String(index), label }));
const column = (entry: Partial<ColumnEntry>): ColumnEntry => ({
  ...blank_column(),
  label: 'État',
  field_type: 'enum',
  ...entry,
});
const messages = (...columns: ColumnEntry[]) =>
  assistant_validation_messages({ ...blank_draft(), name: 'Suivi', description: 'Du cabinet', columns }, translate);

test('values that differ only by accents, case, punctuation or blanks are one value', () => {
  expect(dedupe_value_labels(values(' À régler ', '', 'a-regler', 'A  RÉGLER.', 'Réglé', '  '))).toEqual([
    'À régler',
    'Réglé',
  ]);
  const brackets = ['< 1 an', '> 1 an', 'C', 'C-', 'C++', '10 %', '10 €', '1/2', '1-2', '(500)', '500', '?', '!'];
  expect(dedupe_value_labels(values(...brackets))).toEqual(brackets);
});

test('an empty form lists its faults in order and names a column by its position', () => {
  expect(assistant_validation_messages(blank_draft(), translate)).toEqual([
    expect.stringMatching(/^Nom/),
    expect.stringMatching(/^Description/),
    expect.stringMatching(/^Colonne 1.*saisissez un nom/),
    expect.stringMatching(/^Colonne 1.*choisissez un type/),
  ]);
});

test.each([
  [[column({ values: values('Oui', '') })], null],
  [[column({ field_type: 'text', values: values('x'.repeat(201)) })], null],
  [[column({ label: 'x'.repeat(70), values: values(' ') })], /^Colonne x{60}….*au moins une valeur/],
  [[column({ values: values('x'.repeat(201)) })], /de 1 à 200 caractères/],
  [[column({ values: values(...Array.from({ length: 201 }, (_, n) => `v${n}`)) })], /limité à 200 valeurs/],
  [Array.from({ length: 61 }, () => column({ field_type: 'date' })), /limitée à 60 colonnes/],
])('columns, case %#', (columns, fault) => {
  expect(messages(...columns)).toEqual(fault ? [expect.stringMatching(fault)] : []);
});
