import { QUOTE_LENGTH_MIN } from '#contract/documents/answering-sentence.ts';
import { OMISSION } from '#contract/documents/text-blocks.ts';
import { long_text_in, scroll_area_of } from '#renderer/core/files/long-texts.ts';
import { ANNOTATION, scroll_to_heading_path } from './heading-navigation.ts';

export const CITED_HIGHLIGHT_NAME = 'zelu-cited';
export const CITED_STYLE_ID = 'zelu-cited-style';
export const CITED_MARK_CLASS = 'zelu-cited-mark';
export const CITATION_MIN_LENGTH = QUOTE_LENGTH_MIN;
/** The words by which an excerpt is located in the source of a long text. */
const LOCATING_WORDS = 40;

export type Citation = { heading_path: readonly string[]; highlight?: string | null };

/** Shows the cited words, or else their heading. Not to be called while React renders or runs effects. */
export function reveal_citation(root: Element, { heading_path, highlight }: Citation): boolean {
  if (highlight && highlight_cited_passage(root, highlight)) return true;
  return scroll_to_heading_path(root, heading_path);
}

/**
 * Highlights the first occurrence of an excerpt, which may be plain text or a piece of the Markdown source. Of one that leaves
 * something out, that is the last part: what stands before it only leads on to it.
 */
export function highlight_cited_passage(root: Element, excerpt: string, options: { scroll?: boolean } = {}): boolean {
  const last_part = excerpt.split(OMISSION).findLast((part) => /\p{L}/u.test(part)) ?? '';
  return (
    highlight_words(root, excerpt, options) || (last_part !== excerpt && highlight_words(root, last_part, options))
  );
}

function highlight_words(root: Element, excerpt: string, { scroll = true }: { scroll?: boolean }): boolean {
  if (excerpt.replace(/\s+/g, ' ').trim().length < CITATION_MIN_LENGTH) return false;
  const long_text = long_text_in(root);
  long_text?.format_at(excerpt_offsets(long_text.text, excerpt));

  const range =
    find_range(root, excerpt.trim(), single_spaces) ?? find_range(root, without_markup(excerpt), words_only);
  if (!range) return false;
  const start = range.startContainer.parentElement;
  paint(range);
  if (scroll && start) bring_into_view(start, range);
  return true;
}

export function clear_cited_highlight(): void {
  globalThis.CSS?.highlights?.delete(CITED_HIGHLIGHT_NAME);
}

export function ensure_cited_style(): void {
  if (document.getElementById(CITED_STYLE_ID)) return;
  const background = 'background-color: color-mix(in oklab, var(--color-accent) 38%, transparent);';
  const textContent = `
    ::highlight(${CITED_HIGHLIGHT_NAME}) { ${background} color: var(--color-text-primary); }
    .${CITED_MARK_CLASS} { ${background} color: inherit; border-radius: 2px; }`;
  document.head.append(Object.assign(document.createElement('style'), { id: CITED_STYLE_ID, textContent }));
}

/** What a character counts as when texts are compared; `previous` is the last thing that was kept. */
type Fold = (character: string, previous: string) => string;

const single_spaces: Fold = (character, previous) => {
  if (!/\s/.test(character)) return character.toLowerCase();
  return previous === ' ' ? '' : ' ';
};
const words_only: Fold = (character) => (/[\p{L}\p{N}]/u.test(character) ? character.toLowerCase() : '');

/** Drops the letters and digits of a Markdown source that are not in its rendered text. */
function without_markup(markdown: string): string {
  return markdown.replace(
    /(?:!\[[^[\]\n]*)?\]\((?:[^)\]\n]|\](?!\())*\)|\[\^[\w-]+\]|^[ \t>]*\d+[.)][ \t]|^```.*|\[x\]|&#?\w+;/gm,
    ' ',
  );
}

/** Folds a text that follows `previous`, and gives for each unit of the result the span that it comes from. */
function fold_text(text: string, fold: Fold, previous = '') {
  const spans: [start: number, end: number][] = [];
  let [folded, offset, last] = ['', 0, previous];
  for (const character of text) {
    // Lower-casing can lengthen a character.
    const kept = fold(character, last);
    for (let unit = 0; unit < kept.length; unit += 1) spans.push([offset, offset + character.length]);
    folded += kept;
    offset += character.length;
    last = kept || last;
  }
  return { folded, spans, last };
}

function find_range(root: Element, excerpt: string, fold: Fold): Range | undefined {
  const wanted = fold_text(excerpt, fold).folded;
  if (wanted.length < CITATION_MIN_LENGTH) return undefined;

  const pieces: { node: Node; start: number; previous: string }[] = [];
  let [text, previous] = ['', ''];
  for (const node of shown_text_nodes(root)) {
    const { folded, last } = fold_text(node.textContent ?? '', fold, previous);
    if (folded) pieces.push({ node, start: text.length, previous });
    text += folded;
    previous = last;
  }
  const found = text.indexOf(wanted);
  if (found === -1) return undefined;

  const locate = (index: number) => {
    const piece = pieces.findLast(({ start }) => start <= index);
    const span = piece && fold_text(piece.node.textContent ?? '', fold, piece.previous).spans[index - piece.start];
    return span && { node: piece.node, span };
  };
  const [first, last] = [locate(found), locate(found + wanted.length - 1)];
  if (!first || !last) return undefined;
  const range = new Range();
  range.setStart(first.node, first.span[0]);
  range.setEnd(last.node, last.span[1]);
  return range;
}

function* shown_text_nodes(root: Element): Generator<Node> {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) => {
    if (!(node instanceof Element)) return NodeFilter.FILTER_ACCEPT;
    return node.matches(`${ANNOTATION}, [data-unformatted]`) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP;
  });
  while (walker.nextNode()) yield walker.currentNode;
}

/** Where an excerpt starts and ends in a Markdown source; empty when it is not there. */
function excerpt_offsets(source: string, excerpt: string): number[] {
  const find_words = (characters: string) => {
    // bounded: it is one class
    const words = excerpt.match(new RegExp(`[${characters}]+`, 'gu'))?.slice(0, LOCATING_WORDS);
    // bounded: a gap never holds what a word is made of. In a table of figures the search would otherwise take for ever
    return words ? source.search(new RegExp(words.join(`[^${characters}]*`), 'iu')) : -1;
  };
  let start = source.indexOf(excerpt);
  if (start === -1) start = find_words(String.raw`\p{L}\p{N}`);
  // The numbers of footnotes and lists are in the source only.
  if (start === -1) start = find_words(String.raw`\p{L}`);
  return start === -1 ? [] : [start, start + excerpt.length];
}

function paint(range: Range): void {
  ensure_cited_style();
  if (globalThis.CSS?.highlights && typeof Highlight === 'function') {
    CSS.highlights.set(CITED_HIGHLIGHT_NAME, new Highlight(range));
    return;
  }
  // A range that only partly covers an element cannot be wrapped.
  if (range.startContainer.parentNode !== range.endContainer.parentNode) return;
  range.surroundContents(Object.assign(document.createElement('mark'), { className: CITED_MARK_CLASS }));
}

/** Centres the range, or shows its start when it is taller than the area: its paragraph alone may fill many screens. */
function bring_into_view(start: Element, range: Range): void {
  const area = scroll_area_of(start);
  start.scrollIntoView({ block: 'center' });
  if (!area) return;
  const { top, height } = range.getBoundingClientRect();
  const room_above = Math.max((area.clientHeight - height) / 2, area.clientHeight / 10);
  area.scrollTop += top - area.getBoundingClientRect().top - room_above;
}
