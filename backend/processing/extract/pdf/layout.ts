import { group_by } from '#contract/kit/lists.ts';
import { type Block, on_one_line } from '../blocks.ts';
import { BULLET, division_rank, guessed_rank, HEADING_MAX_LENGTH, TOWN, typed_block } from '../typed-structure.ts';
import { split_footnotes } from './footnotes.ts';
import { type Bookmark, find_headings } from './headings.ts';
import { is_cut_between, make_line_joiner } from './hyphens.ts';
import { commonest, type Font, LISTED_ENTRY, type Line, sure_cells } from './lines.ts';
import { edge_distance } from './tables/cells.ts';
import { join_figure } from './tables/figures.ts';
import { tables_by_line } from './tables/tables-by-line.ts';
import { make_table_writer } from './tables/tables-over-pages.ts';

/** Lines further apart than this multiple of the usual distance are two paragraphs. */
const PARAGRAPH_GAP = 1.25;
/** How many lines before and after tell how wide a column is. */
const NEIGHBOURS = 6;
/** Of an address, how many lines stand above the town at most, and how far apart, in multiples of the type size. */
const [ADDRESS_LINES, ADDRESS_LEADING] = [5, 1.6];
const SENTENCE_END = /[.:;!?…][\s»”)]*(?:\ufdd0[\w-]+\ufdd1)?$/;
const LIST_NUMBER = /^(?:\(?(?:\d{1,3}|[a-z]|[IVX]+|[ivx]+)[.)°]|\d{1,2}(?:\.\d{1,2})+\.?)\s/;

/** Layout statistics of the whole document, used to interpret each line. */
type Habits = {
  body_font: Font | undefined;
  /** The usual distance between two lines, as a multiple of their type size. */
  leading: number;
  headings: Map<Line, number>;
  addresses: Set<Line>;
  join: (before: string, after: string) => string;
};

/** Lines that belong together. `is_short` tells of the last one that the next word would have fitted on it. */
type Passage = { first: Line; last: Line; is_short: boolean; text: string; pages: { page: number; offset: number }[] };

/**
 * Puts the lines of all pages together as headings, paragraphs, lists, tables and notes. `heads` are the running heads to keep:
 * each stands before the text of its page, but not in the middle of a paragraph.
 */
export function lay_out(all_pages: Line[][], bookmarks: Bookmark[], body_size: number, heads: Line[] = []): Block[] {
  const labels = new Set<string>();
  const pages = all_pages.map((page) => split_footnotes(page, body_size, labels));
  const page_lines = pages.map(({ lines }) => lines);
  const addresses = new Set(page_lines.flatMap(lines_of_addresses));
  const headings = find_headings(page_lines, bookmarks, body_size);
  for (const line of addresses) headings.delete(line);
  const habits: Habits = {
    body_font: commonest(all_pages.flat(), ({ font }) => font),
    leading: usual_leading(page_lines.flat()),
    headings,
    addresses,
    join: make_line_joiner(all_pages.flat()),
  };

  const blocks: Block[] = [];
  let open: Passage | undefined;
  /** They wait for the end of the paragraph, which may go on on the next page. */
  const notes: Block[] = [];
  const indents: number[] = [];
  const close = () => {
    if (open) {
      const block = block_of(open, habits);
      if (block.kind === 'bullet') block.depth = depth_at(indents, open.first);
      else indents.length = 0;
      blocks.push({ ...block, pages: open.pages });
    }
    blocks.push(...notes.splice(0));
    open = undefined;
  };
  const add_table = make_table_writer(blocks);
  const write_row = (row: string[][]) => {
    // Where another cell of the row holds two figures, these are two as well.
    const are_two = row.some(
      ([one = '', other = '']) => is_figure(one) && is_figure(other) && !join_figure(one, other),
    );
    const join = (before: string, after: string) => {
      if (!is_figure(before) || !is_figure(after)) return habits.join(before, after);
      return (!are_two && join_figure(before, after)) || on_one_line([before, after]);
    };
    return row.map((cell) =>
      cell
        .slice(1)
        .reduce(join, cell[0] ?? '')
        .trim(),
    );
  };
  const is_text = (line: Line) => !habits.headings.has(line) && !is_code(line, habits);
  const heads_of = group_by(heads, ({ page }) => page);
  for (const [place, page] of pages.entries()) {
    for (const { text, page } of heads_of.get(place + 1) ?? []) {
      notes.push({ kind: 'paragraph', text, pages: [{ page, offset: 0 }] });
    }
    const tables = tables_by_line(page.lines, is_text);
    for (let index = 0, line = page.lines[0]; line; line = page.lines[++index]) {
      const table = tables.get(index);
      const link = open && !table ? link_between(open, line, habits) : undefined;
      if (!link) close();
      if (table) {
        add_table(table.rows.map(write_row), line);
        index += table.line_count - 1;
        continue;
      }
      open ??= { first: line, last: line, is_short: false, text: '', pages: [] };
      if (open.pages.at(-1)?.page !== line.page) open.pages.push({ page: line.page, offset: open.text.length });
      open.text = link === 'space' ? habits.join(open.text, line.text) : `${open.text}${link ? '\n' : ''}${line.text}`;
      open.last = line;
      open.is_short = is_short(page.lines, index);
    }
    for (const { label, lines } of page.notes) {
      const text = lines.reduce(habits.join);
      notes.push(label ? { kind: 'note', label, text } : { kind: 'paragraph', text });
    }
  }
  close();
  return blocks;
}

