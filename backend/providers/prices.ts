import type { Transaction } from '../database/transaction.ts';
import type { ModelCall } from './usage-ledger.ts';

/**
 * Joins what a row `call` costs in euros, at today's prices, as `price.amount`. It is null when the price list doesn't
 * name the model: unknown is not free.
 */
export const CALL_PRICE = `left join lateral (
  select (call.prompt_tokens * prompt_per_1m + call.completion_tokens * completion_per_1m) / 1000000 as amount
  from ai_pricing_grid as grid where grid.provider = call.provider and grid.model = call.model
) as price on true`;

type PricedCall = Pick<ModelCall, 'provider' | 'model' | 'prompt_tokens' | 'completion_tokens'>;

export async function cost_eur(tx: Transaction, call: PricedCall): Promise<number | null> {
  const { amount } = await tx.one<{ amount: number | null }>(
    `select amount from (
       select $1 as provider, $2 as model, $3::integer as prompt_tokens, $4::integer as completion_tokens
     ) as call ${CALL_PRICE}`,
    [call.provider, call.model, call.prompt_tokens, call.completion_tokens],
  );
  return amount;
}
