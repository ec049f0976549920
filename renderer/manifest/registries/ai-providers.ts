import type { LocationRecord } from '#contract/kit/text-patterns.ts';

export const AI_PROVIDER_IDS = [
  'mistral',
  'eurouter',
  'bge_selfhost',
  'openai',
  'anthropic',
  'google',
  'tensorx',
] as const;
export type AiProviderId = (typeof AI_PROVIDER_IDS)[number];

/** Text generation, vectors of passages, reordering of search results. */
export const AI_USAGES = ['llm', 'embeddings', 'reranker'] as const;
export type AiUsage = (typeof AI_USAGES)[number];

/** The ways in which the back end calls a provider. */
export const AI_ADAPTERS = ['openai_compatible', 'eurouter', 'bge'] as const;
export type AiAdapter = (typeof AI_ADAPTERS)[number];

export const EU_EEA_COUNTRIES: readonly string[] =
  'AT BE BG CY CZ DE DK EE ES FI FR GR HR HU IE IT LT LU LV MT NL PL PT RO SE SI SK IS LI NO'.split(' ');

export type AiProviderEntry = {
  id: AiProviderId;
  label: string;
  /** The country of the head office; "EU" if only the Union is stated. */
  siege: string;
  /** Where models run; null for a service that the firm hosts itself. */
  hebergement: string | null;
  inference_locations: readonly LocationRecord[];
  storage_locations: readonly LocationRecord[];
  retention_zero: 'oui' | 'non' | 'non_documente';
  dpa: 'signe' | 'en_cours' | 'non_documente';
  /** A router that keeps requests inside a region: its key is used at the origin of `api_base` only. */
  cantonnement: boolean;
  /** Null when the firm gives the address itself. */
  api_base: string | null;
  usages: readonly AiUsage[];
  /** The platform offers its own key in addition to the firm's. */
  cle_plateforme: boolean;
  adaptateur: AiAdapter;
};

/** What a stored credential is for; a provider of models is "ia". */
export type CredentialCategory = 'ia' | 'object_store' | 'seo_data';
export type CredentialUsage = AiUsage | 'object_store' | 'seo_data';

export const NO_LOCATION: LocationRecord = {
  country: null,
  subdivision: null,
  city: null,
  zone: null,
  source: null,
  verified_at: null,
  scope: 'provider_inference',
  status: 'unknown',
};

export const UNKNOWN_INFERENCE_LOCATIONS: readonly LocationRecord[] = [
  { ...NO_LOCATION, scope: 'provider_inference_storage' },
];

export const PLATFORM_RERANKING_LOCATIONS: readonly LocationRecord[] = [
  {
    ...NO_LOCATION,
    country: 'gb',
    zone: 'outside_eu_eea',
    source: 'infra/zelu-reranker/README.md',
    verified_at: '2026-09-06',
    scope: 'platform_reranking',
    status: 'established',
  },
];

/** Defaults for the provider rows. */
const PROVIDER_DEFAULTS = {
  storage_locations: UNKNOWN_INFERENCE_LOCATIONS,
  retention_zero: 'non_documente',
  dpa: 'non_documente',
  cantonnement: false,
  cle_plateforme: false,
  adaptateur: 'openai_compatible',
} as const;

type ProviderRow = Omit<AiProviderEntry, keyof typeof PROVIDER_DEFAULTS> & Partial<AiProviderEntry>;

