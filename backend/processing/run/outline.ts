import MarkdownIt from 'markdown-it';
import { guessed_rank } from '../extract/typed-structure.ts';
import { scan_markdown } from './markdown-lines.ts';
import { tidy } from './words.ts';

/** One entry of `documents.structure_hn`. The offsets are those of the heading's own lines in the Markdown. */
export type Heading = {
  ord: number;
  level: number;
  title: string;
  heading_path: string[];
  has_body: boolean;
  char_start: number;
  char_end: number;
};

/** A line that is, or may be, a heading. `pattern` is the expression by which it was found. */
export type Candidate = Pick<Heading, 'level' | 'title' | 'char_start' | 'char_end'> & {
  pattern: string;
  is_guessed: boolean;
};

const TITLE_MAX = 500;
const LINE_MAX = 200;
const SOURCE_MAX = 2 * TITLE_MAX;
/** Each heading gives a passage, whose vector is held in memory until the run ends. */
const HEADINGS_MAX = 10_000;
/** Each heading repeats those above it, so that a short text could make an outline of any size. */
const PATHS_MAX = HEADINGS_MAX * TITLE_MAX;
const INLINE = new MarkdownIt();

/** How headings are typed in a text without marks, from the largest division. */
const TYPED_PATTERNS = [
  /^(?:partie|livre|annexe)\s/i,
  /^titre\s/i,
  /^chapitre\s/i,
  /^section\s/i,
  /^(?:article|art\.)\s/i,
  /^(?:[IVX]+|\d+)[.)°]?\s/,
  /^(?:[A-H][.)]|\d+(?:\.\d+)+\.?)\s/,
  /^\P{Ll}+$/u,
];

/** The Markdown headings of a text. With fewer than two of them, also the lines that are typed like headings. */
export function find_candidates(markdown: string): Candidate[] {
  const { headings, lines } = scan_markdown(markdown);
  const marked = within_bound(headings).flatMap(({ text, level, ...place }): Candidate[] => {
    const title = rendered(text);
    return title ? [{ level, title, ...place, pattern: `^#{${level}}\\s`, is_guessed: false }] : [];
  });
  if (headings.length > HEADINGS_MAX || marked.length >= 2) return marked;

  const typed = lines.flatMap(({ text, ...place }) => {
    const heading = typed_heading(text);
    return heading ? [{ ...heading, ...place }] : [];
  });
  const used = TYPED_PATTERNS.filter((pattern) => typed.some((heading) => heading.pattern === pattern));
  const first_level = (marked[0]?.level ?? 0) + 1;
  const guessed = typed.map(({ pattern, ...heading }) => ({
    ...heading,
    level: Math.min(first_level + used.indexOf(pattern), 6),
    pattern: pattern.source,
    is_guessed: true,
  }));
  return within_bound([...marked, ...guessed]).sort((one, other) => one.char_start - other.char_start);
}

/** Leaves out the deepest levels until few enough headings remain. */
function within_bound<T extends { level: number }>(headings: T[]): T[] {
  let kept = headings;
  for (let level = 6; kept.length > HEADINGS_MAX; level -= 1) kept = kept.filter((heading) => heading.level < level);
  return kept;
}

function typed_heading(line: string) {
  if (line.length > LINE_MAX) return undefined;
  const is_bold = /^\*\*.+\*\*$/.test(line);
  // A rough look first: rendering every line of a long text would take seconds.
  if (guessed_rank(line.replace(/\[\^[\w-]+\]|[*_\\]/g, '').replace(/\s+/g, ' '), is_bold) === undefined)
    return undefined;
  const title = rendered(line.replace(/^(\d+)([.)])/, '$1\\$2'));
  const pattern = TYPED_PATTERNS.find((candidate) => candidate.test(title));
  return pattern && { title, pattern };
}

/** The text that a reader sees, by which a passage's heading is found again on screen. */
function rendered(whole_source: string): string {
  const source = whole_source.slice(0, SOURCE_MAX);
  if (!/[\\*_`~[<&]/.test(source)) return tidy(source, TITLE_MAX);
  const children = INLINE.parseInline(source.replace(/(?<!\\)\[\^[\w-]+\]/g, ''), {})[0]?.children ?? [];
  const texts = children.map(({ type, content }) => (type.endsWith('break') ? ' ' : type === 'image' ? '' : content));
  return tidy(texts.join(''), TITLE_MAX);
}

/** Also leaves out the deepest level while the paths are too long together. */
export function build_outline(markdown: string, candidates: readonly Candidate[]): Heading[] {
  const above: Candidate[] = [];
  const outline = candidates.map((candidate, ord) => {
    const { level, title, char_start, char_end } = candidate;
    while ((above.at(-1)?.level ?? 0) >= level) above.pop();
    above.push(candidate);
    const has_body = /\S/.test(markdown.slice(char_end, candidates[ord + 1]?.char_start));
    return { ord, level, title, heading_path: above.map((heading) => heading.title), has_body, char_start, char_end };
  });
  const length = outline.reduce((sum, { heading_path }) => sum + heading_path.join('').length, 0);
  if (length <= PATHS_MAX) return outline;
  const deepest = outline.reduce((level, heading) => Math.max(level, heading.level), 0);
  return build_outline(
    markdown,
    candidates.filter(({ level }) => level < deepest),
  );
}
