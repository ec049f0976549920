import type { SearchFacets } from '#contract/documents/search.ts';

type Named = { id: string; label: string };
type Taxonomy = { categories: readonly Named[]; former?: readonly Named[] };

/**
 * Documents that were classified before a category was renamed are found under its present label, and so they count
 * there.
 */
export function with_present_labels(buckets: SearchFacets, { categories, former = [] }: Taxonomy): SearchFacets {
  const present = new Map(categories.map(({ id, label }) => [id, label]));
  const renamed = new Map(former.map(({ id, label }) => [label, present.get(id)]));
  const merged = new Map<string, SearchFacets[number]>();
  for (const { dimension, value, doc_count } of buckets) {
    const label = (dimension === 'category' && renamed.get(value)) || value;
    const key = `${dimension} ${label}`;
    merged.set(key, { dimension, value: label, doc_count: doc_count + (merged.get(key)?.doc_count ?? 0) });
  }
  return [...merged.values()];
}
