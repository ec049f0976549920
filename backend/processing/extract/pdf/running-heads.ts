import { group_by } from '#contract/kit/lists.ts';
import { division_rank } from '../typed-structure.ts';
import type { Line } from './lines.ts';

const EDGE_LINES = 2;
const PAGES_MIN = 3;
/** A header or footer stands at least this far from the text, in multiples of its type size. */
const APART = 1.6;
const PAGE_NUMBER = /^(?:page\s*(?:[-–—]\s*)?|[-–—]?\s*)(\d{1,4})\s*(?:[-–—]|(?:\/|sur)\s*\d{1,4})?$/i;
const ROMAN_PAGE_NUMBER = /(?:^| )[ivx]+$/;

/**
 * The headers, footers and page numbers of a document. In doubt a line is kept: losing text is the worse fault.
 * `is_scan` names the pages that a scanner has shifted, each by a little.
 */
export function find_running_heads(
  pages: Line[][],
  heading_size: number,
  is_scan: (page: number) => boolean = () => false,
): Set<Line> {
  const edges = pages.flatMap(edge_lines).filter(({ size }) => size < heading_size);
  const heads = new Set<Line>();
  const [shifted, exact] = [edges.filter(({ page }) => is_scan(page)), edges.filter(({ page }) => !is_scan(page))];
  for (const alike of group_by(shifted, pattern_of).values()) for (const line of repeated_lines(alike)) heads.add(line);
  for (const same_height of group_by(exact, ({ y }) => Math.round(y / 2)).values()) {
    const alike = group_by(same_height, pattern_of);
    const repeated = [...alike.values()].flatMap(repeated_lines);
    for (const line of repeated) heads.add(line);
    if (repeated.length < PAGES_MIN) continue;
    // A header that names its chapter repeats too seldom, but has the place and the type of those that do.
    const types = new Set(repeated.map(type_of));
    const numbering = new Set(repeated.flatMap(page_offsets));
    for (const line of same_height) {
      const is_numbered =
        page_offsets(line).some((offset) => numbering.has(offset)) || ROMAN_PAGE_NUMBER.test(line.text);
      if (types.has(type_of(line)) && is_numbered) heads.add(line);
    }
  }
  // The same clause may start several pages: a line close to the body text is not a header.
  const texts = pages.map((lines) => lines.filter((line) => !heads.has(line)));
  const apart = new Set([...heads].filter((line) => stands_apart(line, texts[line.page - 1] ?? [])));
  for (const line of counting_text(pages, apart)) apart.delete(line);
  const page_numbers = edges.filter(({ text, page }) => Number(PAGE_NUMBER.exec(text)?.[1]) === page);
  return new Set([...apart, ...page_numbers]);
}

const pattern_of = ({ text }: Line) => text.replace(/\d+/g, '#');

/** The lines of short pages that say little more than the page's number, as in "La pièce n° 7 est une facture.", are text. */
function counting_text(pages: Line[][], heads: Set<Line>): Line[] {
  const same_text = group_by([...heads], ({ text }) => text);
  const counts = (line: Line) => same_text.get(line.text)?.length === 1 && !PAGE_NUMBER.test(line.text);
  const length_of = (lines: Line[]) => lines.reduce((length, { text }) => length + text.length, 0);
  return pages.flatMap((page) => {
    const counting = page.filter(counts);
    return length_of(counting) > length_of(page.filter((line) => !heads.has(line))) ? counting : [];
  });
}

const type_of = ({ size }: Line) => size;
const numbers_of = ({ text }: Line) => (text.match(/\d+/g) ?? []).map(Number);
/** A printed page number differs from the page's place in the file by the same amount throughout. */
const page_offsets = (line: Line) => numbers_of(line).map((number) => number - line.page);

function edge_lines(lines: Line[]): Line[] {
  const heights = [...new Set(lines.map(({ y }) => Math.round(y)))].sort((one, other) => one - other);
  const edges = [...heights.slice(0, EDGE_LINES), ...heights.slice(-EDGE_LINES)];
  return lines.filter(({ y }) => edges.includes(Math.round(y)));
}

/** Their numbers must stay the same or follow the pages: "Total 120" and "Total 340" are text. */
function repeated_lines(alike: Line[]): Line[] {
  const repeats = (line: Line, other: Line | undefined) => {
    if (!other || other.page === line.page) return false;
    const others = numbers_of(other);
    const steps = numbers_of(line).map((number, index) => number - (others[index] ?? 0));
    const is_next_division = division_rank(line.text) !== undefined && line.text !== other.text && steps[0] !== 0;
    return !is_next_division && steps.every((step) => step === 0 || step === line.page - other.page);
  };
  const repeated = alike.filter((line, index) => repeats(line, alike[index - 1]) || repeats(line, alike[index + 1]));
  return repeated.length >= PAGES_MIN ? repeated : [];
}

const stands_apart = (line: Line, page: Line[]) => page.every(({ y }) => Math.abs(y - line.y) > APART * line.size);
