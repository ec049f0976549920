import { z } from 'zod';
import { is_full_date } from '#contract/kit/full-dates.ts';
import { call_wordpress, POST_LINK, UTC_TIME, type WordPressAccess, WordPressError } from './wordpress.ts';

/** The most that WordPress lists on one page. */
const LISTED_PER_PAGE = 100;
/** Against a site that never stops listing. */
const PAGES_MAX = 500;
/** Posts come with their whole HTML, which a page builder makes large. */
export const READ_PER_REQUEST = 20;

const ListedPost = z.object({ id: z.int().transform(String), modified_gmt: UTC_TIME, link: POST_LINK });
export type ListedPost = z.infer<typeof ListedPost>;

const PublishedPost = ListedPost.extend({
  /** The day of its publication on the site's own clock, as its readers see it. */
  date: z
    .string()
    .transform((time) => time.slice(0, 10))
    .refine(is_full_date)
    .nullable()
    .catch(null),
  title: z.object({ rendered: z.string() }),
  /** A protected post asks its readers for a password. */
  content: z.object({ rendered: z.string(), protected: z.boolean().default(false) }),
});
export type PublishedPost = z.infer<typeof PublishedPost>;

/** Every published post, without its text. One that is published or removed meanwhile may shift another out of the list. */
export async function list_posts(access: WordPressAccess, signal: AbortSignal): Promise<ListedPost[]> {
  const posts = new Map<string, ListedPost>();
  const query = { status: 'publish', orderby: 'id', order: 'asc', _fields: Object.keys(ListedPost.shape).join() };
  for (let page = 1; page <= PAGES_MAX; page += 1) {
    const { value, pages } = await call_wordpress(access, {
      route: '/posts',
      query: { ...query, per_page: LISTED_PER_PAGE, page },
      response: z.array(ListedPost),
      signal,
    });
    for (const post of value) posts.set(post.id, post);
    if (posts.size > PAGES_MAX * LISTED_PER_PAGE) throw new WordPressError('too_large');
    if (pages === undefined ? value.length < LISTED_PER_PAGE : page >= pages) break;
  }
  return [...posts.values()];
}

/**
 * Reads those of these posts that are still published, as visitors see them. If the response is too large they are read
 * in halves; a single post that is too large is skipped.
 */
export async function read_posts(
  access: WordPressAccess,
  ids: string[],
  signal: AbortSignal,
): Promise<PublishedPost[]> {
  const _fields = Object.keys(PublishedPost.shape).join();
  const query = { status: 'publish', include: ids.join(), per_page: ids.length, _fields };
  try {
    return (await call_wordpress(access, { route: '/posts', query, response: z.array(PublishedPost), signal })).value;
  } catch (error) {
    if (!(error instanceof WordPressError && error.fault === 'too_large')) throw error;
    if (ids.length === 1) return [];
    const half = Math.ceil(ids.length / 2);
    const first = await read_posts(access, ids.slice(0, half), signal);
    return [...first, ...(await read_posts(access, ids.slice(half), signal))];
  }
}
