/*
 * Builds the option objects for the queries behind the AI settings: credentials, platform
 * providers, pipeline plan, library state, benchmark runs and AI usage. Each builder takes the
 * shared key registry and returns a cache key, a freshness and a read function, so nothing is
 * fetched until a query runs the options. The two metric reads go through read_metric_rows, which
 * turns an answer of the wrong shape into a thrown error that the query can report.
 */
import type { PipelinePlan } from '#contract/ai/process-models.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  get_cle_plateforme_ia,
  list_provider_credentials,
  read_platform_providers,
} from '#renderer/app/clients/ai-providers.ts';
import { read_metrics } from '#renderer/app/clients/model-prices.ts';
import { read_chat_model_editable } from '#renderer/app/clients/process-models.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { MS_PER_DAY } from '#renderer/core/views/model/calendar-days.ts';
import { read_rag_collection_state } from '#renderer/modules/dashboard/library-reads.ts';
import { read_pipeline_plan } from '#renderer/modules/documentation/data/pipeline-plan.ts';
import { FIRM_COST_WINDOW_DAYS } from './benchmark-fields.ts';

const VECTORS_POLL_MS = 5000;

export const provider_credentials_query = (keys: QueryKeys) => ({
  queryKey: keys.providerCredentials,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: async () => value_or_throw(await list_provider_credentials()),
});

export const platform_key_query = (keys: QueryKeys) => ({
  queryKey: keys.clePlateformeIa,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: async () => value_or_throw(await get_cle_plateforme_ia()),
});

export const platform_providers_query = (keys: QueryKeys) => ({
  queryKey: keys.platformProviders,
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: read_platform_providers,
});

export const chat_model_editable_query = (keys: QueryKeys) => ({
  queryKey: keys.chatModeleModifiable,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: async () => value_or_throw(await read_chat_model_editable()),
});

/**
 * Polling follows the last plan read: with 12 documents left the interval is 5000 ms, with 0 left
 * it is false and polling stops. A plan not yet loaded, or one without a fonds, counts as 0 and
 * does not poll.
 */
export const pipeline_plan_query = (keys: QueryKeys) => ({
  queryKey: keys.pipelinePlan,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: async () => value_or_throw(await read_pipeline_plan()),
  // The number of documents without vectors falls while they are computed.
  refetchInterval: ({ state }: { state: { data?: PipelinePlan } }) =>
    (state.data?.fonds?.documents_restants ?? 0) > 0 && VECTORS_POLL_MS,
});

export const library_state_query = (keys: QueryKeys) => ({
  queryKey: keys.fondsVectorise,
  staleTime: QUERY_FRESHNESS.liste,
  // Passing the signal on lets a cancelled query abort the read itself.
  queryFn: ({ signal }: { signal: AbortSignal }) => read_rag_collection_state(signal),
});

export const benchmark_runs_query = (keys: QueryKeys) => ({
  queryKey: keys.benchmarkRuns,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: () => read_metric_rows({ projection: 'benchmark_runs' }),
});

/** Administrators only. The window ends at the moment of each read. */
export const window_usage_query = (keys: QueryKeys) => ({
  queryKey: keys.aiUsageByStage,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: () => {
    // Computed inside the read, not in the builder, so a refetch moves the window forward while
    // the cache key stays the same. With 30 days, a read at noon on day 31 starts at noon on day
    // 1.
    const since = new Date(Date.now() - FIRM_COST_WINDOW_DAYS * MS_PER_DAY).toISOString();
    return read_metric_rows({ projection: 'benchmark_usage', since });
  },
});

async function read_metric_rows(request: Parameters<typeof read_metrics>[0]) {
  const answer = await read_metrics(request);
  // An empty array is a valid answer and passes. Anything else throws, so callers never receive a
  // non-list as rows.
  if (!Array.isArray(answer)) throw new Error('CAPABILITY_INVALID_OUTPUT');
  return answer;
}
