/*
 * Fills the demonstration site: it connects the site, stores its existing articles with invented
 * search figures, draws the subject map, then takes eight intentions to different stages. Steps
 * find each other's results by name, so the site comes first, the map before the ideas drawn from
 * its subjects, and each intention before the steps that act on it. What WordPress or Search
 * Console would supply is written directly in a transaction.
 */
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { save_article } from '../../functions/seo-site-refresh/site-articles.ts';
import { day } from '../days.ts';
import type { Known, Step } from '../step.ts';
import { SITE_ARTICLES, type SiteArticle } from './articles.ts';
import { FINISHED_DRAFT, PUBLISHED_DRAFT, SHORT_DRAFT } from './drafts.ts';
import { MAP_STEPS, node, SITE } from './map.ts';

/** A reserved domain. The site has no access to WordPress or to Search Console, so it is never called. */
const ADDRESS = 'https://www.cabinet-aubry.example';
const SEARCH_DAYS = 90;
/** The days before these are the baseline. */
const CURRENT_DAYS = 30;

/**
 * Used both for the stored article and for its search rows, so that the two carry the same
 * address. The title alone determines it.
 */
const address_of = ({ title }: SiteArticle) => `${ADDRESS}/${normalised_text(title).replaceAll(' ', '-')}/`;

/** As a refresh would store the post. */
function article_step(article: SiteArticle, rank: number): Step {
  const { title, text } = article;
  // Rank 0 is dated 120 days back and each following article 9 days earlier, so the twentieth is
  // at 291 days. All are older than the search period.
  const date = day(-120 - 9 * rank);
  // Follows the shape of a post from the WordPress REST API. Ids run from 101 to 120 for the
  // twenty articles, clear of the 201 used for the publication below.
  const post = {
    ...{ id: String(101 + rank), link: address_of(article), date, modified_gmt: `${date}T09:00:00Z` },
    ...{ title: { rendered: title }, content: { rendered: text, protected: false } },
  };
  const read = { markdown: `# ${title}\n\n${text}`, raw: `${title}\n\n${text}`, page_starts: [] };
  return {
    name: `site : ${title}`,
    work: (tx, { id_of }) => save_article(tx, id_of(SITE), { post, title, text: read }),
  };
}

/** Invented figures that vary with the day and the page. Two pages out of three gain a little over time. */
async function add_search_data(tx: FirmTransaction, { id_of }: Known): Promise<void> {
  // Articles without a query are left out, but rank stays the position in the full list. Ranks 0
  // and 1 share a query, as do 9 and 10, so those pages compete.
  const pages = SITE_ARTICLES.flatMap((article, rank) =>
    article.query ? { page: address_of(article), query: article.query, rank } : [],
  );
  // Divisions are between integers and round down. For rank 0 today (ago 0), growth is 90: 20 + 0
  // + 0 + 15 gives 35 impressions, place is 5 - 2 = 3, and clicks are 35 / 6 = 5. At ago 89 growth
  // is 1, giving 25 impressions at place 5 and 2 clicks. Ranks 2, 5, 8 and so on run the other way
  // and decline. Place never drops below 3, so the division for clicks cannot be by zero.
  await tx.run(
    `insert into seo_observations (company_id, site_id, date, page, query, clicks, impressions, position, baseline, fetched_at)
     select auth.company(), $1, current_date - 2 - ago, page, query, impressions / (2 * place), impressions, place,
       ago >= $4, now()
     from jsonb_to_recordset($2) as seen (page text, query text, rank integer), generate_series(0, $3::integer - 1) as ago,
       lateral (select case when rank % 3 = 2 then ago else $3 - ago end as growth) as trend,
       lateral (
         select 20 + rank * 7 % 30 + (ago * 5 + rank) % 11 + growth / 6 as impressions, 5 + rank % 8 - growth / 40 as place
       ) as figures`,
    [id_of(SITE), pages, SEARCH_DAYS, CURRENT_DAYS],
  );
  await tx.run('update seo_sites set gsc_baseline_frozen_at = $2 where id = $1', [id_of(SITE), day(-CURRENT_DAYS)]);
}

