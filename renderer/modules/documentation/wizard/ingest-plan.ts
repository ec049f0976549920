/*
 * Works out which steps a deposit goes through and what its input should cost. The list of steps
 * is built once, at import, from the process registry; the panel draws it and cost_message walks
 * the same list, so the steps shown and the steps priced cannot differ. Both find a step's model
 * with plan_line_for_step. The cost leaves as a message descriptor, which carries either a full
 * total or what prevents one.
 */
import { estimate_tokens } from '#contract/ai/benchmarks-and-costs.ts';
import type { PipelinePlan } from '#contract/ai/process-models.ts';
import { capitalized } from '#contract/kit/letter-forms.ts';
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { call_cost } from '#renderer/app/clients/model-prices.ts';
import { describe_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { PIPELINE_STAGES, PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';

export type PlanStep = (typeof PROCESS_REGISTRY)[number];

/** The stages of the pipeline in order, the semantic one replaced by its sub-processes. */
export const INGEST_PLAN_STEPS: readonly PlanStep[] = PIPELINE_STAGES.flatMap((stage) => {
  const entry = PROCESS_REGISTRY.find(({ id }) => id === stage);
  // Thrown while the module loads, so a stage missing from the registry stops the import instead
  // of silently dropping a step.
  if (!entry) throw new Error(`IngestPlanPanel : étape « ${stage} » absente du manifeste.`);
  return stage === 'semantic' ? PROCESS_REGISTRY.filter(({ parent }) => parent === stage) : [entry];
});

/** By step: the block of a document's sheet that it fills. */
export const INGEST_PLAN_BLOCK_LINKS: Readonly<Record<string, { key: TextKey; block: string }>> = {
  classement_categories_etiquettes: {
    key: 'documentation.ingest_plan_panel.block_classification',
    block: 'Classification',
  },
  graph: { key: 'documentation.ingest_plan_panel.block_relations', block: 'Relations' },
};

const DEPOSIT_COST_KEYS = {
  plan_unavailable: 'documentation.ingest_plan_panel.cost.plan_unavailable_deposit',
  zero: 'documentation.ingest_plan_panel.cost.zero_deposit',
  unknown: 'documentation.ingest_plan_panel.cost.unknown_deposit',
  no_model: 'documentation.ingest_plan_panel.cost.no_model_deposit',
  not_in_grid: 'documentation.ingest_plan_panel.cost.not_in_grid_deposit',
  both: 'documentation.ingest_plan_panel.cost.no_model_and_not_in_grid_deposit',
  total: 'documentation.ingest_plan_panel.cost.total_deposit',
} as const;

/**
 * Typed on the keys of the table above, so a case added there without a batch wording does not
 * compile.
 */
const BATCH_COST_KEYS: Record<keyof typeof DEPOSIT_COST_KEYS, TextKey> = {
  plan_unavailable: 'documentation.ingest_plan_panel.cost.plan_unavailable_batch',
  zero: 'documentation.ingest_plan_panel.cost.zero_batch',
  unknown: 'documentation.ingest_plan_panel.cost.unknown_batch',
  no_model: 'documentation.ingest_plan_panel.cost.no_model_batch',
  not_in_grid: 'documentation.ingest_plan_panel.cost.not_in_grid_batch',
  both: 'documentation.ingest_plan_panel.cost.no_model_and_not_in_grid_batch',
  total: 'documentation.ingest_plan_panel.cost.total_batch_files',
};

export const step_label = ({ libelle_court }: PlanStep) => capitalized(libelle_court);

/**
 * A process line with a non-null `usage` wins over a stage line of the same id. Without a plan, or
 * without a match in either list, the result is undefined.
 */
export function plan_line_for_step(plan: PipelinePlan | undefined, step_id: string) {
  for (const line of plan?.processus ?? []) if (line.process_id === step_id && line.usage !== null) return line;
  return plan?.stages.find(({ stage }) => stage === step_id);
}

/** The estimated input cost, or why there is none. A total that leaves a step out is never given. */
export function cost_message(
  plan: PipelinePlan | undefined,
  characters: number | null,
  count: number,
): MessageDescriptor {
  const keys = count > 1 ? BATCH_COST_KEYS : DEPOSIT_COST_KEYS;
  const tokens = estimate_tokens(characters);
  // Tested before the size, so a missing plan is what gets reported even when the text has not
  // been measured either.
  if (!plan) return describe_message(keys.plan_unavailable);
  // A null estimate means an unknown size and 0 means nothing to process. Each has its own
  // message.
  if (!tokens) return describe_message(tokens === null ? keys.unknown : keys.zero);

  const without_model: string[] = [];
  const without_price: string[] = [];
  let total = 0;
  for (const step of INGEST_PLAN_STEPS.filter(({ modeles_requis }) => modeles_requis.length > 0)) {
    const effective = plan_line_for_step(plan, step.id)?.effective;
    const cost = effective && call_cost(effective.model, tokens, 0, effective.provider);
    // The object is tested, not the amount, so a model priced at 0 still counts as priced. With
    // steps at 0.01 and 0.02 the total is 0.03; if a third has a model but no price, its label
    // goes into `without_price` and the 0.03 is not shown.
    if (cost) total += cost.input_eur;
    else (effective ? without_price : without_model).push(step_label(step));
  }
  const [no_model_stages, not_in_grid_stages] = [without_model.join(', '), without_price.join(', ')];
  if (no_model_stages && not_in_grid_stages)
    return describe_message(keys.both, { no_model_stages, not_in_grid_stages });
  if (no_model_stages) return describe_message(keys.no_model, { stages: no_model_stages });
  if (not_in_grid_stages) return describe_message(keys.not_in_grid, { stages: not_in_grid_stages });
  return describe_message(keys.total, { amount: format_eur(total), tokens, count });
}
