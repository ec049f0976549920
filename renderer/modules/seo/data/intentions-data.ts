import { type QueryKey, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import type { SeoPublishRequest } from '#contract/seo/briefs-and-publication.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { type CallResult, CapabilityError, make_capability_error } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import {
  check_seo_gate,
  check_seo_intention_gate,
  create_seo_intention,
  fanout_seo_document,
  get_seo_publication,
  list_seo_briefs,
  list_seo_intentions,
  preview_seo_publication,
  publish_seo_publication,
  read_seo_coverage_plan,
  resolve_seo_intention_keyword,
  route_seo_intention,
  transition_seo_intention,
} from './intention-calls.ts';

/** The firm and the name of a key: the prefix of all the lists of one kind. */
const family = (key: QueryKey) => key.slice(0, 2);
const intention_lists = (keys: QueryKeys) => family(keys.seoIntentions(null, null));

export function useSeoIntentions() {
  return useQuery({
    queryKey: useQueryKeys().seoIntentions(null, null),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: async () => value_or_throw(await list_seo_intentions()).intentions,
  });
}

export function useSeoCoveragePlan(run_id: string | null) {
  return useQuery({
    queryKey: useQueryKeys().seoCoveragePlan(run_id ?? ''),
    staleTime: QUERY_FRESHNESS.detail,
    queryFn: run_id === null ? skipToken : async () => value_or_throw(await read_seo_coverage_plan(run_id)),
  });
}

export function useSeoBriefs(intention_id: string) {
  return useQuery({
    queryKey: useQueryKeys().seoBriefs(null, intention_id),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: async () => value_or_throw(await list_seo_briefs({ intention_id })).briefs,
  });
}

/** Its data is null for an intention that was never sent. */
export function useSeoPublication(intention_id: string) {
  return useQuery({
    queryKey: useQueryKeys().seoPublication(intention_id),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: async () => value_or_throw(await get_seo_publication(intention_id)),
  });
}

/** A reading that is under way is left to finish, so that a slow one cannot be restarted for ever. */
export function useInvalidateSeoIntentions(): () => void {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return () => void client.invalidateQueries({ queryKey: intention_lists(keys) }, { cancelRefetch: false });
}

export const useCreateSeoIntention = () => useWrite(create_seo_intention, (keys) => [intention_lists(keys)]);

export const useTransitionSeoIntention = () => useWrite(transition_seo_intention, (keys) => [intention_lists(keys)]);

/** The back end keeps the keyword that it is sent even when it finds no volume for it. */
export const useResolveSeoIntentionKeyword = () =>
  useWrite(resolve_seo_intention_keyword, (keys, { mode, ok }, { mot_cle }) =>
    mode === 'execute' && (ok || mot_cle) ? [intention_lists(keys)] : [],
  );

export const useRouteSeoIntention = () =>
  useWrite(route_seo_intention, (keys, { intention }) => [
    intention_lists(keys),
    family(keys.seoBriefs(null, null)),
    keys.seoVerdicts(intention.site_id),
  ]);

export const useCheckSeoIntentionGate = () =>
  useWrite(check_seo_intention_gate, (keys, { site_id }) => [intention_lists(keys), keys.seoVerdicts(site_id)]);

export const useCheckSeoGate = () => useWrite(check_seo_gate, (keys, { site_id }) => [keys.seoVerdicts(site_id)]);

export const useFanoutSeoDocument = () =>
  useWrite(fanout_seo_document, (keys, { site_id, coverage_run_id }) => [
    intention_lists(keys),
    keys.seoVerdicts(site_id),
    keys.seoCoveragePlan(coverage_run_id),
  ]);

export const usePreviewSeoPublication = () => useWrite(preview_seo_publication, () => []);

/** An answer whose status is "error" is a failure. */
export function usePublishSeoPublication() {
  const invalidate = useInvalidate();
  const keys = useQueryKeys();
  return useMutation({
    async mutationFn(request: SeoPublishRequest) {
      const result = value_or_throw(await publish_seo_publication(request));
      if (result.wp_status !== 'error') return result;
      const message = describe_message('seo.publish_panel.failed');
      throw new CapabilityError(make_capability_error('provider_unavailable', message));
    },
    // A failed sending changes the stored publication too: it may have gone unanswered, or found the post online.
    onSettled(_result, _error, { intention_id, dry_run }) {
      if (dry_run) return;
      const lists = [keys.seoPublications(null), keys.seoArticles(null)].map(family);
      invalidate([keys.seoPublication(intention_id), intention_lists(keys), ...lists]);
    },
  });
}

/** A mutation that invalidates the keys that `stale_keys` returns, after a success only. */
function useWrite<Request, Value>(
  write: (request: Request) => Promise<CallResult<Value>>,
  stale_keys: (keys: QueryKeys, value: Value, request: Request) => QueryKey[],
) {
  const invalidate = useInvalidate();
  const keys = useQueryKeys();
  return useMutation({
    mutationFn: async (request: Request) => value_or_throw(await write(request)),
    onSuccess: (value, request) => invalidate(stale_keys(keys, value, request)),
  });
}

function useInvalidate() {
  const client = useQueryClient();
  return (stale: QueryKey[]) => {
    for (const queryKey of stale) void client.invalidateQueries({ queryKey });
  };
}