/**
 * Keywords and ideas share this name, so the steps below need not know how an intention was
 * created. A target may be used by only one of them.
 */
const intention = (target: string) => `intention : ${target}`;

const keyword = (cible: string): Step => ({
  ...{ name: intention(cible), path: 'seo-intentions', author: 'ines', made: 'id' },
  body: ({ id_of }) => ({ action: 'create', site_id: id_of(SITE), source_entree: 'mot_cle', cible }),
});

/**
 * The subject must be a node of the map, whose id is sent. The new id is read from intention_id
 * here, but from id for a keyword.
 */
const idea = (subject: string): Step => ({
  ...{ name: intention(subject), path: 'seo-ideas', author: 'ines', made: 'intention_id', needs_passages: true },
  body: ({ id_of }) => ({ action: 'generate_one', site_id: id_of(SITE), entite_noeud_id: id_of(node(subject)) }),
});

/**
 * Target and action make up the name, so one intention can take each action only once.
 */
const act = (target: string, action: string, fields: object = {}, path = 'seo-intentions'): Step => ({
  ...{ name: `${intention(target)}, ${action}`, path, author: 'ines', needs_passages: true },
  body: ({ id_of }) => ({ action, intention_id: id_of(intention(target)), ...fields }),
});

/** As WordPress has answered. */
const publish = (target: string, slug: string): Step => ({
  name: `${intention(target)}, en ligne`,
  work: (tx, { id_of }) =>
    tx.insert('seo_publications', {
      ...{ intention_id: id_of(intention(target)), site_id: id_of(SITE), wp_post_id: '201' },
      ...{
        wp_link: `${ADDRESS}/${slug}/`,
        wp_status: 'publish',
        dry_run: false,
        published_at: new Date().toISOString(),
      },
    }),
});

const write = (target: string, content_markdown: string): Step => ({
  ...{ name: `${intention(target)}, texte`, path: 'ingest-document', author: 'ines' },
  // The intention is read first because the text must go to the document attached to it, whose id
  // no step has recorded.
  async body({ id_of, read }) {
    const { document_id } = Object(
      await read('seo-intentions', { action: 'get', intention_id: id_of(intention(target)) }),
    );
    return { document_id, content_markdown };
  },
});

/**
 * "congé triennal" and "indemnité d’éviction" get no further step and so stay as created. Each
 * write must precede the act on the same target, which waits until the deposited text is
 * processed.
 */
export const SITE_STEPS: Step[] = [
  { name: SITE, path: 'seo-site-connect', made: 'site.site_id', body: () => ({ url: ADDRESS, name: SITE }) },
  ...SITE_ARTICLES.map(article_step),
  { name: 'site : données de recherche', work: add_search_data },
  ...MAP_STEPS,
  ...['garde à vue', 'rupture conventionnelle', 'renouvellement du bail commercial', 'congé triennal'].map(keyword),
  act('garde à vue', 'transition', { to_statut: 'abandonne' }),
  act('rupture conventionnelle', 'check_gate'),
  act('renouvellement du bail commercial', 'check_gate'),
  ...['indemnité d’éviction', 'déspécialisation', 'licenciement pour inaptitude', 'renonciation à une succession'].map(
    idea,
  ),
  write('déspécialisation', SHORT_DRAFT),
  write('licenciement pour inaptitude', FINISHED_DRAFT),
  write('renonciation à une succession', PUBLISHED_DRAFT),
  act('renonciation à une succession', 'transition', { to_statut: 'deploye' }),
  publish('renonciation à une succession', 'renoncer-a-une-succession'),
  act('licenciement pour inaptitude', 'publish', { dry_run: true }, 'seo-publish'),
];
