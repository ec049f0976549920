/*
 * Wraps the ontology and idea calls in query hooks for reading and mutation hooks for writing.
 * After a successful write, the `site_id` of the request tells which cached readings are stale:
 * ontology writes refresh the map, its cards and the ideas, while idea generation refreshes the
 * ideas, intentions and briefs. Failed results are turned into thrown errors, so they reach the
 * hook's error state and invalidate nothing.
 */
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { CallResult } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import {
  add_seo_ontology_relation,
  generate_seo_idea_one,
  generate_seo_ideas_campaign,
  get_seo_ontology_cluster,
  list_seo_ontology,
  preview_seo_ideas,
  read_seo_relation_types,
  set_seo_ontology_membership,
  upsert_seo_ontology_cluster,
  upsert_seo_ontology_domaine,
  upsert_seo_ontology_entite,
} from './maps-calls.ts';
import { useSiteRead } from './use-site-read.ts';

type InvalidateSite = (site_id: string) => void;

export function useSeoOntology(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoOntology, 'liste', list_seo_ontology);
}

export function useSeoOntologyCluster(site_id: string | null, cluster_id: string | null) {
  // Without a site or a cluster, `skipToken` keeps the query from running. The key is still built,
  // with an empty string in place of a missing cluster.
  return useQuery({
    queryKey: useQueryKeys().seoOntologyCluster(site_id, cluster_id ?? ''),
    staleTime: QUERY_FRESHNESS.detail,
    queryFn:
      site_id && cluster_id
        ? async () => value_or_throw(await get_seo_ontology_cluster(site_id, cluster_id))
        : skipToken,
  });
}

export function useSeoIdeas(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoIdeas, 'liste', preview_seo_ideas);
}

export function useSeoRelationTypes() {
  return useQuery({
    queryKey: useQueryKeys().seoRelationTypes(),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: read_seo_relation_types,
  });
}

/** The map, all its cluster cards, and the ideas, which are derived from it and shown beside it. */
export function useInvalidateSeoOntology(): InvalidateSite {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return (site_id) => {
    // Keys match by prefix, so dropping the last part, the cluster, covers the cards of all the
    // site's clusters. Keeping the null there would match none of the cards that have an id.
    const cards = keys.seoOntologyCluster(site_id, null).slice(0, -1);
    for (const queryKey of [keys.seoOntology(site_id), cards, keys.seoIdeas(site_id)]) {
      // The refetches are not awaited, so the mutation settles without waiting for them.
      void client.invalidateQueries({ queryKey });
    }
  };
}

/** The site's ideas, and the lists of intentions and briefs of every site. */
export function useInvalidateSeoIdeas(): InvalidateSite {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return (site_id) => {
    // The first two parts of a key are the firm and the name of the list. Cutting there drops the
    // filters, so the lists match whatever site or intention they were read for.
    const families = [keys.seoIntentions(null, null), keys.seoBriefs(null, null)].map((key) => key.slice(0, 2));
    for (const queryKey of [keys.seoIdeas(site_id), ...families]) void client.invalidateQueries({ queryKey });
  };
}

/**
 * The invalidator is itself a hook, so it is called here during render and the function it returns
 * is handed to the mutation.
 */
export const useUpsertSeoDomaine = () => useSiteWrite(upsert_seo_ontology_domaine, useInvalidateSeoOntology());
export const useUpsertSeoCluster = () => useSiteWrite(upsert_seo_ontology_cluster, useInvalidateSeoOntology());
export const useUpsertSeoEntite = () => useSiteWrite(upsert_seo_ontology_entite, useInvalidateSeoOntology());
export const useSetSeoMembership = () => useSiteWrite(set_seo_ontology_membership, useInvalidateSeoOntology());
export const useAddSeoRelation = () => useSiteWrite(add_seo_ontology_relation, useInvalidateSeoOntology());
export const useGenerateSeoIdea = () => useSiteWrite(generate_seo_idea_one, useInvalidateSeoIdeas());
export const useGenerateSeoIdeasCampaign = () => useSiteWrite(generate_seo_ideas_campaign, useInvalidateSeoIdeas());

/**
 * Shared body of the writes above. The constraint on `Request` guarantees the `site_id` that the
 * invalidation needs, so the answer may have any shape.
 */
function useSiteWrite<Request extends { site_id: string }, Value>(
  write: (request: Request) => Promise<CallResult<Value>>,
  invalidate: InvalidateSite,
) {
  return useMutation({
    // A failed result has to throw here: returned as a value, it would count as a success and run
    // `onSuccess`.
    mutationFn: async (request: Request) => value_or_throw(await write(request)),
    // The site is read from the request, not from the answer.
    onSuccess: (_value, { site_id }) => invalidate(site_id),
  });
}
