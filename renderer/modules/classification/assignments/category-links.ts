import { type CategoryEdge, descendants_of } from '#renderer/core/entities/category-hierarchy.ts';

/** An edit of the parents or the children of one category, as ids. */
export type CategoryLinksChange = {
  category_id: string;
  side: 'parents' | 'children';
  before: readonly string[];
  after: readonly string[];
};

/** The message of the error for a category that no longer exists. */
export const UNKNOWN_CATEGORY = 'category_unknown';

type LinkWrite = (parent_id: string, child_id: string) => Promise<unknown>;

/** Removals come first, so that moving a category never passes through a cycle. A failure undoes nothing. */
export async function apply_category_links_change(
  { category_id, side, before, after }: CategoryLinksChange,
  known_ids: ReadonlySet<string>,
  remove: LinkWrite,
  add: LinkWrite,
): Promise<{ added: number; removed: number }> {
  if (![category_id, ...before, ...after].every((id) => known_ids.has(id))) throw new Error(UNKNOWN_CATEGORY);
  const removed = new Set(before.filter((id) => !after.includes(id)));
  const added = new Set(after.filter((id) => !before.includes(id)));
  const link = (write: LinkWrite, id: string) => (side === 'parents' ? write(id, category_id) : write(category_id, id));
  for (const id of removed) await link(remove, id);
  for (const id of added) await link(add, id);
  return { added: added.size, removed: removed.size };
}

type Named = { id: string; label: string };

/**
 * The labels followed by those of all their sub-categories, each once whatever its letter case. Then come the `former`
 * labels of these categories, which records classified before a renaming still have.
 */
export function expand_category_labels(
  links: readonly CategoryEdge[],
  categories: readonly Named[],
  labels: readonly string[],
  former: readonly Named[] = [],
): string[] {
  const ids = new Map([...former, ...categories].map(({ id, label }) => [label.toLowerCase(), id]));
  const names = new Map(categories.map(({ id, label }) => [id, label]));
  const descendants = labels.flatMap((label) => {
    const id = ids.get(label.toLowerCase());
    return id === undefined ? [] : [id, ...descendants_of(links, id)].flatMap((found) => names.get(found) ?? []);
  });
  const widened = new Map<string, string>();
  for (const label of [...labels, ...descendants]) {
    if (!widened.has(label.toLowerCase())) widened.set(label.toLowerCase(), label);
  }
  const found = [...widened.values()];
  const found_ids = new Set(found.map((label) => ids.get(label.toLowerCase())));
  return [...found, ...former.flatMap(({ id, label }) => (found_ids.has(id) && !found.includes(label) ? label : []))];
}
