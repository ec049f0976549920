/*
 * Checks the aggregation of ledger calls and the summary of processing runs against a small price
 * list loaded for the whole file. The `call` and `run` builders give complete records, and each
 * test changes only the fields it is about.
 */
import { beforeAll, expect, test } from 'vitest';
import { load_price_list, reset_price_list } from '#renderer/app/clients/model-prices.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { ProcessingJournalEntry, UsageLedgerRow } from './usage-ledger.ts';
import {
  aggregate_usage,
  aggregate_usage_by_user,
  summarize_processing,
  usage_processing_label,
} from './usage-rows.ts';

/**
 * At 1 per million input tokens and 4 per million output tokens, the default call costs 1 + 0.5 ×
 * 4 = 3.
 */
const price = (provider: string, model: string) => ({ provider, model, prompt_per_1m: 1, completion_per_1m: 4 });

beforeAll(async () => {
  await load_price_list(async () => [price('mistral', 'own'), price('mistral', 'shared'), price('openai', 'shared')]);
  // Vitest runs a function returned from beforeAll as the teardown, so the prices are cleared
  // after the last test.
  return reset_price_list;
});

/** Costs 3 euros when it has a price. */
const call = (changes: Partial<UsageLedgerRow> = {}): UsageLedgerRow => ({
  id: 'call',
  created_at: '2026-03-01T10:00:00Z',
  source: 'converse',
  stage: null,
  model: 'own',
  provider: 'mistral',
  prompt_tokens: 1_000_000,
  completion_tokens: 500_000,
  author_id: null,
  canal: null,
  run_id: null,
  ...changes,
});

const run = (changes: Partial<ProcessingJournalEntry>): ProcessingJournalEntry => ({
  run_id: 'run',
  document_id: null,
  document_titre: null,
  demarre_le: '2026-03-01T10:00:00Z',
  termine_le: null,
  duree_ms: null,
  statut: 'succes',
  processus: [],
  consommation: [],
  appels_non_rattaches: 0,
  ...changes,
});

test('a call without a price empties the cost of its groups and makes the total partial', () => {
  // Three of the four calls have a price, hence a total of 9 marked as unpriced. The unknown model
  // shares the source 'converse' with the two 'own' calls, so that whole group loses its cost,
  // while 'other' keeps its 3.
  const calls = [call(), call({ model: 'unknown' }), call({ source: 'other', model: 'shared' }), call()];
  const { totals, by_source, by_model, recent } = aggregate_usage(calls, true, translate);
  expect(totals).toEqual({ prompt: 4_000_000, completion: 2_000_000, eur: 9, unpriced: true });
  expect(recent.map(({ eur }) => eur)).toEqual([3, null, 3, 3]);
  expect(by_source).toMatchObject([
    { source_label: 'Chatbot (Conversation IA)', prompt_tokens: 3_000_000, eur: null },
    { source_label: 'other', eur: 3 },
  ]);
  // The two 'own' calls are not adjacent, yet they form one group of 6 at the place of the first.
  expect(by_model.map(({ id, priced, eur }) => [id, priced, eur])).toEqual([
    ['model:own', 'oui', 6],
    ['model:unknown', 'non', null],
    ['model:shared', 'non', 3],
  ]);
  expect(recent[0]).toMatchObject({ pays_siege: 'FR', pays_editeur: null });
});

test('calls are counted by author and channel', () => {
  const by = (author_id: string, canal: string) => call({ author_id, canal });
  // Five calls give four rows, as the two by anne through 'app' merge. The last author is not in
  // the directory and is shown by the first eight characters of the id.
  const calls = [call(), by('anne', 'app'), by('anne', 'mcp'), by('anne', 'app'), by('0123456789', 'app')];
  const rows = aggregate_usage_by_user(calls, new Map([['anne', 'anne@cabinet.fr']]), translate);
  expect(rows.map(({ utilisateur, canal, appels, eur }) => [utilisateur, canal, appels, eur])).toEqual([
    ['Non attribué', 'non_declare', 1, 3],
    ['anne@cabinet.fr', 'app', 2, 6],
    ['anne@cabinet.fr', 'mcp', 1, 3],
    ['Membre du cabinet · 01234567', 'app', 1, 3],
  ]);
});

// The first two cases share a run id: without linked runs the label is empty even so.
// 'ingest_veto' has no stage of its own but gets one from its source, which makes its run unknown
// rather than absent.
test.each([
  [{ run_id: '0123456789' }, false, ''],
  [{ run_id: '0123456789' }, true, '01234567'],
  [{ source: 'ingest_veto' }, true, 'Inconnu'],
  [{ source: 'other', stage: 'structure' }, true, 'Inconnu'],
  [{ source: 'other' }, true, 'Hors traitement'],
])('the processing of %j, with runs linked: %j, is %j', (changes, linked, label) => {
  expect(usage_processing_label(call(changes), linked, translate)).toBe(label);
});

// The first case has no end time either, so it also shows that unlinked calls win over 'attente'.
// In the third, 12,350 ms become 123.5 tenths of a second, rounded to 124, so 12.4 s. The fourth
// has one model from two providers, which is listed once.
test.each([
  [{ appels_non_rattaches: 2 }, { estimation: 'non_rattachable' }],
  [{}, { estimation: 'attente', duree_s: null, prompt_tokens: null, eur: null }],
  [
    { termine_le: '2026-03-01T10:01:00Z', duree_ms: 12_350 },
    { estimation: 'sans_appel', duree_s: 12.4 },
  ],
  [
    { consommation: [call({ model: 'shared' }), call({ model: 'shared', provider: 'openai' })] },
    { estimation: 'estime', eur: 6, modeles: ['shared'], fournisseurs: ['mistral', 'openai'] },
  ],
  [
    { consommation: [call(), call({ model: 'unknown' })] },
    { estimation: 'non_estimable', eur: null, prompt_tokens: 2_000_000 },
  ],
])('summary of a run, case %#', (changes, summary) => {
  expect(summarize_processing(run(changes))).toMatchObject(summary);
});
