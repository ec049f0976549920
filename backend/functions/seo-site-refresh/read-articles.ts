import { runs_of } from '#contract/kit/lists.ts';
import { WITHDRAWN_POST } from '#contract/seo/briefs-and-publication.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { type ListedPost, list_posts, READ_PER_REQUEST, read_posts } from '../../processing/seo/published-posts.ts';
import { site_task } from '../../processing/seo/site-task.ts';
import { wordpress_access } from '../../processing/seo/wordpress.ts';
import { article_of, remove_article, save_article } from './site-articles.ts';

/** The `genre` of the task that brings a site's published posts into the library. */
export const SITE_REFRESH = 'site_refresh';

/**
 * Lists all posts, but reads only the new and the modified ones. Each is saved in its own transaction, so a reading that
 * is cut off goes on where it stopped.
 */
export const site_refresh = site_task(
  'refresh_error',
  async ({ task, backend, signal, transact, note_progress }, site_id) => {
    const access = await transact((tx) => wordpress_access(tx, backend.secrets, site_id));
    if (!access) return;
    const listed = await list_posts(access, signal);
    for (const some of runs_of(listed, NOTED_AT_ONCE)) await transact((tx) => note_listed(tx, site_id, some));
    const ids = await transact((tx) => compare_with_library(tx, site_id, listed));
    const rewritten = new Set<string>();

    for (const wanted of runs_of(ids, READ_PER_REQUEST)) {
      const posts = await read_posts(access, wanted, signal);
      for (const id of wanted) {
        const post = posts.find((found) => found.id === id);
        const article = post && (await article_of(post, task.company_id));
        await transact(async (tx) => {
          if (!post && !listed.some((other) => other.id === id)) await note_withdrawal(tx, site_id, id);
          if (!article) return remove_article(tx, site_id, id);
          if (!(await save_article(tx, site_id, article))) rewritten.add(`« ${article.title} »`);
          await note_progress(tx);
        });
      }
    }
    if (rewritten.size === 0) return;
    const titles = [...rewritten].slice(0, REWRITTEN_NAMED_MAX).join(', ');
    throw refuse(
      'refus_metier',
      `Le site a modifié des articles dont le texte a été réécrit dans zelu, où il reste tel quel : ${titles}. Pour reprendre celui du site, supprimez définitivement le document.`,
    );
  },
);

const REWRITTEN_NAMED_MAX = 5;

const LISTED = 'jsonb_to_recordset($2) as post (id text, modified_gmt timestamptz, link text)';
/** A site may list 50,000 posts with long addresses. Other firms are served between two transactions. */
const NOTED_AT_ONCE = 500;

/** Records what can be concluded from the list alone. */
async function note_listed(tx: FirmTransaction, site_id: string, listed: ListedPost[]): Promise<void> {
  await tx.run(
    `update seo_site_articles set fetched_at = now(), page_url = post.link from ${LISTED}
     where site_id = $1 and source_ref = post.id and wp_modified_at = post.modified_gmt`,
    [site_id, listed],
  );
  // A draft that was sent from here has been published in WordPress.
  await tx.run(
    `update seo_publications
     set wp_status = 'publish', wp_link = post.link, published_at = coalesce(published_at, post.modified_gmt)
     from ${LISTED} where site_id = $1 and wp_post_id = post.id and wp_status <> 'publish'`,
    [site_id, listed],
  );
}

/**
 * Returns the ids of the posts to read. Those include articles that are no longer listed: one is removed only after the site
 * confirms, by id, that it is gone.
 */
async function compare_with_library(tx: FirmTransaction, site_id: string, listed: ListedPost[]): Promise<string[]> {
  const online = await tx.rows<{ wp_post_id: string }>(
    `select wp_post_id from seo_publications where site_id = $1 and wp_status = 'publish' and wp_post_id is not null`,
    [site_id],
  );
  const known = await tx.rows<{ source_ref: string; wp_modified_at: string | null }>(
    `select source_ref, wp_modified_at from seo_site_articles where site_id = $1 and source = 'wordpress'`,
    [site_id],
  );
  const times = new Map(known.map((article) => [article.source_ref, Date.parse(article.wp_modified_at ?? '')]));
  const listed_ids = new Set(listed.map(({ id }) => id));
  const expected_ids = new Set([...times.keys(), ...online.map(({ wp_post_id }) => wp_post_id)]);
  return [
    // Articles that never came from this WordPress have no post id to ask for.
    ...[...expected_ids].filter((id) => !listed_ids.has(id) && /^\d+$/.test(id)),
    ...listed.filter(({ id, modified_gmt }) => times.get(id) !== Date.parse(modified_gmt)).map(({ id }) => id),
  ];
}

/** What was sent from here and published has been taken offline in WordPress: as a draft, in private or into the trash. */
const note_withdrawal = (tx: FirmTransaction, site_id: string, post_id: string) =>
  tx.run(
    `update seo_publications set wp_status = $3, published_at = null
     where site_id = $1 and wp_post_id = $2 and wp_status = 'publish'`,
    [site_id, post_id, WITHDRAWN_POST],
  );
