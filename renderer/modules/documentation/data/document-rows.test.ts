import { afterEach, expect, test } from 'vitest';
import { empty_classification_of } from '#renderer/app/clients/document-classifications.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import { DOCUMENT_FIELDS, describe_document_fields, document_fields_with_relations } from './document-fields.ts';
import { ai_provider_label, file_format_label, is_non_text_file } from './document-metadata.ts';
import { batch_label, map_document_row } from './document-rows.ts';
import { DOCUMENTS_SQL_TABLE, MATTERS_RELATION_KEY } from './document-tables.ts';

afterEach(() => set_locale('fr'));

test('a record becomes a row with its matters in order and what its metadata tells', () => {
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
  expect(row).toMatchObject({
    dossiers: ['A', 'b'],
    dossier_ids: ['1', '2'],
    format: 'PDF',
    resume_llm: null,
    versions_etapes: 'préparation v1.0.0 · graphe v3',
    lot: 'Lot du 05/03/2025 à 09:07',
  });
  expect(row).not.toHaveProperty('documents_dossiers');
  expect(batch_label({ id: '0123456789', ouvert_le: 'hier' })).toBe('Lot 01234567');
});

test.each([
  ['note.rtf', 'RTF', true],
  ['NOTE.TXT', 'Texte brut', false],
  ['page.htm#haut', 'HTML', true],
  ['a.constructor', 'CONSTRUCTOR', true],
  ['v1.2/sans extension', null, false],
])('the format of %j is %j', (name, label, is_binary) => {
  expect([file_format_label(name), is_non_text_file(name)]).toEqual([label, is_binary]);
});

test.each([
  [{ provider: ' openai\u200e ' }, 'openai'],
  [{ provider: 'lexical-v2' }, null],
  [{ provider: 'bge', embeddings_version: 'bge' }, null],
  [['provider'], null],
])('the provider of %j is %j', (metadata, label) => expect(ai_provider_label(metadata)).toBe(label));

test('the fields follow the language, match the manifest one to one, and take relation columns at the matters', () => {
  set_locale('en');
  expect(DOCUMENT_FIELDS[0]?.label).toBe('Title');

  const [first, ...others] = DOCUMENTS_SQL_TABLE.champs_sql;
  expect(() => describe_document_fields(others)).toThrow('Présentation sans colonne Documents : title');
  expect(() => first && describe_document_fields([{ ...first, key: 'pages' }])).toThrow(/absente .* : pages/);

  const place = DOCUMENT_FIELDS.findIndex(({ key }) => key === 'dossiers');
  expect(document_fields_with_relations([])[place]).toMatchObject({ key: MATTERS_RELATION_KEY, editable: true });
});
