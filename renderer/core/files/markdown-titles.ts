import { isValidElement, type ReactNode } from 'react';
import { without_accents } from '#contract/kit/letter-forms.ts';

const SLUG_MAX_LENGTH = 60;

export function node_text(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node);
  if (Array.isArray(node)) return node.map(node_text).join('');
  return isValidElement<{ children?: ReactNode }>(node) ? node_text(node.props.children) : '';
}

export function slugify_heading(text: string, line?: number): string {
  const slug = without_accents(text)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, SLUG_MAX_LENGTH);
  const prefix = line !== undefined && line > 0 ? `l${line}` : 'h';
  return slug ? `${prefix}-${slug}` : prefix;
}

/** The source line is part of the id, so that two headings with the same text differ. */
export function heading_anchor_id(
  node: { position?: { start: { line: number } } } | undefined,
  children: ReactNode,
): string {
  return slugify_heading(node_text(children).trim(), node?.position?.start.line);
}

/** Removes the optional closing hashes of a heading line. */
export function without_closing_hashes(text: string): string {
  return text
    .trim()
    .replace(/(?:^|\s)#+$/, '')
    .trim();
}

/** The text of the level-1 heading that opens a Markdown text, or null when it opens with anything else. */
export function first_markdown_heading(text: string): string | null {
  const source = text.replace(/^\uFEFF/, '');
  const first_character = source.search(/\S/);
  if (first_character === -1) return null;
  const [line = '', next = ''] = source.slice(source.lastIndexOf('\n', first_character) + 1).split(/\r?\n/, 2);

  const marked = /^ {0,3}#[ \t](.*)$/.exec(line);
  if (marked) return without_closing_hashes(marked[1] ?? '');
  const starts_other_block = /^ {0,3}(?:[#>]|[-*+][ \t]|\d+[.)][ \t])/.test(line);
  return /^ {0,3}=+[ \t]*$/.test(next) && !starts_other_block ? line.trim() : null;
}

/** A title is far shorter. Ordering a long run of loose accents would take Unicode's normalisation minutes. */
const COMPARED_LENGTH = 2000;

export function normalize_title(text: string): string {
  return text
    .slice(0, COMPARED_LENGTH)
    .normalize('NFC')
    .replace(/[*_`~]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLocaleLowerCase();
}

/** True when the text opens with the title as its heading, so that a screen need not show the title twice. */
export function markdown_title_matches(text: string | null | undefined, title: string): boolean {
  if (!text || title.trim() === '') return false;
  const heading = first_markdown_heading(text);
  return heading !== null && normalize_title(heading) === normalize_title(title);
}
