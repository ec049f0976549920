import type { ModelRef } from '#contract/ai/process-models.ts';
import {
  type ProcessEstimateLine,
  REPROCESS_ESTIMATE_CALL,
  type ReprocessEstimateDocument,
} from '#contract/documents/reprocessing.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { find_process, WHOLE_CHAIN } from '../../processing/run-plan.ts';
import type { ModelSettings } from '../../providers/model-settings.ts';
import { cost_eur } from '../../providers/prices.ts';
import { model_of, plan_selection, type SelectedDocument } from './relaunch-plan.ts';

const CHARACTERS_PER_TOKEN = 4;
const MILLION = 1_000_000;

type Cost = Pick<ProcessEstimateLine, 'input_tokens' | 'cost_eur' | 'cost_status'>;
/** `per_token` is null for a model that the price grid doesn't list. */
type PricedModel = { model: ModelRef; per_token: number | null };

const FREE: Cost = { input_tokens: 0, cost_eur: 0, cost_status: 'no_model_call' };

/** Counts what models would be given to read; what they write can't be known before. Only administrators see prices. */
export const estimate_selection = define_operation({
  ...REPROCESS_ESTIMATE_CALL,
  when: (body) => 'reprocess_estimate' in body,
  rights: 'member',
  action: 'reprocess_estimate',
}).run(async ({ request, identity, tx }) => {
  const { planned, not_found, settings } = await plan_selection(tx, request.items);
  const pricing_visible = identity.role === 'admin';
  const models = pricing_visible ? await read_models(tx, settings) : undefined;
  const total_of = (lines: ProcessEstimateLine[]): Cost => (pricing_visible ? sum_costs(lines) : {});

  const documents = planned.map(({ document, requested, outcome }): ReprocessEstimateDocument => {
    const { id: document_id, characters, file_bytes } = document;
    if ('status' in outcome) return { document_id, requested, ...outcome };
    const process_lines = outcome.processes.map((process_id) => line_of(document, process_id, models));
    const { input_tokens: _, ...cost } = total_of(process_lines);
    return { document_id, requested, ...outcome, status: 'estimated', characters, file_bytes, process_lines, ...cost };
  });
  const estimated = documents.filter((document) => document.status === 'estimated');
  const lines = estimated.flatMap(({ process_lines }) => process_lines);
  const processes = WHOLE_CHAIN.flatMap((process_id) => {
    const own = lines.filter((line) => line.process_id === process_id);
    const characters = sum(own.map((line) => line.characters));
    return own.length > 0 ? [{ process_id, documents: own.length, characters, ...total_of(own) }] : [];
  });
  const total = { documents: estimated.length, refused: documents.length - estimated.length, ...total_of(lines) };
  return { documents, not_found, processes, total, pricing_visible };
});

async function read_models(tx: FirmTransaction, settings: ModelSettings): Promise<Map<string, PricedModel>> {
  const models = new Map<string, PricedModel>();
  for (const process_id of WHOLE_CHAIN) {
    const model = model_of(settings, process_id);
    if (!model) continue;
    const price = await cost_eur(tx, { ...model, prompt_tokens: MILLION, completion_tokens: 0 });
    models.set(process_id, { model, per_token: price === null ? null : price / MILLION });
  }
  return models;
}

/** Without `models`, the volume alone. */
function line_of(
  document: SelectedDocument,
  process_id: string,
  models?: Map<string, PricedModel>,
): ProcessEstimateLine {
  const volume = { process_id, characters: characters_read(document, process_id) };
  if (!models) return volume;
  const keeps_its_date = process_id === 'date_par_modele' && document.date_source === 'user';
  if (keeps_its_date || !find_process(process_id)?.modeles_requis.length) return { ...volume, ...FREE };
  const priced = models.get(process_id);
  if (!priced) return { ...volume, model: null, input_tokens: 0, cost_eur: null, cost_status: 'no_model' };
  const { model, per_token } = priced;
  const input_tokens = Math.ceil(volume.characters / CHARACTERS_PER_TOKEN);
  if (per_token === null) return { ...volume, model, input_tokens, cost_eur: null, cost_status: 'not_in_grid' };
  return { ...volume, model, input_tokens, cost_eur: input_tokens * per_token, cost_status: 'priced' };
}

/** The outline's model reads headings only. Others read the text, up to the opening window that their process declares. */
function characters_read({ characters, outline_characters }: SelectedDocument, process_id: string): number {
  if (process_id === 'structure') return outline_characters;
  const window = find_process(process_id)?.bornes.find(({ code, unite }) => code === 'tete' && unite === 'caracteres');
  return Math.min(characters, window?.valeur ?? characters);
}

/** One unknown price makes the total unknown. A process without a model isn't run, and adds nothing. */
function sum_costs(lines: Cost[]): Cost {
  const has = (status: Cost['cost_status']) => lines.some(({ cost_status }) => cost_status === status);
  const input_tokens = sum(lines.map((line) => line.input_tokens));
  if (has('not_in_grid')) return { input_tokens, cost_eur: null, cost_status: 'not_in_grid' };
  if (has('priced')) return { input_tokens, cost_eur: sum(lines.map((line) => line.cost_eur)), cost_status: 'priced' };
  return has('no_model') ? { input_tokens, cost_eur: null, cost_status: 'no_model' } : FREE;
}

const sum = (values: (number | null | undefined)[]) => values.reduce<number>((total, value) => total + (value ?? 0), 0);
