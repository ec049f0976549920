/*
 * Checks the path from a document record to what the table shows, exports and finds. Rows come
 * from `map_document_row` or are written by hand, then go with real descriptors through the
 * export, formatting and search functions. The expected texts are French, so the locale is shared
 * state that must be back to `fr` before each test.
 */
import { afterEach, expect, test } from 'vitest';
import { empty_classification_of } from '#renderer/app/clients/document-classifications.ts';
import { field_value_text } from '#renderer/core/views/cells/value-formats.ts';
import { export_cell_value } from '#renderer/core/views/host/view-export.ts';
import { DEFAULT_DATE_PATTERN } from '#renderer/core/views/model/date-patterns.ts';
import { resolve_descriptor_for_row } from '#renderer/core/views/model/field-descriptor.ts';
import { quick_search_rows, table_search_rule, table_search_text } from '#renderer/core/views/model/quick-search.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import {
  DOCUMENT_FIELDS,
  describe_document_fields,
  document_field,
  document_fields_with_relations,
} from './document-fields.ts';
import { ai_provider_label, file_format_label, is_non_text_file } from './document-metadata.ts';
import { batch_label, map_document_row } from './document-rows.ts';
import { DOCUMENTS_SQL_TABLE, MATTERS_RELATION_KEY } from './document-tables.ts';

// One test below switches to English; without this reset the French texts expected after it would
// fail.
afterEach(() => set_locale('fr'));

test('a record becomes a row with its matters in order and what its metadata tells', () => {
  // The record mixes good and poor data: matters out of order, a link without a matter, a blank
  // batch name, a blank summary and a version with spaces around it. The opening time has no
  // offset, so it is read as local time and the expected 09:07 does not depend on the machine's
  // time zone.
  const row = map_document_row(
    {
      id: 'd1',
      locator: 'pièces/Bail.PDF?v=2',
      documents_dossiers: [{ dossiers: { id: '2', label: 'b' } }, {}, { dossiers: { id: '1', label: 'A' } }],
      documents_lots: { id: 'l1', libelle: ' ', ouvert_le: '2025-03-05T09:07:00' },
      metadata: { summary: '  ', pipeline: { stages: { graph: ' 3 ', semantic: '2.0', hash: '1.0.0' } } },
    },
    empty_classification_of(),
  );
  // The empty link is dropped and `A` comes before `b`, with the ids in the same order. The
  // `semantic` stage is missing from the versions on purpose.
  expect(row).toMatchObject({
    dossiers: ['A', 'b'],
    dossier_ids: ['1', '2'],
    format: 'PDF',
    resume_llm: null,
    versions_etapes: 'préparation v1.0.0 · graphe v3',
    lot: 'Lot du 05/03/2025 à 09:07',
  });
  expect(row).not.toHaveProperty('documents_dossiers');
  // `hier` is not a date, so the label falls back to the first eight characters of the id.
  expect(batch_label({ id: '0123456789', ouvert_le: 'hier' })).toBe('Lot 01234567');
});

// The last two cases guard the lookup: an extension that is also the name of an inherited
// property, and a dot in a folder name that must not count as an extension.
test.each([
  ['note.rtf', 'RTF', true],
  ['NOTE.TXT', 'Texte brut', false],
  ['page.htm#haut', 'HTML', true],
  ['a.constructor', 'CONSTRUCTOR', true],
  ['v1.2/sans extension', null, false],
])('the format of %j is %j', (name, label, is_binary) => {
  expect([file_format_label(name), is_non_text_file(name)]).toEqual([label, is_binary]);
});

// The cases are a name to clean, a version in the provider's place, a provider equal to the
// vectors' version, and metadata that is an array.
test.each([
  [{ provider: ' openai\u200e ' }, 'openai'],
  [{ provider: 'lexical-v2' }, null],
  [{ provider: 'bge', embeddings_version: 'bge' }, null],
  [['provider'], null],
])('the provider of %j is %j', (metadata, label) => expect(ai_provider_label(metadata)).toBe(label));

test('the fields follow the language, match the manifest one to one, and take relation columns at the matters', () => {
  set_locale('en');
  expect(DOCUMENT_FIELDS[0]?.label).toBe('Title');

  // Without its first column, the `title` presentation is left over. With that column renamed to
  // `pages`, the missing presentation is reported first, although `title` is left over there too.
  const [first, ...others] = DOCUMENTS_SQL_TABLE.champs_sql;
  expect(() => describe_document_fields(others)).toThrow('Présentation sans colonne Documents : title');
  expect(() => first && describe_document_fields([{ ...first, key: 'pages' }])).toThrow(/absente .* : pages/);

  const place = DOCUMENT_FIELDS.findIndex(({ key }) => key === 'dossiers');
  // Even with no related table, the matters column stands at the index where the `dossiers` field
  // was.
  expect(document_fields_with_relations([])[place]).toMatchObject({ key: MATTERS_RELATION_KEY, editable: true });
});

test('the list of documents knows which categories and tags are only proposed, on every page', () => {
  // `bail` is absent from the proposals, so in the export the suffix must follow `loyer` alone.
  const proposals = { categories_primary: { Baux: 'inferee' }, tags: { loyer: 'extraite' } };
  const classification = { ...empty_classification_of(), categories_primary: ['Baux'], tags: ['bail', 'loyer'] };
  const row = map_document_row({ id: 'd1' }, { ...classification, proposals });
  expect(['categories_primary', 'tags'].map((key) => export_cell_value(document_field(key), row))).toEqual([
    'Baux — proposition',
    'bail ; loyer — proposition',
  ]);
});

test('a date that is known to the month is shown, exported and found as that month', () => {
  const descriptor = document_field('document_date');
  // Both rows store the same day and differ only in precision, so any difference in the results
  // below comes from the precision.
  const [month, day] = ['mois', 'jour'].map((known) => ({
    document_date: '2022-03-01',
    document_date_precision: known,
  }));
  const texts = (row: Row = {}) => [
    field_value_text('date', row.document_date, {
      ...resolve_descriptor_for_row(descriptor, row),
      dateDisplay: 'date',
      datePattern: DEFAULT_DATE_PATTERN,
    }),
    export_cell_value(descriptor, row),
  ];
  expect(texts(month)).toEqual(['mars 2022', 'mars 2022']);
  expect(texts(day)).toEqual(['2022-03-01', '2022-03-01']);
  // Both search rules must agree. `mars 2022` finds the month row alone, since the other shows a
  // full date, while `2022-03` finds both.
  for (const rule of [table_search_text, table_search_rule({ ...DEFAULT_DATE_PATTERN, order: 'dmy' })]) {
    expect(quick_search_rows([month, day], [descriptor], 'mars 2022', undefined, rule)).toEqual([month]);
    expect(quick_search_rows([month, day], [descriptor], '2022-03', undefined, rule)).toHaveLength(2);
  }
});
