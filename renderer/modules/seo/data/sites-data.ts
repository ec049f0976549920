/*
 * Provides the query and mutation hooks through which the SEO screens read and change site data,
 * with the React Query cache as their shared state. The sites list drives the rest: each read of
 * it compares `work_left` with the cached list and invalidates the other reads of a site whose
 * count has moved. Writes that start background work go through `useFollowSiteWork`, which
 * refreshes the list and then the reads of that site. A pair review starts no such follow-up and
 * invalidates the H1 reads itself.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import type { H1PairReviewRequest } from '#contract/seo/h1-proof-and-returns.ts';
import { SeoKeywordMetric } from '#contract/seo/sites.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  read_seo_provider_credit,
  refresh_seo_site,
  seo_site_articles_read,
  seo_site_keyword_performance_read,
  seo_site_observations_read,
  seo_sites_read,
} from '#renderer/app/clients/seo-sites.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { ONLY_READS } from '#renderer/ui/unsaved-input.ts';
import { connect_search_console } from './search-console.ts';
import {
  read_seo_article_roi,
  read_seo_h1_confrontation,
  read_seo_h1_counters,
  read_seo_h1_phantom,
  read_seo_rin_findings,
  rerun_seo_rin_audit,
  set_seo_h1_pair_review,
} from './site-analysis-calls.ts';
import { checked_rows, SeoGscObservation, SeoSite, SeoSiteArticle } from './site-rows.ts';
import { useSiteRead } from './use-site-read.ts';

const WORK_POLL_MS = 3000;

/**
 * Tabs stay mounted, so nothing else would show what an ingestion, an audit or a Search Console fetch brings. While a
 * site has such work left the list is polled, and the site's reads follow its progress.
 */
export function useSeoSites() {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const invalidate = useInvalidateSiteReads();
  return useQuery({
    queryKey: keys.seoSites,
    staleTime: QUERY_FRESHNESS.liste,
    // One site with work left keeps the whole list polling. A `work_left` of 0 or a missing one is
    // falsy, so polling stops once no site has any.
    refetchInterval: ({ state }) => (state.data?.some(({ work_left }) => work_left) ? WORK_POLL_MS : false),
    async queryFn() {
      // The former list must be taken from the cache before this read replaces it. It is undefined
      // on the first read, and then nothing is invalidated.
      const before = client.getQueryData<SeoSite[]>(keys.seoSites);
      const sites = value_or_throw(checked_rows(SeoSite, await seo_sites_read()));
      for (const site of sites) {
        const known = before?.find(({ id }) => id === site.id);
        // A count that goes from 3 to 2 refreshes the lists alone, while 2 to 0 also refreshes the
        // analyses. A site absent from the former list is skipped, as there is no earlier count to
        // compare.
        if (known && known.work_left !== site.work_left) invalidate(site.id, !site.work_left);
      }
      return sites;
    },
  });
}

/** The analyses are costly on a large site, so they wait for the end of the work. */
function useInvalidateSiteReads() {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const lists = [keys.seoArticles, keys.seoRinFindings, keys.seoGscPerf];
  const analyses = [keys.seoH1Counters, keys.seoH1Confrontation, keys.seoH1Phantom, keys.seoArticleRoi];
  // `invalidateQueries` marks the reads stale and refetches those on screen. During the work
  // `cancelRefetch` is false, so a slow read is left to finish instead of being restarted at each
  // poll. At the end it is true, because a read already under way may have started before the last
  // results were written.
  return (site_id: string, has_ended: boolean) => {
    for (const key_of of has_ended ? [...lists, ...analyses] : lists) {
      void client.invalidateQueries({ queryKey: key_of(site_id) }, { cancelRefetch: has_ended });
    }
  };
}

/** For a write that starts background work. The sites are read first: the work may be over before they tell of it. */
function useFollowSiteWork(): (answer: { site_id: string }) => void {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const invalidate = useInvalidateSiteReads();
  // The list's own comparison misses work that ends before the refetch: the count is 0 before and
  // 0 after, so no change is seen. The explicit call with `true` covers that case and refreshes
  // the analyses as well.
  return ({ site_id }) =>
    void client.invalidateQueries({ queryKey: keys.seoSites }).then(() => invalidate(site_id, true));
}

/**
 * `checked_rows` validates the answer as one array, so a single malformed row makes the whole read
 * fail.
 */
export function useSeoSiteArticles(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoArticles, 'liste', async (id) =>
    checked_rows(SeoSiteArticle, await seo_site_articles_read(id)),
  );
}

export function useSeoGscPerformance(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoGscPerf, 'liste', async (id) =>
    checked_rows(SeoGscObservation, await seo_site_observations_read(id)),
  );
}

/**
 * This key is in neither group that background work invalidates, so its refresh depends on the
 * `liste` freshness.
 */
export function useSeoProviderData(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoProviderData, 'liste', async (id) =>
    checked_rows(SeoKeywordMetric, await seo_site_keyword_performance_read(id)),
  );
}

export function useSeoRinFindings(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoRinFindings, 'detail', read_seo_rin_findings);
}

export function useSeoH1Counters(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoH1Counters, 'detail', read_seo_h1_counters);
}

export function useSeoH1Confrontation(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoH1Confrontation, 'detail', read_seo_h1_confrontation);
}

export function useSeoH1Phantom(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoH1Phantom, 'detail', read_seo_h1_phantom);
}

export function useSeoArticleRoi(site_id: string | null) {
  return useSiteRead(site_id, useQueryKeys().seoArticleRoi, 'detail', read_seo_article_roi);
}

export function useRefreshSeoSite() {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return useMutation({
    // The failed result has to be thrown, or the mutation would count as a success and `onError`
    // would not run.
    mutationFn: async (site_id: string) => value_or_throw(await refresh_seo_site(site_id)),
    onSuccess: useFollowSiteWork(),
    // WordPress may have refused the account, which the list then says.
    onError: () => void client.invalidateQueries({ queryKey: keys.seoSites }),
  });
}

export function useCheckSeoProviderCredit() {
  return useMutation({
    mutationFn: async () => value_or_throw(await read_seo_provider_credit()),
    meta: ONLY_READS,
  });
}

export function useRerunSeoRinAudit() {
  return useMutation({
    mutationFn: async (site_id: string) => value_or_throw(await rerun_seo_rin_audit(site_id)),
    onSuccess: useFollowSiteWork(),
  });
}

export function useSetSeoH1PairReview() {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return useMutation({
    mutationFn: async (review: H1PairReviewRequest) => value_or_throw(await set_seo_h1_pair_review(review)),
    // The site is taken from the answer of the call. The confrontation, the phantom list and the
    // counters are refreshed together so that they agree on the reviewed pair.
    onSuccess: ({ site_id }) => {
      for (const key_of of [keys.seoH1Confrontation, keys.seoH1Phantom, keys.seoH1Counters]) {
        void client.invalidateQueries({ queryKey: key_of(site_id) });
      }
    },
  });
}

/**
 * The answer of `connect_search_console` must carry a `site_id`, since `useFollowSiteWork` uses it
 * to find the reads to refresh.
 */
export function useConnectSearchConsole() {
  return useMutation({ mutationFn: connect_search_console, onSuccess: useFollowSiteWork() });
}
