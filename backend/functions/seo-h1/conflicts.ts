/*
 * Finds the queries for which search observations show two or more addresses of one site, and sets
 * them against the conflicts stored as verdicts. SQL does the adding up and the filtering; the
 * match with the verdicts happens in memory, because it tries the words first and the pages
 * second. Both functions only read, inside the caller's transaction.
 */
import type { GatePage } from '#contract/seo/gate-and-intentions.ts';
import type { GscConflict, H1ConfrontationRequest } from '#contract/seo/h1-proof-and-returns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { page_address, read_window } from '../../processing/seo/search-data.ts';
import { PROOF } from '../../processing/seo/thresholds.ts';
import { dismissed_keys } from './reviews.ts';

/**
 * The cle is computed from the target in SQL. Since distinct on treats nulls as equal, at most one
 * verdict without a cle comes back.
 */
type Foreseen = { id: string; cle: string | null; pages: GatePage[] };

/** The latest `conflit` verdict of each target. */
export const read_foreseen = (tx: FirmTransaction, site_id: string) =>
  tx.rows<Foreseen>(
    `select distinct on (cle) id, cle, pages from seo_verdicts, cle_de_requete(cible) as cle
     where site_id = $1 and verdict = 'conflit' order by cle, created_at desc`,
    [site_id],
  );

/**
 * The queries for which the search engine shows several pages of the site, the most seen first. The gate has foreseen
 * one if it found a conflict for the same words, or between two of the same pages.
 */
export async function read_conflicts(tx: FirmTransaction, request: H1ConfrontationRequest): Promise<GscConflict[]> {
  // The minimum applies to each address of a query, not to the query as a whole. With a minimum of
  // 10, a query with 30 impressions on one address and 4 on another keeps one address, so it is no
  // conflict.
  const { site_id, window_days = PROOF.window_days, impressions_min = PROOF.impressions_min } = request;
  const window = await read_window(tx, site_id, window_days);
  const conflicts = await tx.rows<{ query: string; cle: string | null; pages: string[] }>(
    `select query, (select cle from seo_requetes where site_id = $1 and query = seen.query) as cle,
       array_agg(page order by impressions desc, page) as pages
     from (
       select query, min(page) as page, sum(impressions) as impressions
       from (
         select query, page, sum(impressions) as impressions from seo_observations
         where site_id = $1 and date >= $2 and query is not null and page is not null group by query, page
       ) as by_address
       group by query, adresse_de_page(page) having sum(impressions) >= $3::numeric
     ) as seen
     where query not in (${dismissed_keys('gsc_conflit')})
     group by query having count(*) > 1 order by sum(impressions) desc, query`,
    [site_id, window.window_start, impressions_min],
  );
  // Pages without a page_url add nothing to the set, so such a verdict can match by its words
  // alone.
  const foreseen = (await read_foreseen(tx, site_id)).map(({ pages, ...verdict }) => ({
    ...verdict,
    addresses: new Set(pages.flatMap(({ page_url }) => (page_url ? page_address(page_url) : []))),
  }));
  return conflicts.map(({ query, cle, pages }) => {
    const shown = pages.map(page_address);
    // The test for null stops a query without a cle from matching a verdict without one. The
    // second search needs two shown addresses in the same verdict; one in each of two verdicts
    // isn't enough.
    const verdict =
      foreseen.find((candidate) => cle !== null && candidate.cle === cle) ??
      foreseen.find(({ addresses }) => shown.filter((address) => addresses.has(address)).length > 1);
    return {
      site_id,
      query,
      pages,
      page_count: pages.length,
      ...window,
      anticipated: verdict !== undefined,
      is_faux_negatif: !verdict,
      matched_verdict_id: verdict?.id ?? null,
    };
  });
}
