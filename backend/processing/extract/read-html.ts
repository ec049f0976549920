import TurndownService from 'turndown';
import { escape_inline, escape_line_start } from '#contract/kit/plain-markdown.ts';
import { fenced, markdown_table, on_one_line, write_blocks, written_block } from './blocks.ts';
import { decode_text, storable } from './encodings.ts';
import { type Element, read_looks, read_style } from './html-letters.ts';
import { filled_rows, type Grid, read_grid } from './merged-cells.ts';
import { format_number } from './number-formats.ts';
import type { ReadText } from './outcomes.ts';
import { one_term } from './word/formulas.ts';

const NOT_TEXT = 'SCRIPT STYLE TITLE NOSCRIPT TEMPLATE IFRAME OBJECT SVG NAV SELECT BUTTON'.split(' ');
const CELL_END = '\ufdd4';
const ROW_END = '\ufdd5';
const GROUP_END = '\ufdd6';
const TOTALS_END = '\ufdd7';
const SPAN_MAX = 50;
/** Wider cells reach down over fewer rows: those of a hostile table would push each other ever further to the right. */
const PLACES_MAX = 1000;
/** Each level goes through the text of all those inside it, so the time would grow with the square of the depth. */
const DEPTH_MAX = 200;
/** Lists and quotes nested more deeply aren’t indented further: every level adds signs to each line of the text. */
const INDENTS_MAX = 20;

