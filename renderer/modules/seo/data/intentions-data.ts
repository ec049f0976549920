import { type QueryKey, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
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

/** A map's ideas and a coverage plan tell what became of intentions, in tabs that stay mounted. */
const status_views = (keys: QueryKeys) => [
  intention_lists(keys),
  ...[keys.seoIdeas(null), keys.seoCoveragePlan('')].map(family),
];

/** The H1 proof counts verdicts and forced briefs. */
const verdict_views = (keys: QueryKeys, site_id: string) =>
  [keys.seoVerdicts, keys.seoH1Counters, keys.seoH1Confrontation].map((key_of) => key_of(site_id));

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

export const useCreateSeoIntention = () => useWrite(create_seo_intention, status_views);

export const useTransitionSeoIntention = () => useWrite(transition_seo_intention, status_views);

/** The back end keeps the keyword that it is sent even when it finds no volume for it. */
export const useResolveSeoIntentionKeyword = () =>
  useWrite(resolve_seo_intention_keyword, (keys, { mode, ok }, { mot_cle }) =>
    mode === 'execute' && (ok || mot_cle) ? [intention_lists(keys)] : [],
  );

export const useRouteSeoIntention = () =>
  useWrite(route_seo_intention, (keys, { intention }) => [
    ...status_views(keys),
    family(keys.seoBriefs(null, null)),
    ...verdict_views(keys, intention.site_id),
  ]);

export const useCheckSeoIntentionGate = () =>
  useWrite(check_seo_intention_gate, (keys, { site_id }) => [...status_views(keys), ...verdict_views(keys, site_id)]);

export const useCheckSeoGate = () => useWrite(check_seo_gate, (keys, { site_id }) => verdict_views(keys, site_id));

export const useFanoutSeoDocument = () =>
  useWrite(fanout_seo_document, (keys, { site_id }) => [...status_views(keys), ...verdict_views(keys, site_id)]);

export const usePreviewSeoPublication = () => useWrite(preview_seo_publication, () => []);

/** `replaced_text` is the mark of the text in WordPress that the person has seen, and agrees to replace. */
type SimulatedSending = SeoPublishRequest & Pick<RequestMarks, 'replaced_text'> & { simulated_hash: string };

/**
 * Sends the article only if it is still the one that was simulated: it may have been edited since, in another tab or by
 * a colleague. An answer whose status is "error" is a failure.
 */
export function usePublishSeoPublication() {
  const invalidate = useInvalidate();
  const keys = useQueryKeys();
  return useMutation({
    async mutationFn({ simulated_hash, replaced_text, ...request }: SimulatedSending) {
      const current = value_or_throw(await preview_seo_publication(request.intention_id));
      if (current.content_hash !== simulated_hash) {
        throw new CapabilityError(
          make_capability_error('invalid_input', describe_message('seo.publish_panel.changed')),
        );
      }
      const result = value_or_throw(await publish_seo_publication(request, { replaced_text }));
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
