import { type Block, on_one_line, typed_text } from '../blocks.ts';
import type { XmlElement } from './xml.ts';

/** Stands for the number of a page, or how many there are. Unicode reserves this code point for such use. */
export const PAGE_NUMBER = '\ufdd6';
/** The fields that give it. "PAGEREF" is a reference. */
export const PAGE_FIELD = /^\s*(?:NUM|SECTION)?PAGES?\b/i;

const PAGE_WORD = /^(?:pages?|p\.?|sur|de|of|[^\p{L}\p{N}]*)$/iu;

/** "Bail – Page 2 sur 9" → "Bail" */
function without_page_number(line: string): string {
  if (!line.includes(PAGE_NUMBER)) return line.trim();
  const words = line
    .replaceAll(PAGE_NUMBER, ` ${PAGE_NUMBER} `)
    .replace(/p a g e/i, 'page')
    .trim()
    .split(/\s+/);
  let first = words.indexOf(PAGE_NUMBER);
  let last = first;
  while (first > 0 && PAGE_WORD.test(words[first - 1] ?? '')) first -= 1;
  while (last < words.length - 1 && PAGE_WORD.test(words[last + 1] ?? '')) last += 1;
  return [...words.slice(0, first), ...words.slice(last + 1)].join(' ').replaceAll(PAGE_NUMBER, '');
}

const lines_of = (block: Block) =>
  block.kind === 'table' ? block.rows.map(on_one_line) : typed_text(block).split('\n');
/** Words and figures alone: capitals, blanks and signs may differ. */
const words_of = (line: string) =>
  line
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
    ?.join(' ') ?? '';

/**
 * What headers and footers say, each line once, as far as no line of the text says it. They name the author of a letter and
 * its references. `said` also learns what they say.
 */
export function read_edges(edges: Block[], said: Set<string>): Block[] {
  return edges.flatMap((block): Block[] => {
    const lines = lines_of(block)
      .map(without_page_number)
      .filter((line) => {
        const words = words_of(line);
        const is_new = words !== '' && !said.has(words);
        said.add(words);
        return is_new;
      });
    return lines.length > 0 ? [{ kind: 'paragraph', text: lines.join('\n') }] : [];
  });
}

export const said_in = (blocks: Block[]) =>
  new Set(
    blocks.flatMap((block) => [...lines_of(block), ...(block.kind === 'table' ? block.rows.flat() : [])]).map(words_of),
  );

/** Puts `PAGE_NUMBER` in the place of the fields that give one: the file holds the number of some page. */
export function mark_page_numbers(part: XmlElement): XmlElement {
  let is_number = false;
  const number: XmlElement = { name: 't', attributes: {}, children: [], text: PAGE_NUMBER };
  const mark = (element: XmlElement): XmlElement => {
    const { name, attributes, text } = element;
    if (name === 'fldChar') is_number &&= attributes['fldCharType'] !== 'end';
    if (name === 'instrText' && PAGE_FIELD.test(text)) {
      is_number = true;
      return number;
    }
    if (name === 't' && is_number) return { ...element, text: '' };
    if (name === 'fldSimple' && PAGE_FIELD.test(attributes['instr'] ?? '')) {
      return { ...element, children: [{ ...element, name: 'r', children: [number] }] };
    }
    return { ...element, children: element.children.map(mark) };
  };
  return mark(part);
}
