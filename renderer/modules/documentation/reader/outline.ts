import { z } from 'zod';

export const PATH_KEY_SEPARATOR = '\u0000';

export type ChunkRow = { heading_path: string[] | null; page: number | null };

/** What the outline needs of an entry of a document's `structure_hn`. */
export const HeadingOutlineEntry = z.object({
  title: z.string(),
  heading_path: z.array(z.string()),
  has_body: z.boolean(),
});
export type HeadingOutlineEntry = z.infer<typeof HeadingOutlineEntry>;

export type OutlineNode = {
  /** Not unique: a document may repeat a heading under the same parent. */
  key: string;
  path: string[];
  depth: number;
  label: string;
  /** The passages directly under this heading. */
  count: number;
  /** A heading without text of its own. */
  structural?: boolean;
  /** The first page of the section, subsections included. */
  page: number | null;
};

/** `degradedChunks` counts the passages that are under no heading. */
export type DocumentOutline = { nodes: OutlineNode[]; degradedChunks: number };

export function min_page(current: number | null, candidate: number | null): number | null {
  return current === null || candidate === null ? (current ?? candidate) : Math.min(current, candidate);
}

export function outline_from_chunk_paths(rows: readonly ChunkRow[]): DocumentOutline {
  const nodes = new Map<string, OutlineNode>();
  let degradedChunks = 0;
  for (const row of rows) {
    const titles = (row.heading_path ?? []).filter((title) => title !== '');
    if (titles.length === 0) degradedChunks += 1;
    for (const [depth, label] of titles.entries()) {
      const path = titles.slice(0, depth + 1);
      const key = path.join(PATH_KEY_SEPARATOR);
      const node = nodes.get(key) ?? { key, path, depth, label, count: 0, page: null };
      nodes.set(key, node);
      node.page = min_page(node.page, row.page);
      if (path.length === titles.length) node.count += 1;
    }
  }
  return { nodes: [...nodes.values()], degradedChunks };
}

export function outline_from_headings(
  headings: readonly HeadingOutlineEntry[],
  rows: readonly ChunkRow[],
): DocumentOutline {
  const { nodes: indexed, degradedChunks } = outline_from_chunk_paths(rows);
  const by_key = new Map(indexed.map((node) => [node.key, node]));
  const nodes = headings
    .filter(({ heading_path }) => heading_path.length > 0)
    .map(({ heading_path: path, title: label, has_body }) => {
      const key = path.join(PATH_KEY_SEPARATOR);
      const { count = 0, page = null } = by_key.get(key) ?? {};
      return { key, path, depth: path.length - 1, label, count, structural: !has_body, page };
    });
  return { nodes, degradedChunks };
}
