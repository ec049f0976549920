import { useEffect, useState } from 'react';
import { METRICS_CALL, type MetricsRequest, type MetricsResponse } from '#contract/ai/ai-metrics.ts';
import { find_model_price } from '#contract/ai/benchmarks-and-costs.ts';
import { forget_with_user } from '#renderer/app/backend/cache-identity.ts';
import { invoke_function } from './function-calls.ts';

/** What a model costs at a provider, in euros per million tokens. */
export type ModelPrice = {
  provider: string;
  model: string;
  prompt_per_1m: number;
  completion_per_1m: number;
  verifie_le?: string;
};

/** In euros, unrounded. */
export type CallCost = { input_eur: number; output_eur: number; total_eur: number };

const TOKENS_PER_PRICE = 1_000_000;

let prices: readonly ModelPrice[] = [];
let loading: Promise<void> | null = null;
let generation = 0;

/** Loads the shared price list. Concurrent and later callers reuse the same load, unless it failed. */
export function load_price_list(loader: () => Promise<readonly ModelPrice[]>): Promise<void> {
  loading ??= load(loader, generation);
  return loading;
}

async function load(loader: () => Promise<readonly ModelPrice[]>, own_generation: number): Promise<void> {
  try {
    const loaded = await loader();
    if (own_generation === generation) prices = loaded;
  } catch (error) {
    if (own_generation === generation) loading = null;
    throw error;
  }
}

/** Clears the list and discards the result of a load in progress. */
export function reset_price_list(): void {
  prices = [];
  loading = null;
  generation += 1;
}
forget_with_user(reset_price_list);

export const current_price_list = () => prices;
/** An empty list counts as none. */
export const price_list_loaded = () => prices.length > 0;

export const model_price = (provider: string | null, model: string | null): ModelPrice | null =>
  find_model_price(prices, provider, model);

/** Null if the model has no price: such a call is never counted as free. */
export function call_cost(
  model: string | null,
  prompt_tokens: number,
  completion_tokens: number,
  provider: string | null = null,
): CallCost | null {
  const price = model_price(provider, model);
  if (!price) return null;
  const input_eur = (prompt_tokens / TOKENS_PER_PRICE) * price.prompt_per_1m;
  const output_eur = (completion_tokens / TOKENS_PER_PRICE) * price.completion_per_1m;
  return { input_eur, output_eur, total_eur: input_eur + output_eur };
}

export const is_model_priced = (model: string | null, provider: string | null = null) =>
  model_price(provider, model) !== null;

/** AI usage, benchmarks and prices, as the back end keeps them. */
export const read_metrics = (request: MetricsRequest): Promise<MetricsResponse> =>
  invoke_function(METRICS_CALL, request);

export async function load_pricing_grid(): Promise<ModelPrice[]> {
  const answer = await read_metrics({ projection: 'pricing_grid' });
  return Array.isArray(answer) ? answer.filter(is_model_price) : [];
}

export function is_model_price(row: Record<string, unknown>): row is ModelPrice {
  const { provider, model, prompt_per_1m, completion_per_1m } = row;
  const is_named = typeof provider === 'string' && typeof model === 'string';
  return is_named && typeof prompt_per_1m === 'number' && typeof completion_per_1m === 'number';
}

export type PricingStatus = 'pending' | 'ready' | 'unavailable';

export const initial_pricing_status = (): PricingStatus => (price_list_loaded() ? 'ready' : 'pending');

/** Loads the price list if needed, and reports when costs can be shown. */
export function usePricingGridStatus(enabled = true): PricingStatus {
  const [status, set_status] = useState(initial_pricing_status);
  useEffect(() => {
    if (!enabled || status !== 'pending') return;
    let is_awaited = true;
    const settle = (outcome: PricingStatus) => () => {
      if (is_awaited) set_status(outcome);
    };
    load_price_list(load_pricing_grid).then(settle('ready'), settle('unavailable'));
    return () => {
      is_awaited = false;
    };
  }, [enabled, status]);
  return status;
}