const PROVIDER_ROWS: ProviderRow[] = [
  {
    id: 'mistral',
    label: 'Mistral AI',
    siege: 'FR',
    hebergement: 'EU',
    inference_locations: provider_inference_locations('EU', '2026-09-06'),
    api_base: 'https://api.mistral.ai/v1',
    usages: ['llm', 'embeddings'],
    cle_plateforme: true,
  },
  {
    id: 'eurouter',
    label: 'EUrouter',
    siege: 'NL',
    hebergement: 'EU',
    inference_locations: provider_inference_locations('EU', '2026-09-06'),
    retention_zero: 'oui',
    dpa: 'en_cours',
    cantonnement: true,
    api_base: 'https://api.eurouter.ai/api/v1',
    usages: ['llm'],
    cle_plateforme: true,
    adaptateur: 'eurouter',
  },
  {
    id: 'bge_selfhost',
    label: 'bge-reranker (auto-hébergé)',
    siege: 'EU',
    hebergement: null,
    inference_locations: PLATFORM_RERANKING_LOCATIONS,
    retention_zero: 'oui',
    api_base: null,
    usages: ['reranker'],
    adaptateur: 'bge',
  },
  {
    id: 'openai',
    label: 'OpenAI',
    siege: 'US',
    hebergement: 'US',
    inference_locations: provider_inference_locations('US', '2026-09-06'),
    api_base: 'https://api.openai.com/v1',
    usages: ['llm', 'embeddings'],
  },
  {
    id: 'anthropic',
    label: 'Anthropic',
    siege: 'US',
    hebergement: 'US',
    inference_locations: provider_inference_locations('US', '2026-09-06'),
    api_base: 'https://api.anthropic.com/v1',
    usages: ['llm'],
  },
  {
    id: 'google',
    label: 'Google',
    siege: 'US',
    hebergement: 'US',
    inference_locations: provider_inference_locations('US', '2026-09-06'),
    api_base: 'https://generativelanguage.googleapis.com/v1beta/openai',
    usages: ['llm', 'embeddings'],
  },
  {
    id: 'tensorx',
    label: 'TensorX',
    siege: 'IE',
    hebergement: 'IE',
    inference_locations: provider_inference_locations('IE', '2026-10-08'),
    retention_zero: 'oui',
    api_base: 'https://api.tensorx.ai/v1',
    usages: ['llm'],
    cle_plateforme: true,
  },
];

export const AI_PROVIDER_REGISTRY: readonly AiProviderEntry[] = PROVIDER_ROWS.map((row) =>
  structuredClone({ ...PROVIDER_DEFAULTS, ...row }),
);

/** The documented place of inference; "EU" names no country and so no place. */
export function provider_inference_locations(code: string | null, verified_at: string): LocationRecord[] {
  if (!code || code === 'EU') return [{ ...NO_LOCATION }];
  return [
    {
      ...NO_LOCATION,
      country: code.toLowerCase(),
      zone: EU_EEA_COUNTRIES.includes(code) ? 'eu_eea' : 'outside_eu_eea',
      source: 'supabase/functions/_shared/capabilities/contract/providers',
      verified_at,
      status: 'established',
    },
  ];
}

export function find_provider(provider_id: string | null | undefined): AiProviderEntry | null {
  if (!provider_id) return null;
  return AI_PROVIDER_REGISTRY.find(({ id }) => id === provider_id) ?? null;
}

/** The provider's main usage other than embeddings. */
export function provider_primary_usage(provider_id: string): AiUsage | null {
  return find_provider(provider_id)?.usages.find((usage) => usage !== 'embeddings') ?? null;
}

export function credential_category(text: string): CredentialCategory {
  return text === 'object_store' || text === 'seo_data' ? text : 'ia';
}

/** What a stored credential serves; storage and SEO data are usages of their own. */
export function credential_usages(provider_id: string, category?: string | null): readonly CredentialUsage[] {
  for (const text of [category ?? '', provider_id]) {
    const named = credential_category(text);
    if (named !== 'ia') return [named];
  }
  return find_provider(provider_id)?.usages ?? [];
}

/** All passages share one vector space, so only the library's own provider may compute vectors. */
export function credential_usage_allowed(
  provider_id: string,
  usage: string,
  library_embedding_provider: string | null,
): boolean {
  return usage !== 'embeddings' || provider_id === library_embedding_provider;
}
