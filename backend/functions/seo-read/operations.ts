import {
  SEO_SITE_ARTICLES_CALL,
  SEO_SITE_KEYWORD_METRICS_CALL,
  SEO_SITE_OBSERVATIONS_CALL,
  SEO_SITE_ROWS_MAX,
  SEO_SITES_READ_CALL,
} from '#contract/seo/ideas-and-site-reads.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { DOCUMENTS_IN_PROCESS, require_site, SITE_COLUMNS } from '../../processing/seo/sites.ts';

/** `work_left` counts the site's own tasks and its articles still to be processed: the page follows it until it is 0. */
const sites = define_operation({ ...SEO_SITES_READ_CALL, rights: 'member', action: 'seo_sites_read' }).run(({ tx }) =>
  tx.rows(
    `select ${SITE_COLUMNS}, (
       (select count(*) from taches where payload ->> 'site_id' = site.id::text)
       + (select count(*) from seo_site_articles where site_id = site.id and document_id in ${DOCUMENTS_IN_PROCESS})
     )::integer as work_left
     from seo_sites as site order by created_at, id limit ${SEO_SITE_ROWS_MAX}`,
  ),
);

const articles = define_operation({
  ...SEO_SITE_ARTICLES_CALL,
  rights: 'member',
  action: 'seo_site_articles_read',
}).run(async ({ request: { site_id }, tx }) => {
  await require_site(tx, site_id);
  return tx.rows(
    `select document_id, source, source_ref, page_url, language, fetched_at, wp_modified_at,
       jsonb_build_object('title', title, 'status', status) as documents
     from seo_site_articles as article join documents on documents.id = document_id
     where site_id = $1 and deleted_at is null
     order by wp_modified_at desc nulls last, article.created_at desc, source_ref limit ${SEO_SITE_ROWS_MAX}`,
    [site_id],
  );
});

const observations = define_operation({
  ...SEO_SITE_OBSERVATIONS_CALL,
  rights: 'member',
  action: 'seo_site_observations_read',
}).run(async ({ request: { site_id }, tx }) => {
  await require_site(tx, site_id);
  return tx.rows(
    `select date, page, query, clicks, impressions, position::float8 as position, source, fetched_at
     from seo_observations where site_id = $1
     order by date desc, clicks desc, impressions desc, page, query limit ${SEO_SITE_ROWS_MAX}`,
    [site_id],
  );
});

const keyword_metrics = define_operation({
  ...SEO_SITE_KEYWORD_METRICS_CALL,
  rights: 'member',
  action: 'seo_site_keyword_performance_read',
}).run(async ({ request: { site_id }, tx }) => {
  await require_site(tx, site_id);
  const rows = await tx.rows<{ mesures: object }>(
    `select keyword, mesures, source, fetched_at from seo_keyword_metrics where site_id = $1
     order by fetched_at desc, keyword limit ${SEO_SITE_ROWS_MAX}`,
    [site_id],
  );
  return rows.map(({ mesures, ...metric }) => ({ ...mesures, ...metric }));
});

export const SEO_READ: Operation[] = [sites, articles, observations, keyword_metrics];