/** The depth of a bullet. `indents` holds where the bullets above it stand, and is brought up to date. */
function depth_at(indents: number[], { left, size }: Line): number {
  while ((indents.at(-1) ?? -Infinity) > left - size / 2) indents.pop();
  return indents.push(left) - 1;
}

/** From the town up to the name, which is no heading there, even in capitals or in large type. */
function lines_of_addresses(lines: Line[]): Line[] {
  return lines.flatMap((town, end) => {
    if (!TOWN.test(town.text)) return [];
    const above = lines.slice(Math.max(0, end - ADDRESS_LINES), end).reverse();
    const address = [town, ...above.slice(0, above.findIndex(({ text }) => !/\d/.test(text)) + 1)];
    const is_one = address.every((line, index) => {
      const drop = line.y - (address[index - 1]?.y ?? line.y);
      return (
        drop >= 0 && drop < ADDRESS_LEADING * town.size && line.size === town.size && edge_distance(line, town) < 1
      );
    });
    return is_one && address.length > 1 ? address : [];
  });
}

/** Measured inside sentences only, so that the gaps between paragraphs don't count. */
function usual_leading(lines: Line[]): number {
  const leadings = new Map<Line, number>();
  lines.forEach((line, index) => {
    const above = lines[index - 1];
    const leading = above ? (above.y - line.y) / line.size : 0;
    if (leading > 0.8 && leading < 3 && /^\p{Ll}/u.test(line.text)) leadings.set(line, Math.round(leading * 20) / 20);
  });
  return commonest(lines, (line) => leadings.get(line)) ?? 1.25;
}

function is_short(lines: Line[], index: number): boolean {
  const [line, next] = [lines[index], lines[index + 1]];
  if (!line || !next) return false;
  const column = lines
    .slice(Math.max(0, index - NEIGHBOURS), index + NEIGHBOURS + 1)
    .filter(({ left, right }) => left < line.right && right > line.left);
  const next_word = /^\S+(?: [:;!?»])?/.exec(next.text)?.[0] ?? '';
  const next_width = ((next_word.length + 2) * (next.right - next.left)) / Math.max(next.text.length, 1);
  const is_narrow = column.every(({ right, left }) => right - left < 15 * line.size);
  return is_narrow || line.right + next_width < Math.max(...column.map(({ right }) => right));
}

/** "2", "1 200,00 €", "12/03/2024": what stands alone in a line of a cell. */
const is_figure = (text: string) => /\d/.test(text) && !/\p{L}|-$/u.test(text);

