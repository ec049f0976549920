import type { ArticleInferenceBySource } from '#contract/seo/h1-proof-and-returns.ts';
import { type ArticleReturnRow, SEO_ARTICLE_ROI_CALL } from '#contract/seo/ideas-and-site-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { MEAN_POSITION, page_address, SITE_ARTICLES, type Window } from '../../processing/seo/search-data.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { RETURN } from '../../processing/seo/thresholds.ts';
import { CALL_PRICE } from '../../providers/prices.ts';

type Totals = { clicks: number; impressions: number; position: number | null };
type Cost = ArticleInferenceBySource & { document_id: string; missing_price: boolean };

/** Each article's performance against the frozen baseline. As with other costs, only administrators see its cost. */
export const article_return = define_operation({
  ...SEO_ARTICLE_ROI_CALL,
  rights: 'member',
  action: 'seo_article_roi',
}).run(async ({ request: { site_id, window_days = RETURN.window_days }, identity, tx }) => {
  await require_site(tx, site_id);
  const articles = await tx.rows<Pick<ArticleReturnRow, 'document_id' | 'page' | 'title'>>(
    `select document_id, page_url as page, title from ${SITE_ARTICLES} as article where site_id = $1
     order by title, document_id`,
    [site_id],
  );
  const { baseline_start, ...window } = await read_periods(tx, site_id, window_days);
  const before = await read_totals(tx, site_id, true, baseline_start);
  const now = await read_totals(tx, site_id, false, window.window_start);
  const rows = articles.map((article) => {
    const address = page_address(article.page ?? '');
    return { ...article, ...window, ...changes(before.get(address), now.get(address)) };
  });
  if (identity.role !== 'admin') return { window_days, articles: rows };

  const costs = await read_costs(tx, site_id);
  return {
    window_days,
    cost_alert_threshold_eur: RETURN.cost_alert_eur,
    // This back end buys no keyword data.
    site_data_cost: { site_id, data_cost_total: 0, provider_call_count: 0, first_call_at: null, last_call_at: null },
    articles: rows.map((row) => ({ ...row, ...cost_fields(costs.get(row.document_id) ?? []) })),
  };
});

/** The last days of the baseline and of the data since. Both are as long as the shorter, or every page would seem to fall. */
function read_periods(tx: FirmTransaction, site_id: string, window_days: number) {
  return tx.one<Window & { baseline_start: string | null }>(
    `select baseline_end - back as baseline_start, window_end - back as window_start, window_end
     from (
       select max(last_day) filter (where baseline) as baseline_end, max(last_day) filter (where not baseline) as window_end,
         least($2::integer - 1, min(last_day - first_day)) as back
       from (
         select baseline, min(date) as first_day, max(date) as last_day from seo_observations where site_id = $1
         group by baseline
       ) as period
     ) as ends`,
    [site_id, window_days],
  );
}

/** By page. Rows without a query are the page's own totals, and hold those of its queries already. */
async function read_totals(tx: FirmTransaction, site_id: string, baseline: boolean, start: string | null) {
  const pages = await tx.rows<Totals & { address: string }>(
    `select distinct on (1) adresse_de_page(page) as address, sum(clicks) as clicks, sum(impressions) as impressions,
       round(${MEAN_POSITION}, 2) as position
     from seo_observations where site_id = $1 and baseline = $2 and date >= $3 and page is not null
     group by 1, query is null order by 1, query is null desc`,
    [site_id, baseline, start],
  );
  return new Map<string, Totals>(pages.map((page) => [page.address, page]));
}

/** A side without data gives null, never zero. */
function changes(before: Totals | undefined, now: Totals | undefined) {
  const sides = (key: keyof Totals) => {
    const [from, to] = [before?.[key] ?? null, now?.[key] ?? null];
    return [from, to, from === null || to === null ? null : Math.round((to - from) * 100) / 100] as const;
  };
  const [baseline_clicks, current_clicks, delta_clicks] = sides('clicks');
  const [baseline_impressions, current_impressions, delta_impressions] = sides('impressions');
  const [baseline_position, current_position, delta_position] = sides('position');
  return {
    baseline_clicks,
    current_clicks,
    delta_clicks,
    baseline_impressions,
    current_impressions,
    delta_impressions,
    baseline_position,
    current_position,
    delta_position,
  };
}

/** Every model call ever made for an article, and for the draft from which it was published. */
async function read_costs(tx: FirmTransaction, site_id: string): Promise<Map<string, Cost[]>> {
  const costs = await tx.rows<Cost>(
    `with text as (
       select document_id, document_id as text_id from seo_site_articles where site_id = $1
       union
       select article.document_id, intention.document_id from seo_site_articles as article
         join seo_publications as publication on publication.site_id = article.site_id and wp_post_id = source_ref
         join seo_intentions as intention on intention.id = intention_id
       where article.site_id = $1
     )
     select text.document_id, source, sum(prompt_tokens) as prompt_tokens, sum(completion_tokens) as completion_tokens,
       sum(amount) as cost_eur, bool_or(amount is null) as missing_price
     from text join ai_usage_ledger as call on call.document_id = text_id ${CALL_PRICE}
     group by text.document_id, source order by source`,
    [site_id],
  );
  const by_article = new Map<string, Cost[]>();
  for (const cost of costs) by_article.set(cost.document_id, [...(by_article.get(cost.document_id) ?? []), cost]);
  return by_article;
}

/** The cost is that of the calls with a known price, and null when none has one. */
function cost_fields(costs: Cost[]) {
  const sum = (key: 'prompt_tokens' | 'completion_tokens' | 'cost_eur') =>
    costs.reduce((total, cost) => total + (cost[key] ?? 0), 0);
  const is_unknown = costs.length > 0 && costs.every(({ cost_eur }) => cost_eur === null);
  return {
    inference_prompt_tokens: sum('prompt_tokens'),
    inference_completion_tokens: sum('completion_tokens'),
    inference_cost_eur: is_unknown ? null : sum('cost_eur'),
    inference_by_source: costs,
    missing_price: costs.some(({ missing_price }) => missing_price),
    cost_alert: sum('cost_eur') > RETURN.cost_alert_eur,
  };
}
