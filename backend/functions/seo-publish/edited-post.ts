import type { EditedPost, WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { sha256 } from '../../database/sha256.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { type Post, post_title } from './posts.ts';

type Text = { title: string; content: string };

const PASSAGES_MAX = 10;
const PASSAGE_CHARACTERS_MAX = 400;

/** WordPress may change line ends and the blanks around a text. */
const mark_of = ({ title, content }: Text) =>
  sha256(JSON.stringify([title, content].map((text) => text.replaceAll('\r\n', '\n').trim())));

const text_of_post = ({ title, content }: Post): Text => ({ title: title.raw, content: content.raw });
const text_to_send = ({ title, content }: WpPayload): Text => ({ title: post_title(title), content });

export const mark_of_post = (post: Post) => mark_of(text_of_post(post));
export const mark_to_send = (payload: WpPayload) => mark_of(text_to_send(payload));

export async function read_sent_texts(tx: FirmTransaction, intention_id: string): Promise<string[]> {
  const sending = await tx.row<{ sent_texts: string[] }>(
    'select sent_texts from seo_sendings where intention_id = $1',
    [intention_id],
  );
  return sending?.sent_texts ?? [];
}

/** What somebody may have written into the post, and a new sending would replace. Undefined when there is nothing. */
export function find_edit(post: Post, payload: WpPayload, sent_texts: readonly string[]): EditedPost | undefined {
  const mark = mark_of_post(post);
  if (mark === mark_to_send(payload) || sent_texts.includes(mark)) return undefined;
  const kept = new Set(passages_of(text_to_send(payload)));
  const lost = passages_of(text_of_post(post)).filter((passage) => !kept.has(passage));
  const replaced = [...new Set(lost.map(shortened))];
  return {
    mark,
    replaced_passages: replaced.slice(0, PASSAGES_MAX),
    more_passages: Math.max(0, replaced.length - PASSAGES_MAX),
  };
}

/** `seen` is the mark of the text that the person has agreed to replace. */
export function check_edit(edit: EditedPost | undefined, seen: string | undefined): void {
  if (!edit || edit.mark === seen) return;
  throw refuse(
    'content_conflict',
    'Quelqu’un a peut-être modifié ce brouillon dans WordPress : rien n’a été envoyé. Simulez à nouveau la publication pour voir ce qui serait remplacé, puis décidez.',
  );
}

const BLOCK_TAG = /<\/?(?:p|div|li|ul|ol|h[1-6]|blockquote|pre|table|tr|td|th|figure|br|hr)\b[^<>]*>/gi;
const ANY_TAG = /<[^<>]*>/g;
const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', quot: '"', nbsp: ' ', '#039': "'", amp: '&' };

/** The title, and the words of each paragraph, list item and cell. */
function passages_of({ title, content }: Text): string[] {
  const lines = content.replace(BLOCK_TAG, '\n').replace(ANY_TAG, '').split('\n');
  return [title, ...lines].map(plain_line).filter(Boolean);
}

const plain_line = (line: string) =>
  line
    .replace(/&(lt|gt|quot|nbsp|#039|amp);/g, (entity, name: string) => ENTITIES[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim();

const shortened = (passage: string) =>
  passage.length > PASSAGE_CHARACTERS_MAX ? `${passage.slice(0, PASSAGE_CHARACTERS_MAX)}…` : passage;
