import { beforeEach, expect, test } from 'vitest';
import type { ProcessModelChoice } from '#contract/ai/process-models.ts';
import { load_price_list, reset_price_list } from '#renderer/app/clients/model-prices.ts';
import { benchmark_rows, latest_runs, scores_by_scope, verdict_summary } from './benchmark-verdicts.ts';
import { firm_ai_cost } from './firm-ai-cost.ts';
import { auto_applied_summary } from './key-coverage.ts';
import { model_choice_decision } from './model-choice.ts';
import { format_score, model_menu_for_row } from './model-menus.ts';
import { build_used_model_row, type UsedModelInputs } from './used-model-rows.ts';

const [SMALL, MEDIUM, LARGE] = ['mistral-small-latest', 'mistral-medium-latest', 'mistral-large-latest'];
const price = (model: string, euros: number) => ({
  provider: 'mistral',
  model,
  prompt_per_1m: euros,
  completion_per_1m: 2 * euros,
});
beforeEach(() => {
  reset_price_list();
  return load_price_list(async () => [price(SMALL, 1), price(MEDIUM, 2)]);
});

const line = (changes: Partial<ProcessModelChoice> = {}): ProcessModelChoice => ({
  ...{ process_id: 'structure', parent: null, usage: 'llm', choix: null, cle: 'propre', surcharge_plateforme: null },
  ...{ defaut: null, effective: { provider: 'mistral', model: SMALL }, verdict: 'byok', reason: 'Clé', verrou: null },
  ...{ fournisseurs_disponibles: [{ id: 'mistral', cle: 'propre' }], dernier_passage: null, ...changes },
});
const run = (day: number, f1: number, changes: object = {}) => ({
  ...{ stage: 'structure', process_id: null, stage_version: '1', provider: 'mistral', model: LARGE },
  ...{ run_at: `2026-03-0${day}T10:00:00Z`, metrics: { f1 }, git_commit: '0123456789', ...changes },
});
const call = (source: string, model: string) => ({
  ...{ source, provider: 'mistral', model, prompt_tokens: 1_000_000, completion_tokens: 500_000 },
});

test('an unpriced call empties the total and its own stage only; a full read gives no amount', () => {
  const priced = [call('ingest_veto', SMALL), call('ingest_structure', MEDIUM), call('converse', SMALL)];
  expect(firm_ai_cost(priced)).toMatchObject({ total: 8, by_stage: new Map([['structure', 6]]) });
  const partial = firm_ai_cost([call('ingest_classement', LARGE), call('ingest_semantic', SMALL), ...priced]);
  expect([partial.total, Object.fromEntries(partial.by_stage)]).toEqual([null, { semantic: null, structure: 6 }]);
  expect([999, 1000].map((count) => firm_ai_cost(Array(count).fill(priced[0])).total)).toEqual([1998, null]);
});

test('each evaluated version keeps its latest run as a row, and the latest of all gives the score', () => {
  const cost = { eur_estimate: 0.03, prompt_tokens: 40 };
  const runs = latest_runs([run(1, 0.1), run(3, 0.8125, { cost }), run(3, 0.2), run(2, 0.9, { stage_version: '2' })]);
  expect(scores_by_scope(runs)).toEqual(new Map([['s:structure', { [`mistral|${LARGE}`]: 0.8125 }]]));

  const rows = benchmark_rows(runs, firm_ai_cost([call('ingest_veto', SMALL)]));
  expect(rows.slice(0, 3)).toMatchObject([
    { score: 0.813, ratio: 27.1, tokens_run: 40, eur_cabinet: 2, secondaires: 'recall = —', git_commit: '01234567' },
    { version_evaluee: '2', ratio: null, tokens_run: null, eur_run: null },
    { id: 'sans-verdict|semantic', verdict: 'aucun', eur_cabinet: null },
  ]);
  expect(verdict_summary(rows, Date.parse('2026-03-02T10:00:05Z'))).toMatchObject({
    last: { version_evaluee: '1' },
    oldest_age: 5000,
    without_verdict: 5,
  });
});

test('a model menu ranks by score, then price, and says what its dashes mean', () => {
  const scores = scores_by_scope(latest_runs([run(1, 0.5)]));
  const row = build_used_model_row(line(), { scores });
  const { options, columns } = model_menu_for_row(row);
  expect(options.map(({ value, columns = [] }) => [value, ...columns.map(({ text }) => text.split(/\s/)[0])])).toEqual([
    [LARGE, '—', '—', '0.5'],
    [SMALL, '1,00', '2,00', '—'],
    [MEDIUM, '2,00', '4,00', '—'],
  ]);
  expect(columns?.caption).toMatch(/^Prix en €.* · Score : F1.* = non tarifé ou non mesuré\.$/);
  expect(model_menu_for_row(row).options).toBe(options);

  reset_price_list();
  expect(model_menu_for_row(row).columns?.headers).toMatchObject([{ label: 'Score' }]);
  expect(model_menu_for_row(build_used_model_row(line(), {})).columns).toBeNull();
  expect([0.1234, 0.00042, 0, 10, 1e-9].map(format_score)).toEqual(['0.123', '0.0004', '0', '10', '1e-9']);
});

const VECTORS = line({ process_id: 'embeddings', usage: 'embeddings' });
const library = (passages: number | null) => ({ library: { documents: 0, passages, caracteres: 0, versions: [] } });
const pending = { id: 'structure:llm', process_id: 'structure', usage: 'llm', provider: 'openai' };
test.each<[ProcessModelChoice, UsedModelInputs, string, unknown, object]>([
  [line(), {}, 'fournisseur', 'mistral', { kind: 'rien' }],
  [line(), {}, 'modele', ` ${SMALL} `, { kind: 'rien' }],
  [line({ effective: null }), {}, 'modele', 'gpt', { kind: 'rien' }],
  [line(), {}, 'fournisseur', 'openai', { kind: 'attente', provider: 'openai' }],
  [line(), { pending }, 'modele', SMALL, { kind: 'ecrire', provider: 'openai', model: SMALL }],
  [line(), { pending }, 'fournisseur', 'mistral', { kind: 'ecrire', model: LARGE }],
  [VECTORS, library(0), 'modele', 'autre', { kind: 'ecrire' }],
  [VECTORS, library(3), 'modele', 'autre', { kind: 'confirmer' }],
  [VECTORS, library(null), 'modele', 'autre', { kind: 'confirmer' }],
  [VECTORS, { ...library(0), library_error: 'panne' }, 'modele', 'autre', { kind: 'confirmer' }],
])('the edit %# leads to its decision', (plan_line, inputs, key, value, decision) => {
  expect(model_choice_decision(build_used_model_row(plan_line, inputs), key, value)).toMatchObject(decision);
});

test.each([
  [5, /Mistral AI$/],
  [6, / et 1 autre$/],
  [7, / et 2 autres$/],
])('%i lines served by an unchosen key are summed up', (count, ending) => {
  const others = [line({ cle: 'plateforme' }), line({ choix: { provider: 'mistral', model: SMALL } })];
  expect(auto_applied_summary([...others, ...Array(count).fill(line())])).toMatch(ending);
});
