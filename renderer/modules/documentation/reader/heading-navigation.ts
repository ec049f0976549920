import { long_text_in } from '#renderer/core/files/long-texts.ts';

const HEADINGS = ':is(h1, h2, h3, h4, h5, h6):not([data-slot="preview-title"], [data-slot="widget-title"])';
/** Text that the view adds to a document: a link's address, an image's name, a footnote's mark. */
export const ANNOTATION = '[data-annotation]';

/** The headings of the document itself, without the titles that the reader puts above it. */
export function document_headings(root: Element): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(HEADINGS)];
}

function own_text(node: Node): string {
  if (!(node instanceof Element)) return node.textContent ?? '';
  return node.matches(ANNOTATION) ? '' : Array.from(node.childNodes, own_text).join('');
}

const single_spaced = (text: string) => text.replace(/\s+/g, ' ').trim();

/** A heading's text as it appears in a heading path. */
export function heading_text(heading: Element): string {
  return single_spaced(own_text(heading));
}

/** Scrolls to the first heading with the path's last text that follows headings with its other texts. */
export function scroll_to_heading_path(root: Element, path: readonly string[]): boolean {
  if (path.length === 0) return false;
  const titles = path.map(single_spaced);
  const long_text = long_text_in(root);
  long_text?.format_at(heading_offsets(long_text.text, titles));

  const target =
    follow_path(document_headings(root), titles, (heading, title) => heading_text(heading) === title) ??
    follow_path([...root.querySelectorAll(`${HEADINGS}, p, ol > li`)], titles, has_line);
  target?.scrollIntoView({ block: 'start' });
  return target !== undefined;
}

function follow_path(
  elements: readonly Element[],
  titles: readonly string[],
  matches: (element: Element, title: string) => boolean,
): Element | undefined {
  let reached = 0;
  return elements.find((element) => {
    while (reached < titles.length && matches(element, titles[reached] ?? '')) {
      reached += 1;
      // Only a paragraph can hold several titles, one a line.
      if (element.tagName !== 'P') break;
    }
    return reached === titles.length;
  });
}

/** The outline of a text without Markdown headings is made of lines typed like headings, such as "ARTICLE 3". */
function has_line(element: Element, title: string): boolean {
  const wanted = element.tagName === 'LI' ? title.replace(/^\d+[.)] /, '') : title;
  return own_text(element)
    .split('\n')
    .some((line) => single_spaced(line) === wanted);
}

/** What a line of Markdown holds besides the text on screen: the address of a link, the mark of a footnote. */
const NOT_SHOWN = /(?<=\])\([^()]*\)|\[\^\w+\]/g;
/** Titles are far shorter, also with their marks. */
const HEADING_LINE_MAX = 4000;

const letters_in = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '');

/** Where the titles of a path are in a Markdown source; it stops at the first one that is missing. */
function heading_offsets(source: string, titles: readonly string[]): number[] {
  const offsets: number[] = [];
  for (const title of titles) {
    const [first_word = ''] = title.match(/[\p{L}\p{N}]+/u) ?? [];
    const wanted = letters_in(title);
    const from = (offsets.at(-1) ?? -1) + 1;
    const find = (lines: RegExp) => {
      for (const { 0: line, index } of source.matchAll(lines)) {
        const may_match = index >= from && line.length <= HEADING_LINE_MAX && line.includes(first_word);
        if (may_match && letters_in(line.replace(NOT_SHOWN, '')) === wanted) return index;
      }
      return undefined;
    };
    const found = find(/^ {0,3}#.*/gm) ?? find(/^.+/gm);
    if (found === undefined) break;
    offsets.push(found);
  }
  return offsets;
}
