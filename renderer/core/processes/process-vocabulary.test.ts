/*
 * Checks the labels, states, columns, tabs and run history texts of the processes against the
 * declarations of the real manifest. Most expected texts are French, and some tests switch to
 * English halfway, so the language is shared state that is put back after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import { DOCUMENTATION_CELL_PROVENANCE } from '#renderer/manifest/modules/documentation/provenance.ts';
import { MODEL_USAGE_LABELS, PROCESS_FIELD_DESCRIPTORS } from './process-fields.ts';
import {
  process_issues_summary,
  process_label,
  process_short_label,
  provenance_field_label,
} from './process-labels.ts';
import { process_state_columns, process_state_values, record_process_state } from './process-states.ts';
import { process_href, process_id_from_path, process_id_from_tab_key, process_tab_key } from './process-tabs.ts';
import { DOCUMENTS_TABLE_DECL, format_run_cost, record_runs_reference, run_display_status } from './run-columns.ts';

// Without this reset, the tests that end in English would change the texts expected by those after
// them.
afterEach(() => set_locale('fr'));

// Each row holds the latest run, the document's status and the expected state. The first shows
// that a failure outranks the degraded flag, the third that a finished run outranks a document
// still in processing, and the last two that without a run the document's status decides.
test.each([
  [{ latest_status: 'failed', degraded: true }, 'processed', 'failed'],
  [{ latest_status: 'success', degraded: true }, 'processed', 'partial'],
  [{ latest_status: 'success' }, 'processing', 'succeeded'],
  [undefined, 'processing', 'pending'],
  [undefined, 'processed', undefined],
])('%j on a document that is %s is %s', (latest, status, state) => {
  expect(record_process_state(latest, status)).toBe(state);
});

test('a summary names the first ten valid issues with their reasons', () => {
  const issue = (process_id: string, status: string, reason_code: unknown) => ({ process_id, status, reason_code });
  // The running issue and the one with a numeric reason are dropped, which leaves 12. The summary
  // keeps the first ten: one for 'structure', one degraded and eight of the ten failures.
  const process_issues = [
    issue('hash', 'running', 'ABC'),
    issue('hash', 'failed', 7),
    issue('structure', 'degraded', 'STRUCTURE_ABSENTE:page 2'),
    issue('retired', 'degraded', 'NEW_CODE'),
    ...Array(10).fill(issue('retired', 'failed', 'NEW_CODE')),
  ];
  // The ':page 2' after the reason code does not prevent its text from being found. 'retired' is
  // shown under the general name 'Traitement', and its unknown code gets the general text of its
  // status.
  expect(process_issues_summary({ process_issues }).split(' · ')).toEqual([
    `${process_label('structure')} : aucun titre détecté`,
    'Traitement : traitement incomplet',
    ...Array(8).fill('Traitement : échec'),
  ]);
});

test('a state column explains the failure of its row, and exists only where the layout asks for it', () => {
  const layout = DOCUMENTS_TABLE_DECL.disposition_colonnes?.layout;
  const column = process_state_columns('documents', layout).find(({ key }) => key === 'process_state_structure');
  const failed = { process_code: 'structure', latest_status: 'failed', reason_code: 'STRUCTURE_ABSENTE' };
  const row = process_state_values('documents', 'failed', [failed]);
  const options = column?.enumValuesFor?.(row);
  // The option is picked by the state stored in the row, as a cell would do, so this covers the
  // agreement between the row's keys and the column's.
  expect(options?.find(({ value }) => value === row.process_state_structure)?.title).toBe(
    `${process_short_label('structure')} — Échec — aucun titre détecté`,
  );
  // toBe compares identity: a copy of the row must get the very same list, which shows that the
  // cache goes by content and not by row object.
  expect(column?.enumValuesFor?.({ ...row })).toBe(options);
  set_locale('en');
  // The same row in another language must give new texts, so a cache key without the locale would
  // fail here.
  expect(column?.enumValuesFor?.(row)).not.toEqual(options);
  expect([
    process_state_columns('documents', [{ column: 'title' }]),
    process_state_columns('dossiers', layout),
  ]).toEqual([[], []]);
});

test('the texts of the catalogue follow the language', () => {
  const nature = PROCESS_FIELD_DESCRIPTORS.find(({ key }) => key === 'nature');
  // A function and not a list, so that the getters are read again after the change of language.
  // Values read once would stay French.
  const texts = () => [
    PROCESS_FIELD_DESCRIPTORS[0]?.label,
    nature?.enumValues?.[0]?.label,
    MODEL_USAGE_LABELS.embeddings,
  ];
  const french = texts();
  expect(french).toEqual(['Processus', 'Orchestrateur', 'Vectorisation']);
  set_locale('en');
  // Keeps the texts that are still among the French ones, so an empty list means that all three
  // were translated.
  expect(texts().filter((text) => french.includes(text))).toEqual([]);
});

test('provenance references lead to the field that a value copies, and to the runs of documents only', () => {
  const [{ id: table_id = '', fields = [] } = {}] = DOCUMENTATION_CELL_PROVENANCE;
  const label = (code: string) =>
    provenance_field_label({ table_id, field_id: fields.find((field) => field.code === code)?.id ?? '' });
  expect([label('title'), label('unknown')]).toEqual(['Titre', 'Référence indisponible']);
  // Collects the declared fields whose label is the 'unavailable' text. The list must stay empty,
  // so a field added to the provenance without a usable label fails here.
  const unnamed = DOCUMENTATION_CELL_PROVENANCE.flatMap((table) =>
    table.fields.filter(({ id }) => provenance_field_label({ table_id: table.id, field_id: id }) === label('unknown')),
  );
  expect(unnamed).toEqual([]);
  // The stored date copies the document's date, so both references must lead to the same field
  // label.
  expect(label('stored_date')).toBe(label('document_date'));
  expect(['documents', 'documents_chunks', 'dossiers'].map((table) => record_runs_reference(table, 'r'))).toEqual([
    { table_id, row_id: 'r' },
    null,
    null,
  ]);
});

test('statuses and costs of the run history', () => {
  const runs = [
    { status: 'in_progress' },
    { status: 'new' },
    { status: 'failed', error_code: 'PROVIDER_QUOTA_EXHAUSTED' },
  ];
  // A status that is not known, here 'new', is shown as not recorded. A failure with the quota
  // code is told apart from a plain one.
  expect(runs.map(run_display_status)).toEqual(['running', 'not_recorded', 'provider_limit']);
  // A very small cost must not be rounded to zero: 0.0000123 is shown as 0.000012.
  expect(format_run_cost(0.0000123, 'EUR', 'en')).toBe('€0.000012');
  // 'JETONS' is not a three-letter currency code, so the unit is expected as plain text after the
  // number, with the French decimal comma.
  expect(format_run_cost(0.0000123, 'JETONS', 'fr')).toBe('0,000012 JETONS');
});

test('only a valid process id has a tab or a page', () => {
  // An upper-case letter or an empty id after the prefix is refused.
  expect(['process:hash', 'process:Hash', 'process:'].map(process_id_from_tab_key)).toEqual([
    'hash',
    undefined,
    undefined,
  ]);
  // '%61' is the letter a. The second path ends in an incomplete escape, on which
  // decodeURIComponent throws, and the result must still be undefined.
  expect(['/processes/h%61sh', '/processes/%E0%A4%A'].map(process_id_from_path)).toEqual(['hash', undefined]);
  // 'retired' has a valid form but is not declared, so it gets no link.
  expect(['hash', 'retired'].map(process_href)).toEqual(['#/processes/hash', null]);
  // The letters are valid, so it is the length of 65 that is refused.
  expect(() => process_tab_key('a'.repeat(65))).toThrow('Identifiant de processus invalide');
});
