import type { Transaction } from '../database/transaction.ts';
import type { ModelCall } from './usage-ledger.ts';

type PricedCall = Pick<ModelCall, 'provider' | 'model' | 'prompt_tokens' | 'completion_tokens'>;

/** What a call costs in euros. Null when the price grid doesn't list the model: unknown is not free. */
export async function cost_eur(tx: Transaction, call: PricedCall): Promise<number | null> {
  const price = await tx.row<{ prompt_per_1m: number; completion_per_1m: number }>(
    'select prompt_per_1m, completion_per_1m from ai_pricing_grid where provider = $1 and model = $2',
    [call.provider, call.model],
  );
  if (!price) return null;
  return (call.prompt_tokens * price.prompt_per_1m + call.completion_tokens * price.completion_per_1m) / 1_000_000;
}
