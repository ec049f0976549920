import { sha256 } from '../../database/sha256.ts';

/** How the text of a post in WordPress differs from that of its article. */
export type PostDifference = {
  /** Of the post's passages, the share that stands in the article. */
  kept_share: number;
  /** What the article lacks: first pictures, other media and links, then passages. */
  lacking: string[];
  more: number;
};

const LACKING_MAX = 10;
const LACKING_CHARACTERS_MAX = 400;
/** Of a link, with the tags among its words. */
const LINK_CHARACTERS_MAX = 200;

/** Tells later what zelu itself has sent from what somebody has written into the post. */
export const mark_passages = (html: string) => [...addresses_of(html).values(), ...passages_of(html)].map(sha256);

/** Both texts are HTML. What has one of the `known` marks is nobody's work, though the article lacks it by now. */
export function compare_post(post: string, article: string, known: readonly string[] = []): PostDifference {
  const passages = passages_of(post);
  const sent = new Set(passages_of(article));
  const added = passages.filter((passage) => !sent.has(passage));
  const sent_addresses = addresses_of(article);
  const shown = [...addresses_of(post)].flatMap(([address, shown]) => (sent_addresses.has(address) ? [] : shown));
  const sent_before = new Set(known);
  const others = [...shown, ...added].filter((passage) => !sent_before.has(sha256(passage)));
  const lacking = [...new Set(others.map(shortened))];
  return {
    kept_share: 1 - added.length / passages.length,
    lacking: lacking.slice(0, LACKING_MAX),
    more: Math.max(0, lacking.length - LACKING_MAX),
  };
}

const BLOCK_TAG = /<\/?(?:p|div|li|ul|ol|h[1-6]|blockquote|pre|table|tr|td|th|figure|br|hr)\b[^<>]*>/gi;
const ANY_TAG = /<[^<>]*>/g;
const TAG = /<(\w+)(\s[^<>]*)>/g;
/** Of a link, a picture, a video, a file that is shown, or a picture behind a text. */
const ADDRESS = /\s(?:href|src|data)=(?:"([^"]*)"|'([^']*)')|url\(([^()]*)\)/i;
const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', quot: '"', nbsp: ' ', '#039': "'", amp: '&' };

/** The words of each paragraph, list item and cell. */
const passages_of = (html: string) =>
  html.replace(BLOCK_TAG, '\n').replace(ANY_TAG, '').split('\n').map(plain_line).filter(Boolean);

/** What a text shows or leads to: by each address, how a person is told of it. */
function addresses_of(html: string): Map<string, string> {
  const found = new Map<string, string>();
  for (const { 0: whole, 1: tag = '', 2: attributes = '', index } of html.matchAll(TAG)) {
    const [, ...quoted] = ADDRESS.exec(attributes) ?? [];
    const address = plain_line(quoted.join(''));
    if (!address || found.has(address)) continue;
    const start = index + whole.length;
    const name = name_of(tag.toLowerCase(), html.slice(start, start + LINK_CHARACTERS_MAX));
    found.set(address, name ? `${name} → ${address}` : address);
  }
  return found;
}

function name_of(tag: string, following: string): string {
  // The same word in every language of the application.
  if (tag === 'img') return 'Image';
  return tag === 'a' ? passages_of(following.replace(/<\/a\b[\s\S]*/i, '')).join(' ') : '';
}

const plain_line = (line: string) =>
  line
    .replace(/&(lt|gt|quot|nbsp|#039|amp);/g, (entity, name: string) => ENTITIES[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim();

const shortened = (passage: string) =>
  passage.length > LACKING_CHARACTERS_MAX ? `${passage.slice(0, LACKING_CHARACTERS_MAX)}…` : passage;
