import { METRICS_ROWS_MAX } from '#contract/ai/ai-metrics.ts';
import { USAGE_SOURCE_STAGES } from '#contract/ai/benchmarks-and-costs.ts';
import { call_cost } from '#renderer/app/clients/model-prices.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_finite_number, own_entry } from '#renderer/core/views/model/unknown-values.ts';

export const BENCHMARK_USAGE_ROWS_MAX = METRICS_ROWS_MAX;

/** Amounts are in euros; null means that one can't be computed, never that it is zero. */
export type FirmAiCost = {
  total: number | null;
  by_stage: ReadonlyMap<string, number | null>;
  is_saturated: boolean;
};

/** Sums the firm's calls with the page's price list. One unpriced call makes every sum that includes it null. */
export function firm_ai_cost(usage: readonly Row[]): FirmAiCost {
  const is_saturated = usage.length >= BENCHMARK_USAGE_ROWS_MAX;
  const by_stage = new Map<string, number | null>();
  let total: number | null = 0;
  for (const row of usage) {
    const cost = is_saturated ? null : row_cost(row);
    total = add(total, cost);
    const stage = own_entry(USAGE_SOURCE_STAGES, String(row.source));
    if (stage) by_stage.set(stage, add(by_stage.get(stage), cost));
  }
  return { total, by_stage, is_saturated };
}

function add(sum: number | null | undefined, amount: number | null): number | null {
  return sum === null || amount === null ? null : (sum ?? 0) + amount;
}

function row_cost({ provider, model, prompt_tokens, completion_tokens }: Row): number | null {
  if (typeof model !== 'string' || !is_finite_number(prompt_tokens) || !is_finite_number(completion_tokens))
    return null;
  const seller = typeof provider === 'string' ? provider : null;
  return call_cost(model, prompt_tokens, completion_tokens, seller)?.total_eur ?? null;
}
