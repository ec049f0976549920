/** The page, from 1, on which an offset of the Markdown lies. Null for a text without pages. */
export function page_at(page_starts: readonly number[], offset: number): number | null {
  return page_starts.findLastIndex((start) => start <= offset) + 1 || null;
}
