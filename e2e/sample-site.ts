/*
 * Builds a site, its articles and its search data for tests, inside the caller's transaction.
 * Articles pass through `save_article`, in the shape of a post with its extracted text, whereas
 * the search data is generated by a single SQL statement. The two meet only in the page addresses:
 * both number the articles from 0 below the site's `url`, which must therefore be the same and end
 * without a slash.
 */
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { SITE_ARTICLES } from '#backend/demo/site/articles.ts';
import { save_article } from '#backend/functions/seo-site-refresh/site-articles.ts';

/**
 * The name is the host without its port. `new URL` throws on an address that isn't absolute.
 */
export const add_site = async (tx: FirmTransaction, url: string) =>
  (await tx.insert('seo_sites', { url, name: new URL(url).hostname, serie: 1 })).id;

/** Stores a post as a refresh does, and queues its run. */
export function add_post(tx: FirmTransaction, site_id: string, link: string, title: string, text: string) {
  // The link doubles as the post's id, so each article needs a link of its own.
  const post = {
    ...{ id: link, link, date: null, modified_gmt: '2026-01-01T00:00:00Z' },
    ...{ title: { rendered: title }, content: { rendered: text, protected: false } },
  };
  const read = { markdown: `# ${title}\n\n${text}`, raw: text, page_starts: [] };
  return save_article(tx, site_id, { post, title, text: read });
}

/** A site with the demonstration's articles, at `<url>/0/`, `<url>/1/`… */
export async function add_example_site(tx: FirmTransaction, url: string): Promise<string> {
  // The site's row comes first, since its id is needed to save the articles, which are then saved
  // one by one in rank order.
  const site_id = await add_site(tx, url);
  for (const [rank, { title, text }] of SITE_ARTICLES.entries())
    await add_post(tx, site_id, `${url}/${rank}/`, title, text);
  return site_id;
}

/**
 * Variants run from 1 to 5. Only variant 1 of ranks 1, 21, 41… borrows the query of the rank
 * before it, hence one in 5 × 20.
 */
const QUERIES_AN_ARTICLE = 5;
/**
 * Days lie four apart, shifted by the rank: article 1 has data from 1, 5, 9… up to 77 days ago.
 * Those 30 days old or more are marked as baseline.
 */
const DAYS_A_QUERY = 20;
export const OBSERVATIONS_AN_ARTICLE = QUERIES_AN_ARTICLE * DAYS_A_QUERY;

/** Search data for the articles `<url>/0/`, `<url>/1/`… One query in a hundred is shared with the next article. */
export const add_observations = (tx: FirmTransaction, site_id: string, url: string, articles: number) =>
  tx.run(
    `insert into seo_observations (company_id, site_id, date, page, query, clicks, impressions, position, baseline, fetched_at)
     select auth.company(), $1, current_date - ago, $2 || '/' || rank || '/',
       'requête ' || case when variant = 1 and rank % 20 = 1 then rank - 1 else rank end || ' variante ' || variant,
       rank % 3, 5 + rank % 40, 1 + rank % 30, ago >= 30, now()
     from generate_series(0, $3::integer - 1) as rank, generate_series(1, $4::integer) as variant,
       generate_series(0, $5::integer - 1) as turn, lateral (select 4 * turn + rank % 4 as ago) as day`,
    [site_id, url, articles, QUERIES_AN_ARTICLE, DAYS_A_QUERY],
  );
