/*
 * Adds up, page by page, the impressions observed for the target's query, and names the pages that
 * hold a large enough part of them. The gate comes here when the map has named no page; if this
 * stage names none either, its signals are merged into those of the passages stage, which runs
 * next.
 */
import type { GatePage } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import { MEAN_POSITION, SITE_ARTICLES } from '../search-data.ts';
import { SEARCH_RESULTS } from '../thresholds.ts';
import { type GateQuestion, rounded, type StageResult } from './judgement.ts';

type SeenPage = { address: string; page_url: string; impressions: number; position: number | null };

/** The pages that the search engine already shows for the target's words. A score is a share of the impressions. */
export async function search_results_stage(tx: FirmTransaction, question: GateQuestion): Promise<StageResult> {
  // The window ends at the site's latest observation, not today, so late data doesn't empty it.
  // With 7 days and a latest date of the 30th, the 24th is the first counted.
  const { window_days, impressions_min, position_max, rival_share } = SEARCH_RESULTS;
  // "offset 0" has the observations fetched by their query, not by the window.
  const seen = await tx.rows<SeenPage>(
    `select adresse_de_page(page) as address, min(page) as page_url, sum(impressions) as impressions,
       ${MEAN_POSITION} as position
     from seo_requetes as requete, lateral (
       select date, page, impressions, position from seo_observations
       where site_id = requete.site_id and query = requete.query offset 0
     ) as observation
     where site_id = $1 and cle = (select cle_de_requete($2)) and page is not null
       and date > (select max(date) - $3::integer from seo_observations where site_id = $1)
     group by 1 order by 3 desc, 1`,
    [question.site_id, question.cible, window_days],
  );
  const holding = seen.filter((page) => page.impressions >= impressions_min && Number(page.position) <= position_max);
  // The query sorts by impressions, so the first page is the leader. With a share of 0.5 and a
  // leader at 200, a page at 100 stays and one at 90 goes.
  const rivals = holding.filter(({ impressions }) => impressions >= rival_share * (holding[0]?.impressions ?? 0));
  const total = seen.reduce((sum, { impressions }) => sum + impressions, 0);
  const signaux = { serp_pages_count: seen.length, serp_impressions: total };
  // Returning here also keeps an empty total out of the division below.
  if (rivals.length === 0) return { pages: [], signaux };

  const articles = await tx.rows<{ address: string; document_id: string; title: string }>(
    `select adresse_de_page(page_url) as address, document_id, title from ${SITE_ARTICLES} as article
     where site_id = $1 and adresse_de_page(page_url) = any ($2)`,
    [question.site_id, rivals.map(({ address }) => address)],
  );
  // The total includes pages that were filtered out, so scores needn't add up to 1.
  const pages = rivals.map(({ address, page_url, impressions }): GatePage => {
    const article = articles.find((candidate) => candidate.address === address);
    return {
      document_id: article?.document_id ?? null,
      page_title: article?.title ?? null,
      page_url,
      score: rounded(impressions / total),
    };
  });
  return { pages, signaux };
}