export function read_html(bytes: Uint8Array): ReadText {
  const beginning = Buffer.from(bytes.subarray(0, 2048)).toString('latin1');
  const declared = /(?:charset|encoding)\s*=\s*["']?([\w-]+)/i.exec(beginning)?.[1];
  // Embedded images are most of a large page, and the parser is slow on them.
  const html = decode_text(bytes, declared).replace(/;base64,[A-Za-z0-9+/=]+/g, '');
  const hidden: string[] = [];
  const markdown = storable(
    make_converter(hidden)
      // The converter reads the whole text of an element before it asks the rules, but not that of an image.
      .turndown(`<img>${html}`)
      .replace(/[\ufdd4-\ufdd7]/g, ' ')
      .replaceAll('\u00ad', ''),
  ).trim();
  const text = written_block({ markdown, raw: without_marks(markdown), page_starts: [] });
  return write_blocks([text, { kind: 'invisible', text: hidden.join(' ') }]);
}

/** `hidden` receives the text that nobody sees on the page. */
function make_converter(hidden: string[]): TurndownService {
  const converter = new TurndownService({
    headingStyle: 'atx',
    hr: '---',
    emDelimiter: '*',
    // An empty row counts for the cells that reach down over it.
    blankReplacement: (_, node) => {
      if (node.nodeName === 'TR' && is_data_table(table_of(node))) return ROW_END;
      return 'isBlock' in node && node.isBlock ? '\n\n' : '';
    },
  });
  converter.escape = (text) => escape_line_start(escape_inline(text));
  const rule = (matches: (node: Element) => boolean, write: (content: string, node: Element) => string) =>
    converter.addRule('', { filter: matches, replacement: write });
  const named = (names: RegExp) => (node: Element) => names.test(node.nodeName);

  /** What the relative addresses of the page begin with, if it says so. */
  let base = '';

  // Later rules take precedence.
  rule(named(/^H[1-6]$/), (content, { nodeName }) => {
    const title = on_one_line(without_marks(content).split('\n').map(one_line));
    return title ? `\n\n${'#'.repeat(Number(nodeName[1]))} ${escape_inline(title)}\n\n` : '';
  });
  rule(named(/^PRE$/), (_, node) => `\n\n${fenced((node.textContent ?? '').replace(/^\n+/, '').trimEnd())}\n\n`);
  rule(named(/^IMG$/), () => '');
  rule(named(/^(DEL|S|STRIKE)$/), (content) => `~~${content}~~`);
  // "7/12" must not become "712", nor "2 3/12" become "23/12".
  rule(named(/^MFRAC$/i), (content, node) => (node.previousElementSibling ? ` ${content}` : content));
  rule(
    (node) => /^MFRAC$/i.test(node.parentElement?.nodeName ?? ''),
    (content, node) => (node.previousElementSibling ? '/' : '') + one_term(content),
  );
  rule(named(/^INPUT$/), (_, node) => input_text(node));
  rule(named(/^A$/), (content, node) => link_of(content, node, base));
  rule(named(/^LI$/), item_of);
  rule(
    (node) => node.nodeName === 'BLOCKQUOTE' && not_indented.has(node),
    (content) => `\n\n${content}\n\n`,
  );
  rule(is_cell, cell_of);
  rule(named(/^TR$/), (content, node) => (is_data_table(table_of(node)) ? content + ROW_END : content));
  rule(named(/^T(HEAD|BODY|FOOT)$/), (content, node) => {
    if (!is_data_table(table_of(node))) return content;
    return content + (node.nodeName === 'TFOOT' ? TOTALS_END : GROUP_END);
  });
  rule(named(/^CAPTION$/), () => '');
  rule(named(/^TABLE$/), write_table);
  rule(is_hidden, () => '');
  // Asked first. No rule of its own: always false.
  const prepare = ({ parentElement: root }: Element) => {
    if (root?.nodeName === 'X-TURNDOWN' && !prepared.has(root)) {
      prepared.add(root);
      base = root.querySelector('base[href]')?.getAttribute('href') ?? '';
      flatten_deep_elements(root);
      hidden.push(read_looks(root, is_hidden));
    }
    return false;
  };
  rule(prepare, () => '');
  return converter;
}

/** Keeps the plain text alone of what is nested too deeply. */
function flatten_deep_elements(root: Element): void {
  const found = [{ node: root, depth: 0, indents: 0 }];
  for (const { node, depth, indents } of found) {
    if (indents > INDENTS_MAX) not_indented.add(node);
    // biome-ignore lint/correctness/noSelfAssign: it replaces the elements inside by their text.
    if (depth === DEPTH_MAX) node.textContent = node.textContent;
    for (let child = node.firstElementChild; child; child = child.nextElementSibling) {
      found.push({
        node: child,
        depth: depth + 1,
        indents: indents + (/^(LI|BLOCKQUOTE)$/.test(child.nodeName) ? 1 : 0),
      });
    }
  }
}

const prepared = new WeakSet<Element>();
const not_indented = new WeakSet<Element>();

const one_line = (text: string) => text.replace(/[ \t\r\n]+/g, ' ').trim();

const is_hidden = (node: Element) =>
  NOT_TEXT.includes(node.nodeName.toUpperCase()) ||
  node.getAttribute('hidden') !== null ||
  /display\s*:\s*none/i.test(node.getAttribute('style') ?? '');

/** What a saved form holds. A box outside a form's texts only opens a menu. */
function input_text(node: Element): string {
  const type = node.getAttribute('type')?.toLowerCase() ?? 'text';
  if (type === 'checkbox' || type === 'radio') {
    if (!node.closest('form, fieldset, label, li, p, td, th')) return '';
    const box = node.getAttribute('checked') === null ? '☐' : '☒';
    return /^\s/.test(node.nextSibling?.nodeValue ?? '') ? box : `${box} `;
  }
  const is_typed = ['text', 'email', 'tel', 'number', 'date', 'url'].includes(type);
  return is_typed ? escape_inline(node.getAttribute('value') ?? '') : '';
}

/** Only addresses that lead somewhere from inside the application, and that run nothing. */
function link_of(content: string, node: Element, base: string): string {
  const given = node.getAttribute('href') ?? '#';
  const is_relative = !/^(?:#|[a-z][a-z+.-]*:)/i.test(given);
  const address = is_relative && URL.canParse(given, base) ? new URL(given, base).href : given;
  if (!/^(https?:\/\/|mailto:)/i.test(address) || !content.trim() || content.includes('\n')) return content;
  const target = address.replace(/[\s()<>\\]/g, (sign) => encodeURIComponent(sign).replace(/[()]/, '\\$&'));
  return `[${content.replace(/(?<!\\)[[\]]/g, '\\$&')}](${target})`;
}

/** The number of each item is kept for the next one: counting its siblings anew would be quadratic. */
const item_numbers = new WeakMap<Element, number>();

function item_of(content: string, node: Element): string {
  const text = content.trim();
  const below = (marker: string) =>
    marker + (not_indented.has(node) ? text : text.replaceAll('\n', `\n${' '.repeat(marker.length)}`));
  if (node.parentElement?.nodeName !== 'OL') return `${below('- ')}\n`;
  const previous = node.previousElementSibling ? item_numbers.get(node.previousElementSibling) : undefined;
  const stated = (name: string, of: Element | null) => Number.parseInt(of?.getAttribute(name) ?? '', 10) || undefined;
  const step = node.parentElement.getAttribute('reversed') === null ? 1 : -1;
  const first = () => (step === 1 ? 1 : Array.from(node.parentElement?.children ?? []).filter(is_item).length);
  const expected = previous === undefined ? (stated('start', node.parentElement) ?? first()) : previous + step;
  const number = stated('value', node) ?? expected;
  item_numbers.set(node, number);
  const styled = [node, node.parentElement].flatMap((element) => {
    const style = read_style(element.getAttribute('style') ?? '');
    return `${style.get('list-style-type') ?? ''} ${style.get('list-style') ?? ''}`.split(/\s+/);
  });
  const kind = styled.find((word) => word.includes('-') && word in HTML_NUMBER_FORMATS);
  const format = HTML_NUMBER_FORMATS[kind ?? node.parentElement.getAttribute('type') ?? ''];
  if (format) return `\n\n${format_number(number, format)}. ${text}\n\n`;
  // Markdown would count on from the item before.
  if (previous !== undefined && number !== previous + 1) return `\n\n${number}\\. ${text}\n\n`;
  return `${below(`${number}. `)}\n`;
}

const HTML_NUMBER_FORMATS: Record<string, string> = {
  a: 'lowerLetter',
  A: 'upperLetter',
  i: 'lowerRoman',
  I: 'upperRoman',
  'lower-alpha': 'lowerLetter',
  'lower-latin': 'lowerLetter',
  'upper-alpha': 'upperLetter',
  'upper-latin': 'upperLetter',
  'lower-roman': 'lowerRoman',
  'upper-roman': 'upperRoman',
};

const is_item = ({ nodeName }: Element) => nodeName === 'LI';

const is_cell = ({ nodeName }: Element) => nodeName === 'TD' || nodeName === 'TH';
const table_of = (node: Element | null): Element | null =>
  !node || node.nodeName === 'TABLE' ? node : table_of(node.parentElement);

const data_tables = new WeakMap<Element, boolean>();

/** Pages and e-mails also use tables for layout: those hold headings or other tables, or a single row. */
function is_data_table(table: Element | null): boolean {
  if (!table) return false;
  const is_data =
    data_tables.get(table) ??
    (!table.querySelector('table, h1, h2, h3, h4, pre') && Boolean(table.querySelector('tr + tr, thead + tbody')));
  data_tables.set(table, is_data);
  return is_data;
}

function cell_of(content: string, node: Element): string {
  if (!is_data_table(table_of(node))) return `\n\n${content}\n\n`;
  const [width = 1, height = 1] = ['colspan', 'rowspan'].map((name) => {
    const stated = Number.parseInt(node.getAttribute(name) ?? '', 10);
    return stated >= 0 ? stated : 1;
  });
  return `${width},${height},${on_one_line(content.split('\n').map(one_line))}${CELL_END}`;
}

function write_table(content: string, node: Element): string {
  const caption = Array.from(node.children).find(({ nodeName }) => nodeName === 'CAPTION')?.textContent ?? '';
  const { titles, rows } = is_data_table(node) ? read_grid(grid_of(content)) : { titles: [], rows: [[content]] };
  const body = rows.length > 1 ? [markdown_table(rows)] : rows.flat();
  const parts = [escape_inline(one_line(caption)), ...titles, ...body].map((part) => part.trim());
  return `\n\n${parts.filter(Boolean).join('\n\n')}\n\n`;
}

/** Lays the cells out on a grid. None reaches further down than its group of rows. */
function grid_of(content: string): Grid {
  const groups = content.split(/(?<=[\ufdd6\ufdd7])/);
  // Totals may be written before the rows that they stand under.
  const is_last = (group: string) => Number(group.endsWith(TOTALS_END));
  return groups
    .toSorted((one, other) => is_last(one) - is_last(other))
    .flatMap((group) => {
      const lines = group.split(ROW_END).slice(0, -1);
      const rows = lines.map((): Grid[number] => []);
      lines.forEach((line, top) => {
        let left = 0;
        for (const cell of line.split(CELL_END).slice(0, -1)) {
          const [, width = '1', height = '1', text = cell] = /(?<!\d)(\d+),(\d+),(.*)/s.exec(cell) ?? [];
          while (rows[top]?.[left] !== undefined) left += 1;
          const covering = { text };
          const across = Math.min(Number(width) || 1, SPAN_MAX);
          // With 0, it reaches down to the end.
          for (const row of rows.slice(top, top + Math.min(Number(height) || PLACES_MAX, PLACES_MAX / across))) {
            for (let place = left; place < left + across; place += 1) row[place] = covering;
          }
        }
      });
      return filled_rows(rows);
    });
}

function without_marks(markdown: string): string {
  return markdown
    .replace(/^(?:#{1,6} |`{3,}$|\|(?: --- \|)+$)/gm, '')
    .replace(/(?<!\\)\[((?:\\.|[^[\]\\])*)\]\((?:https?|mailto):(?:\\.|[^\s()\\])*\)/g, '$1')
    .replace(/\\([!-/:-@[-`{-~])|(?<=\S)[*`]+|[*`]+(?=\S)|~~/g, '$1');
}
