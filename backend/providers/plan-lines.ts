import type { ProcessModelChoice, ProcessUsageLine } from '#contract/ai/process-models.ts';
import { process_usage_key } from '#contract/kit/text-patterns.ts';
import type { AiUsage } from '#renderer/manifest/registries/ai-providers.ts';
import { PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { type ModelSettings, read_model_settings } from './model-settings.ts';
import { resolve_model } from './resolve-model.ts';
import { read_last_calls } from './usage-ledger.ts';

type LineContext = { settings: ModelSettings; last_calls: Awaited<ReturnType<typeof read_last_calls>> };

export const read_line_context = async (tx: FirmTransaction): Promise<LineContext> => ({
  settings: await read_model_settings(tx),
  last_calls: await read_last_calls(tx),
});

/** One process and one kind of model, as the settings show them. */
export function plan_line(
  { settings, last_calls }: LineContext,
  { process_id, usage }: Pick<ProcessUsageLine, 'process_id'> & { usage: AiUsage },
): ProcessModelChoice {
  return {
    process_id,
    usage,
    parent: PROCESS_REGISTRY.find(({ id }) => id === process_id)?.parent ?? null,
    ...resolve_model(settings, process_id, usage),
    surcharge_plateforme: null,
    dernier_passage: last_calls.get(process_usage_key(process_id, usage)) ?? null,
  };
}