const is_code = ({ font }: Line, { body_font }: Habits) => Boolean(font?.is_monospace && !body_font?.is_monospace);

/** How a line goes on from the passage before it. Undefined when it begins a new one. */
function link_between(passage: Passage, line: Line, habits: Habits): 'space' | 'break' | undefined {
  const { first, last, is_short } = passage;
  const { headings, leading } = habits;
  const drop = (last.y - line.y) / line.size;
  const is_next_line = line.page === last.page && drop > 0;
  const is_ended = SENTENCE_END.test(last.text);
  const is_item = BULLET.test(line.text) || LIST_NUMBER.test(line.text) || division_rank(line.text) !== undefined;
  const is_mid_sentence =
    (!is_ended && /^\p{Ll}/u.test(line.text) && !LIST_NUMBER.test(line.text)) ||
    (!is_item && guessed_rank(line.text, false) === undefined && is_cut_between(last.text, line.text));

  // "Chapitre 2" often stands above its title, in smaller type.
  const is_lone_number = first === last && division_rank(last.text) && last.text.split(' ').length === 2;
  if (is_lone_number && is_next_line && headings.has(line) && line.size > last.size) return 'space';
  if (Math.abs(line.size - last.size) > 1 && !(is_mid_sentence && is_next_line && drop < 1.5)) return undefined;
  if (headings.has(last) || headings.has(line)) {
    const is_same_heading = headings.get(last) === headings.get(line) && is_next_line && drop < 1.6;
    return is_same_heading && !LIST_NUMBER.test(line.text) && !division_rank(line.text) ? 'space' : undefined;
  }
  if (is_code(first, habits)) return is_code(line, habits) && (!is_next_line || drop < 3) ? 'break' : undefined;
  if (is_code(line, habits) && (is_short || is_ended)) return undefined;
  // In another column or on another page, only the wording tells.
  if (!is_next_line) return is_mid_sentence ? 'space' : undefined;
  // The entries of a list of contents may have no dots before their page.
  const is_entry = LISTED_ENTRY.test(last.text) || (LISTED_ENTRY.test(line.text) && sure_cells(last).length > 1);
  if (drop > PARAGRAPH_GAP * leading || is_entry) return undefined;
  if (is_mid_sentence) return 'space';

  const is_in_list = BULLET.test(first.text) && Math.abs(first.left - line.left) < 1 && BULLET.test(line.text);
  if (is_in_list || (is_item && (is_short || is_ended))) return undefined;
  if (first === last && is_short && typed_rank(passage, habits) !== undefined) return undefined;
  const is_indented = line.left - last.left > line.size && first !== last;
  if (is_ended && (is_short || is_indented)) return undefined;
  return is_short ? 'break' : 'space';
}

/** The file doesn't say which fonts are bold: a numbered line in another font than the body's counts as bold. */
function typed_rank({ first, last, text }: Passage, { body_font, addresses }: Habits): number | undefined {
  if (addresses.has(first)) return undefined;
  const stands_out = first.font !== undefined && first.font !== body_font && LIST_NUMBER.test(text);
  return first === last && sure_cells(first).length === 1 ? guessed_rank(text, stands_out) : undefined;
}

function block_of(passage: Passage, habits: Habits): Block {
  const { first, last } = passage;
  const text = passage.text.replaceAll('\u00ad', '');
  const declared = habits.headings.get(last);
  // Large type in the middle of a sentence is emphasis.
  const is_title = text.length <= HEADING_MAX_LENGTH && !/^\p{Ll}/u.test(text);
  if (declared !== undefined && is_title) return { kind: 'heading', rank: declared, text };
  if (is_code(first, habits)) return { kind: 'code', text };
  // The dash of "- 1 875,50 €" is no bullet.
  const typed = typed_block(text);
  if (typed.kind === 'bullet') return typed;
  const rank = typed_rank(passage, habits);
  return rank === undefined ? { kind: 'paragraph', text } : { kind: 'heading', rank, text };
}
