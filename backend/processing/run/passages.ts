import { page_at } from '../extract/pages.ts';
import type { Heading } from './outline.ts';

export const PASSAGE_CHARACTERS = 1200;
const OVERLAP_CHARACTERS = 150;
/** A remainder shorter than this stays with the passage before it. */
const REMAINDER_MIN = 120;
/** Where a passage may end, the best first: after a paragraph, a sentence, a line, a word. */
const BREAKS = [/\n\s*\n/g, /[.!?…;]\s/g, /\n/g, /\s/g];

export type Passage = { index_chunk: number; content: string; heading_path: string[]; page: number | null };

/** Cuts each section into passages that overlap. Without an outline the whole text is one section. */
export function cut_passages(markdown: string, outline: readonly Heading[], page_starts: readonly number[]): Passage[] {
  const opening = { heading_path: [], start: 0, end: outline[0]?.char_start ?? markdown.length };
  const sections = outline.flatMap(({ heading_path, level, has_body, char_start, char_end }, index) => {
    const next = outline[index + 1];
    if (has_body) return [{ heading_path, start: char_end, end: next?.char_start ?? markdown.length }];
    // A heading with neither text nor subheadings would be in no passage, and could not be found.
    return next && next.level > level ? [] : [{ heading_path, start: char_start, end: char_end }];
  });
  return [opening, ...sections]
    .flatMap(({ heading_path, start, end }) =>
      windows_of(markdown.slice(start, end)).map(({ content, offset }, index) => ({
        content,
        heading_path,
        // A section is opened where it begins. A later passage begins with the end of the one before it.
        page: page_at(page_starts, start + offset + (index === 0 ? 0 : content.length / 2)),
      })),
    )
    .map((passage, index_chunk) => ({ index_chunk, ...passage }));
}

function windows_of(text: string): { content: string; offset: number }[] {
  const windows = [];
  let start = 0;
  while (start < text.length) {
    const is_last = text.length - start <= PASSAGE_CHARACTERS + REMAINDER_MIN;
    const end = is_last ? text.length : best_end(text, start);
    const content = text.slice(start, end).trimStart();
    if (content) windows.push({ content: content.trimEnd(), offset: end - content.length });
    start = is_last ? end : next_start(text, end);
  }
  return windows;
}

function best_end(text: string, start: number): number {
  const [from, to] = [start + PASSAGE_CHARACTERS / 2, start + PASSAGE_CHARACTERS];
  for (const pattern of BREAKS) {
    const last = [...text.slice(from, to).matchAll(pattern)].at(-1);
    if (last) return from + last.index + last[0].length;
  }
  return between_characters(text, to);
}

function next_start(text: string, end: number): number {
  const from = end - OVERLAP_CHARACTERS;
  const blank = text.slice(from, end).search(/\s/);
  return blank === -1 ? between_characters(text, from) : from + blank + 1;
}

const between_characters = (text: string, offset: number) =>
  /[\uDC00-\uDFFF]/.test(text.charAt(offset)) ? offset - 1 : offset;
