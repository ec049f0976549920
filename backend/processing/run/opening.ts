import { cut_text } from '#contract/kit/text-limits.ts';
import { analysed_text, without_marks } from './analysed-text.ts';
import type { Heading } from './outline.ts';
import { excerpt_checker } from './words.ts';

const OUTLINE_CHARACTERS = 5000;

/** What a model is shown of a document: the beginning of its text, and its outline. */
export function read_opening(markdown: string, outline: readonly Heading[] = []) {
  const lines = outline.map(({ level, title }) => `${'#'.repeat(level)} ${analysed_text(title).text}`).join('\n');
  return { ...analysed_text(markdown), outline: cut_text(lines, OUTLINE_CHARACTERS) };
}

/** Whether each of a model's excerpts appears in what it was shown. */
export function check_excerpts(markdown: string, excerpts: readonly string[], is_scan = false): boolean[] {
  return excerpts.map(excerpt_checker(without_marks(analysed_text(markdown).text), is_scan));
}
