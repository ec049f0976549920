import { analysed_text } from './analysed-text.ts';
import type { Heading } from './outline.ts';
import { cut, excerpt_checker } from './words.ts';

const OUTLINE_CHARACTERS = 5000;

/** What a model is shown of a document: the beginning of its text, and its outline. */
export function read_opening(markdown: string, outline: readonly Heading[] = []) {
  const headings = outline.filter(({ title }) => !analysed_text(title).has_orders);
  const lines = headings.map(({ level, title }) => `${'#'.repeat(level)} ${title}`).join('\n');
  return { ...analysed_text(markdown), outline: cut(lines, OUTLINE_CHARACTERS) };
}

/** Whether each of a model's excerpts appears in what it was shown. */
export function check_excerpts(markdown: string, excerpts: readonly string[]): boolean[] {
  return excerpts.map(excerpt_checker(analysed_text(markdown).text));
}
