import type { Work } from '../database/open.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import type { Model } from './model-access.ts';
import { cost_eur } from './prices.ts';
import { type ModelCall, record_model_call } from './usage-ledger.ts';

/** What a model is called for: all that the usage ledger needs, and the means to stop the call. */
export type ModelUse = Pick<ModelCall, 'source' | 'run_id' | 'document_id' | 'site_id'> & {
  /** Must be able to write, which the transaction of a read operation cannot. */
  transact: <T>(work: Work<FirmTransaction, T>) => Promise<T>;
  signal?: AbortSignal;
  /** Replaces the default for how long the provider may stay silent, for a caller that cannot wait as long. */
  silence_ms?: number;
  /** Called for each recorded call, for a caller that shows the total cost of several. */
  on_use?: (tokens: Tokens, cost_eur: number | null) => void;
};

export type Tokens = Pick<ModelCall, 'prompt_tokens' | 'completion_tokens'>;

/** Writes the ledger line of one call, and returns its cost in euros (null without a known price). */
export async function record_use(
  { provider, model }: Model,
  { transact, source, run_id, document_id, site_id, on_use }: ModelUse,
  tokens: Tokens,
  statut?: ModelCall['statut'],
): Promise<number | null> {
  const call = { source, run_id, document_id, site_id, provider, model, statut, ...tokens };
  const cost = await transact(async (tx) => {
    await record_model_call(tx, call);
    return cost_eur(tx, call);
  });
  on_use?.(tokens, cost);
  return cost;
}
