import { type AiProviderId, type AiUsage, find_provider, provider_primary_usage } from './ai-providers.ts';

export type AiModelEntry = {
  /** The name sent to the provider. */
  id: string;
  fournisseur: AiProviderId;
  usage: AiUsage;
  /** The country of the publisher. */
  editeur: string;
  /** When the model was measured as served within the European Economic Area. */
  mesure_serving_eee: string | null;
  /** The length of its vectors; embeddings models only. */
  dimension?: number;
};

type ModelRow = Pick<AiModelEntry, 'id' | 'fournisseur' | 'editeur'> & Partial<AiModelEntry>;

/** Text models, unless a row says otherwise. */
const MODEL_ROWS: ModelRow[] = [
  { id: 'mistral-large-latest', fournisseur: 'mistral', editeur: 'FR' },
  { id: 'mistral-medium-latest', fournisseur: 'mistral', editeur: 'FR' },
  { id: 'mistral-small-latest', fournisseur: 'mistral', editeur: 'FR' },
  { id: 'mistral-embed', fournisseur: 'mistral', usage: 'embeddings', editeur: 'FR', dimension: 1024 },
  { id: 'bge-reranker-v2-m3', fournisseur: 'bge_selfhost', usage: 'reranker', editeur: 'CN' },
  { id: 'mmarco-mMiniLMv2-L12-H384-v1', fournisseur: 'bge_selfhost', usage: 'reranker', editeur: 'DE' },
  { id: 'deepseek-v4-flash-0731', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'deepseek-v4-pro', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'nemotron-3-nano-30b-a3b', fournisseur: 'eurouter', editeur: 'US', mesure_serving_eee: '2026-10-06' },
  { id: 'nemotron-3-super-120b-a12b', fournisseur: 'eurouter', editeur: 'US', mesure_serving_eee: '2026-10-06' },
  { id: 'qwen3.5-122b-a10b', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'qwen3.6-35b', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'glm-5', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'kimi-k3', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'minimax-m3', fournisseur: 'eurouter', editeur: 'CN', mesure_serving_eee: '2026-10-06' },
  { id: 'gpt-oss-120b', fournisseur: 'eurouter', editeur: 'US', mesure_serving_eee: '2026-10-06' },
  { id: 'llama-3.3-70b-instruct', fournisseur: 'eurouter', editeur: 'US', mesure_serving_eee: '2026-10-06' },
  { id: 'gemma-4', fournisseur: 'eurouter', editeur: 'US', mesure_serving_eee: '2026-10-06' },
  { id: 'deepseek/deepseek-v4.1-flash', fournisseur: 'tensorx', editeur: 'CN' },
];

export const AI_MODEL_REGISTRY: readonly AiModelEntry[] = MODEL_ROWS.map((row) => ({
  usage: 'llm',
  mesure_serving_eee: null,
  ...row,
}));

export function provider_models(provider_id: string, usage: string): AiModelEntry[] {
  return AI_MODEL_REGISTRY.filter((model) => model.fournisseur === provider_id && model.usage === usage);
}

/** The default embeddings provider; null unless exactly one qualifies. */
export function platform_embeddings_provider(): AiProviderId | null {
  const models = AI_MODEL_REGISTRY.filter(({ usage }) => usage === 'embeddings');
  const providers = new Set(models.map(({ fournisseur }) => fournisseur));
  const [provider, ...others] = [...providers].filter((id) => find_provider(id)?.cle_plateforme);
  return others.length === 0 ? (provider ?? null) : null;
}

/** Without a provider, all providers of the model must agree on the dimension. */
export function embedding_dimension(model_id: string | null, provider_id?: string | null): number | null {
  const models = AI_MODEL_REGISTRY.filter(
    ({ id, usage, fournisseur }) =>
      id === model_id && usage === 'embeddings' && (provider_id == null || fournisseur === provider_id),
  );
  return (models.length === 1 && models[0]?.dimension) || null;
}

/** `deduit` is true when the model is unknown and the provider's country is used instead. */
export function model_publisher_country(
  model_id: string | null,
  provider_id: string | null,
): { code: string; deduit: boolean } | null {
  const model = AI_MODEL_REGISTRY.find(({ id }) => id === model_id);
  if (model) return { code: model.editeur, deduit: false };
  const provider = find_provider(provider_id);
  return provider && { code: provider.siege, deduit: true };
}

/** The fields required to use a provider; all of them for an unknown provider. */
export function provider_required_fields(provider_id: string) {
  const provider = find_provider(provider_id);
  if (!provider) return { api_key: true, endpoint_url: true, model: true };
  const usage = provider_primary_usage(provider_id);
  return {
    api_key: provider.api_base !== null,
    endpoint_url: provider.api_base === null,
    model: usage !== null && provider_models(provider_id, usage).length === 0,
  };
}
