import type { PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { z } from 'zod';
import { group_by } from '#contract/kit/lists.ts';
import { commonest, type Line } from './lines.ts';

export type Bookmark = { title: string; depth: number; page: number };

/** Type this much larger than the body's is a heading. */
export const HEADING_SIZE = 1.15;
/** Under every depth that bookmarks have. */
const SIZE_RANKS = 20;
/** Room for "Chapitre 12" before a bookmark's title. */
const NUMBER_MAX_LENGTH = 12;

const comparable = (text: string) =>
  text
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase();

/** The rank of each line that is a heading by the file's bookmarks or, failing that, by its type size. */
export function find_headings(pages: Line[][], bookmarks: Bookmark[], body_size: number): Map<Line, number> {
  const ranks = new Map<Line, number>();
  for (const { title, depth, page } of bookmarks) {
    const line = bookmarked_line(pages[page - 1]?.filter((candidate) => !ranks.has(candidate)) ?? [], title);
    if (line) ranks.set(line, depth);
  }
  const large = pages.flat().filter(({ size, text }) => size >= HEADING_SIZE * body_size && /\p{L}{2}/u.test(text));
  const by_size = [...group_by(large, ({ size }) => size)].sort(([one], [other]) => other - one);
  const bookmarked = by_size.map(([, lines]) => commonest(lines, (line) => ranks.get(line)));
  by_size.forEach(([, lines], index) => {
    // Type larger than that of any bookmark is the title page's.
    const rank = bookmarked.slice(index).find((depth) => depth !== undefined) ?? SIZE_RANKS + index;
    for (const line of lines) if (!ranks.has(line)) ranks.set(line, rank);
  });
  return ranks;
}

function bookmarked_line(lines: Line[], title: string): Line | undefined {
  const wanted = comparable(title);
  if (!wanted) return undefined;
  const matches = lines.filter(({ text }) => {
    const found = comparable(text);
    return found.endsWith(wanted) && found.length - wanted.length <= NUMBER_MAX_LENGTH && !/^\p{Ll}.*\.$/u.test(text);
  });
  return matches.sort((one, other) => other.size - one.size)[0];
}

type OutlineItem = { title: string; dest: string | unknown[] | null; items: OutlineItem[] };
const PageReference = z.object({ num: z.number(), gen: z.number() });

export async function read_bookmarks(document: PDFDocumentProxy): Promise<Bookmark[]> {
  const bookmarks: Bookmark[] = [];
  async function add(items: OutlineItem[], depth: number): Promise<void> {
    for (const { title, dest, items: children } of items) {
      const destination = typeof dest === 'string' ? await document.getDestination(dest) : dest;
      const reference = PageReference.safeParse(destination?.[0]).data;
      if (reference) bookmarks.push({ title, depth, page: (await document.getPageIndex(reference)) + 1 });
      await add(children, depth + 1);
    }
  }
  await add((await document.getOutline()) ?? [], 1);
  return bookmarks;
}
