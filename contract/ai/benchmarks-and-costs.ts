/** The stages whose models are compared on the firm's own documents, in display order. */
export const BENCHMARK_STAGES = ['structure', 'semantic', 'chunking', 'embeddings', 'graph', 'retrieval'] as const;
export type BenchmarkStage = (typeof BENCHMARK_STAGES)[number];

export type BenchmarkMetrics = {
  /** The metric that ranks the models; empty for a stage that is measured through another one. */
  principale: string;
  suivies: readonly string[];
  libelle: string;
  libelle_score: string;
  plus_haut_est_mieux: boolean;
};

export const BENCHMARK_METRICS: Readonly<Record<BenchmarkStage, BenchmarkMetrics>> = {
  structure: {
    principale: 'f1',
    suivies: ['f1', 'recall'],
    libelle: 'Structure (plan Hn)',
    libelle_score: "F1 d'outline",
    plus_haut_est_mieux: true,
  },
  chunking: {
    principale: 'score',
    suivies: ['score'],
    libelle: 'Découpe (chunking)',
    libelle_score: 'Score de propriétés',
    plus_haut_est_mieux: true,
  },
  semantic: {
    principale: 'primary_accuracy',
    suivies: ['primary_accuracy', 'entities_f1'],
    libelle: 'Datation, classement et thèmes',
    libelle_score: 'Exactitude du classement',
    plus_haut_est_mieux: true,
  },
  graph: {
    principale: 'mentions_f1',
    suivies: ['mentions_f1', 'tags_recall'],
    libelle: 'Graphe (entités & étiquettes)',
    libelle_score: 'F1 des mentions',
    plus_haut_est_mieux: true,
  },
  retrieval: {
    principale: 'recall_at_k',
    suivies: ['recall_at_k', 'mrr'],
    libelle: 'Recherche (retrieval)',
    libelle_score: 'Recall@k',
    plus_haut_est_mieux: true,
  },
  embeddings: {
    principale: '',
    suivies: [],
    libelle: 'Vectorisation (embeddings)',
    libelle_score: '— · qualité mesurée par « Recherche (retrieval) »',
    plus_haut_est_mieux: true,
  },
};

/** A verdict older than this is shown as old. */
export const BENCHMARK_STALENESS_WEEKS = 6;
export const BENCHMARK_STALENESS_MS = BENCHMARK_STALENESS_WEEKS * 7 * 24 * 3600 * 1000;

/** The stage that each source of model calls belongs to; null outside the processing of documents. */
export const USAGE_SOURCE_STAGES: Readonly<Record<string, BenchmarkStage | null>> = {
  ingest_structure: 'structure',
  ingest_veto: 'structure',
  ingest_reconcile: 'structure',
  ingest_semantic: 'semantic',
  ingest_date_par_modele: 'semantic',
  ingest_classement: 'semantic',
  ingest_themes_resume: 'semantic',
  document_date_detect: 'semantic',
  ingest_embeddings: 'embeddings',
  converse: null,
  converse_condense: null,
  search_expansion: null,
  search_embedding: null,
  seo_intention_extract: null,
  seo_document_fanout: null,
  seo_rin_audit: null,
};

export const CHARS_PER_TOKEN = 4;

/** A rough token count for a text of this length. */
export function estimate_tokens(characters: number | null): number | null {
  if (characters === null || !Number.isFinite(characters) || characters < 0) return null;
  return Math.ceil(characters / CHARS_PER_TOKEN);
}

/** The price of a model. Without a provider, it is found only if a single provider sells the model. */
export function find_model_price<T extends { provider: string; model: string }>(
  prices: readonly T[],
  provider: string | null,
  model: string | null,
): T | null {
  if (!model) return null;
  const of_model = prices.filter((price) => price.model === model);
  if (provider) return of_model.find((price) => price.provider === provider) ?? null;
  return of_model.length === 1 ? (of_model[0] ?? null) : null;
}
