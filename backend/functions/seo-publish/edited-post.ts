import type { EditedPost, WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { sha256 } from '../../database/sha256.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import type { ReaderTurn } from '../../processing/extract/reader-pool.ts';
import { work_on_text } from '../../processing/work-on-text.ts';
import { type Post, post_title } from './posts.ts';

/** Of a reworked article's passages, so many are still those that were sent. */
const KEPT_SHARE = 0.3;

/** What a sending writes into a post: its title, content and address, and the fields of the Rank Math extension. */
type Part = { name: string; text: string };

/** WordPress may change line ends and the blanks around a text. */
const mark_of = ({ name, text }: Part) => sha256(JSON.stringify([name, text.replaceAll('\r\n', '\n').trim()]));

const fields_of = (meta: Record<string, unknown>) =>
  Object.entries(meta).flatMap(([name, text]) => (typeof text === 'string' ? [{ name, text }] : []));

/**
 * Those that a sending writes. Nobody loses what is empty, and the address of a post that is online or in the trash isn't the
 * writer's to change.
 */
function parts_of_post({ title, content, slug, status, meta }: Post, payload: WpPayload): Part[] {
  const fields = fields_of(meta).filter(({ name }) => name in payload.meta);
  const parts = [{ name: 'title', text: title.raw }, { name: 'content', text: content.raw }, ...fields];
  if (status !== 'publish' && status !== 'trash') parts.push({ name: 'slug', text: slug });
  return parts.filter(({ text }) => text !== '');
}

const parts_to_send = ({ title, content, slug, meta }: WpPayload): Part[] => [
  { name: 'title', text: post_title(title) },
  { name: 'content', text: content },
  { name: 'slug', text: slug },
  ...fields_of(meta),
];

export const marks_of_post = (post: Post, payload: WpPayload) => parts_of_post(post, payload).map(mark_of);
export const marks_to_send = (payload: WpPayload) => parts_to_send(payload).map(mark_of);

export async function read_sent_texts(tx: FirmTransaction, intention_id: string): Promise<string[]> {
  const sending = await tx.row<{ sent_texts: string[] }>(
    'select sent_texts from seo_sendings where intention_id = $1',
    [intention_id],
  );
  return sending?.sent_texts ?? [];
}

/** What is to be sent, in the turn of its firm: the site may answer with a text of any length. */
type Sending = { payload: WpPayload; turn: ReaderTurn };

/**
 * Whether a post is the article, reworked by somebody: its title, content or address is one that was sent, or many of its
 * passages stand in the article. A few do in any text of the same firm.
 */
export async function is_still_article(post: Post, { payload, turn }: Sending, sent_texts: readonly string[]) {
  const known = new Set([...marks_to_send(payload), ...sent_texts]);
  const parts = parts_of_post({ ...post, status: 'draft', meta: {} }, payload);
  if (parts.some((part) => known.has(mark_of(part)))) return true;
  return (await work_on_text(turn, 'compare_post', post.content.raw, payload.content)).kept_share >= KEPT_SHARE;
}

/** What somebody may have written into the post, and a new sending would replace. Undefined when there is nothing. */
export async function find_edit(
  post: Post,
  { payload, turn }: Sending,
  sent_texts: readonly string[],
): Promise<EditedPost | undefined> {
  const sending = parts_to_send(payload);
  const known = new Set([...sending.map(mark_of), ...sent_texts]);
  const parts = parts_of_post(post, payload);
  const edited = parts.filter((part) => !known.has(mark_of(part)));
  if (edited.length === 0) return undefined;
  const { lacking, more } = await work_on_text(turn, 'compare_post', text_of(edited), text_of(sending), sent_texts);
  return { mark: sha256(parts.map(mark_of).join()), replaced_passages: lacking, more_passages: more };
}

const text_of = (parts: Part[]) => parts.map(({ text }) => text).join('\n');

/** `seen` is the mark of the text that the person has agreed to replace. */
export function check_edit(edit: EditedPost | undefined, seen: string | undefined): void {
  if (!edit || edit.mark === seen) return;
  throw refuse(
    'content_conflict',
    'Quelqu’un a peut-être modifié ce brouillon dans WordPress : rien n’a été envoyé. Simulez à nouveau la publication pour voir ce qui serait remplacé, puis décidez.',
  );
}
