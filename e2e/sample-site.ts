import type { FirmTransaction } from '#backend/database/transaction.ts';
import { SITE_ARTICLES } from '#backend/demo/site/articles.ts';
import { save_article } from '#backend/functions/seo-site-refresh/site-articles.ts';

export const add_site = async (tx: FirmTransaction, url: string) =>
  (await tx.insert('seo_sites', { url, name: new URL(url).hostname, serie: 1 })).id;

/** Stores a post as a refresh does, and queues its run. */
export function add_post(tx: FirmTransaction, site_id: string, link: string, title: string, text: string) {
  const post = {
    ...{ id: link, link, date_gmt: null, modified_gmt: '2026-01-01T00:00:00Z' },
    ...{ title: { rendered: title }, content: { rendered: text, protected: false } },
  };
  const read = { markdown: `# ${title}\n\n${text}`, raw: text, page_starts: [] };
  return save_article(tx, site_id, { post, title, text: read });
}

/** A site with the demonstration's articles, at `<url>/0/`, `<url>/1/`… */
export async function add_example_site(tx: FirmTransaction, url: string): Promise<string> {
  const site_id = await add_site(tx, url);
  for (const [rank, { title, text }] of SITE_ARTICLES.entries())
    await add_post(tx, site_id, `${url}/${rank}/`, title, text);
  return site_id;
}
