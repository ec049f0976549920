import { z } from 'zod';
import type { WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { refuse } from '../../http/refusals.ts';
import {
  call_wordpress,
  POST_LINK,
  UTC_TIME,
  type WordPressAccess,
  WordPressError,
} from '../../processing/seo/wordpress.ts';

const Post = z.object({
  id: z.int().transform(String),
  status: z.string().regex(/^[\w-]{1,40}$/),
  slug: z.string().catch(''),
  link: POST_LINK,
  date_gmt: UTC_TIME.nullable().catch(null),
  title: z.object({ raw: z.string() }),
  content: z.object({ raw: z.string() }),
  /** Only the fields that an extension has declared. An empty list when there are none. */
  meta: z.record(z.string(), z.unknown()).catch({}),
});
export type Post = z.infer<typeof Post>;

const AS_AUTHOR = { context: 'edit', _fields: Object.keys(Post.shape).join() };

/** That of another article, where the post hasn't the one that is looked for. */
const ANY_MARKER = /<!-- zelu-[\da-f-]{36} -->/;

/** What identifies an article's post. `id` is the one stored by an earlier publication. */
type PostSigns = { id: string | null; marker: string; resembles(post: Post): Promise<boolean> };

/**
 * The post with the stored id, else the oldest that holds the marker. A site that was restored or rebuilt gives that id
 * to another post: so one that visitors read must also have the marker or, as an editor may drop it, resemble the
 * article. A draft without any marker is taken for the article's, since a person sees what is in it before it is replaced.
 */
export async function find_post(
  access: WordPressAccess,
  { id, marker, resembles }: PostSigns,
  signal?: AbortSignal,
): Promise<Post | undefined> {
  const is_marked = ({ content }: Post) => content.raw.includes(marker);
  try {
    if (id) {
      const { value: post } = await call_wordpress(access, {
        ...{ route: `/posts/${id}`, query: AS_AUTHOR, response: Post, signal },
      });
      const is_draft = post.status === 'draft' || post.status === 'pending';
      if (is_marked(post) || (!ANY_MARKER.test(post.content.raw) && (is_draft || (await resembles(post))))) return post;
    }
  } catch (error) {
    if (!(error instanceof WordPressError && error.fault === 'missing_post')) throw error;
  }
  const status = 'draft,pending,future,publish,private';
  const query = { ...AS_AUTHOR, search: marker, status, orderby: 'id', order: 'asc' };
  const { value } = await call_wordpress(access, { route: '/posts', query, response: z.array(Post), signal });
  return value.find(is_marked);
}

const ONLINE = 'Cet article est déjà en ligne sur le site';

/** By the status that a post has, why it can't be sent with another. */
const REFUSED_CHANGES: Record<string, Partial<Record<WpPayload['status'], string>>> = {
  publish: {
    draft: `${ONLINE} : un envoi en brouillon le retirerait ou changerait ce que lisent ses visiteurs. Modifiez-le dans WordPress.`,
    future: `${ONLINE} : le programmer le retirerait jusqu’à cette date. Modifiez-le dans WordPress.`,
  },
  private: {
    draft: `${ONLINE}, en accès privé : un envoi en brouillon changerait ce que lisent ses lecteurs. Modifiez-le dans WordPress.`,
    future: `${ONLINE}, en accès privé : le programmer le retirerait, puis le rendrait public. Modifiez-le dans WordPress.`,
    publish: `${ONLINE}, en accès privé : cet envoi le rendrait public. Modifiez-le dans WordPress.`,
  },
  future: {
    draft:
      'Cet article est programmé dans WordPress : un envoi en brouillon annulerait sa parution ou changerait le texte qui va paraître. Modifiez-le dans WordPress.',
  },
};

export const refused_change = (post: Post, { status }: WpPayload) => REFUSED_CHANGES[post.status]?.[status];

export function check_change(post: Post, payload: WpPayload): void {
  const sentence = refused_change(post, payload);
  if (sentence) throw refuse('refus_metier', sentence);
}

/** WordPress takes a title as HTML. */
export const post_title = (title: string) => title.replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** Creates the post, or updates `existing`. Returns it as WordPress has saved it. */
export async function save_post(access: WordPressAccess, payload: WpPayload, existing?: Post): Promise<Post> {
  const { title, content, slug, status, date, meta } = payload;
  const is_dated_ahead = Date.parse(existing?.date_gmt ?? '') > Date.now();
  const body = {
    title: post_title(title),
    content,
    meta,
    // The address of a published post must not change.
    slug: existing?.status === 'publish' ? undefined : slug,
    // A draft is updated without a status, so that even a post published this very moment stays online.
    status: status === 'draft' && existing && existing.status !== 'trash' ? undefined : status,
    // A post that keeps a date ahead would be scheduled, not published. Null is the site's own now: its clock may differ.
    date_gmt: date ?? (status === 'publish' && is_dated_ahead ? null : undefined),
  };
  const route = existing ? `/posts/${existing.id}` : '/posts';
  return (await call_wordpress(access, { route, query: AS_AUTHOR, body, response: Post })).value;
}
