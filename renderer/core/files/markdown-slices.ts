import { without_closing_hashes } from './markdown-titles.ts';

/** About two screens of text, which the Markdown parser handles within a frame or two. */
export const SLICE_LENGTH = 6000;
/** A single block that is longer than this is cut inside. */
const SLICE_MAX_LENGTH = 4 * SLICE_LENGTH;

/** A piece of a Markdown text that can be parsed on its own. */
export type MarkdownSlice = {
  text: string;
  /** Its offset in the whole text. */
  start: number;
  /** The number of lines before it. */
  line: number;
  /** What must be parsed before it when it starts inside a block: the opening of a code fence, or a table's header. */
  lead: string;
};

type Fence = { start: number; end: number; opening: string };

/** Cuts a text between its top-level blocks. Joined together, the slices give the text back. */
export function slice_markdown(text: string): MarkdownSlice[] {
  const fences = find_fences(text);
  const slices: MarkdownSlice[] = [];
  let [start, line, lead] = [0, 0, ''];
  while (start < text.length) {
    const limit = start + SLICE_MAX_LENGTH;
    const is_last = text.length - start <= 2 * SLICE_LENGTH;
    const boundary = is_last ? text.length : block_boundary(text, start + SLICE_LENGTH, limit, fences);
    const end = boundary ?? (limit >= text.length ? text.length : line_boundary(text, start + SLICE_LENGTH, limit));
    const slice = { text: text.slice(start, end), start, line, lead };
    slices.push(slice);
    lead = boundary === undefined ? (fence_at(fences, end)?.opening ?? open_table_header(lead + slice.text)) : '';
    line += count_line_ends(slice.text);
    start = end;
  }
  return slices;
}

export function count_line_ends(text: string): number {
  let count = 0;
  for (let at = text.indexOf('\n'); at !== -1; at = text.indexOf('\n', at + 1)) count += 1;
  return count;
}

function find_fences(text: string): Fence[] {
  if (!text.includes('```') && !text.includes('~~~')) return [];
  const fences: Fence[] = [];
  let open: { fence: Fence; marks: string } | undefined;
  for (const { 0: line, 1: marks = '', 2: info = '', index } of text.matchAll(/^ {0,3}(`{3,}|~{3,})(.*)$/gm)) {
    if (open && marks.startsWith(open.marks) && info.trim() === '') {
      open.fence.end = index + line.length;
      open = undefined;
    } else if (!open && !(marks.startsWith('`') && info.includes('`'))) {
      open = { fence: { start: index, end: text.length, opening: `${marks}\n` }, marks };
      fences.push(open.fence);
    }
  }
  return fences;
}

/** Halves the list at each step: a text may hold as many fences as places to cut it. */
function fence_at(fences: readonly Fence[], offset: number): Fence | undefined {
  let [from, to] = [0, fences.length];
  while (from < to) {
    const middle = Math.floor((from + to) / 2);
    if ((fences[middle]?.end ?? 0) > offset) to = middle;
    else from = middle + 1;
  }
  const fence = fences[from];
  return fence && fence.start < offset ? fence : undefined;
}

/** A heading, or after a blank line anything that neither is indented nor may continue a list. */
const BLOCK_START = /\n(?:[ \t\r]*\n(?![-*+][ \t]|\d+[.)][ \t])(?=\S)|(?=#{1,6}[ \t]))/g;

function block_boundary(text: string, from: number, to: number, fences: readonly Fence[]): number | undefined {
  for (const found of text.slice(from, to).matchAll(BLOCK_START)) {
    const offset = from + found.index + found[0].length;
    if (!fence_at(fences, offset)) return offset;
  }
  return undefined;
}

/** After a line, preferably before one that is not indented; else after a word; else between two characters. */
function line_boundary(text: string, from: number, to: number): number {
  const window = text.slice(from, to);
  const found = [/\n\S/, /\n/, / /].map((pattern) => window.search(pattern)).find((index) => index !== -1);
  if (found !== undefined) return from + found + 1;
  return /[\uDC00-\uDFFF]/.test(text.charAt(from)) ? from + 1 : from;
}

function open_table_header(text: string): string {
  const last_block = text.split(/\n[ \t\r]*\n/).at(-1) ?? '';
  return /^\|.*\r?\n\|[-:| \t]+\r?\n/m.exec(last_block)?.[0] ?? '';
}

/** Cuts any text at line ends, for showing it unformatted. */
export function slice_lines(text: string): { text: string; start: number }[] {
  const slices = [];
  for (let start = 0; start < text.length; ) {
    const from = start + SLICE_MAX_LENGTH;
    const end = from >= text.length ? text.length : line_boundary(text, from, from + SLICE_LENGTH);
    slices.push({ text: text.slice(start, end), start });
    start = end;
  }
  return slices;
}

export type Definitions = ReadonlyMap<string, string>;

/** The link and footnote definitions of a text, by label: a slice may refer to those of another slice. */
export function find_definitions(text: string): Definitions {
  const definitions = new Map<string, string>();
  if (!text.includes(']:')) return definitions;
  for (const [, label = '', target = ''] of text.matchAll(/^ {0,3}\[([^[\]\n]{1,200})\]:[ \t]*(\S*)/gm)) {
    const key = label.toLowerCase();
    if (!definitions.has(key)) definitions.set(key, `[${label}]: ${label.startsWith('^') ? '.' : target}`);
  }
  return definitions;
}

/** The definitions that a slice refers to, as Markdown. */
export function definitions_for(text: string, definitions: Definitions): string {
  if (definitions.size === 0) return '';
  const labels = Array.from(text.matchAll(/\[([^[\]\n]{1,200})\]/g), ([, label = '']) => label.toLowerCase());
  return [...new Set(labels)].flatMap((label) => definitions.get(label)?.concat('\n\n') ?? []).join('');
}

export type SourceHeading = { level: number; text: string };

/** The "#" headings of a slice, read without parsing it. */
export function source_headings({ lead, text }: MarkdownSlice): SourceHeading[] {
  const source = lead + text;
  const fences = find_fences(source);
  return Array.from(source.matchAll(/^ {0,3}(#{1,6})[ \t](.*)$/gm))
    .filter(({ index }) => !fence_at(fences, index))
    .map(([, marks = '', title = '']) => ({
      level: marks.length,
      text: without_closing_hashes(title).replace(/\\(.)|\[\^[\w-]+\]|[*`]/g, '$1'),
    }));
}
