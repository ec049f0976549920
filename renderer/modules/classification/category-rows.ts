import type { CategoryRecord } from '#contract/classification/categories.ts';
import {
  ancestors_of,
  type CategoryEdge,
  children_of,
  count_with_descendants,
  descendants_of,
  parents_of,
} from '#renderer/core/entities/category-hierarchy.ts';
import type { EnumOption } from '#renderer/core/views/model/types.ts';
import type { CategoryLinksChange } from './assignments/category-links.ts';

export type HierarchySide = CategoryLinksChange['side'];
export type NamedCategory = Pick<CategoryRecord, 'id' | 'label'>;

/** One line of the categories table. */
export type CategorySettingsRow = Pick<CategoryRecord, 'id' | 'label' | 'source'> & {
  description: string;
  /** Null while the usage is unknown. */
  doc_count: number | null;
  /** With the sub-categories; null unless they add something. A document may be counted more than once. */
  rollup_count: number | null;
  parents: string[];
  children: string[];
};

const FRENCH = new Intl.Collator('fr', { sensitivity: 'base' });
const by_label = (one: NamedCategory, other: NamedCategory) => FRENCH.compare(one.label, other.label);

/** The rows, sorted by label. `usage` holds the number of documents by label. */
export function category_rows(
  categories: readonly Pick<CategoryRecord, 'id' | 'label' | 'source' | 'description'>[],
  links: readonly CategoryEdge[],
  usage: ReadonlyMap<string, number> | undefined,
): CategorySettingsRow[] {
  const rows = new Map<string, CategorySettingsRow>();
  for (const { id, label, source, description } of categories) {
    const doc_count = usage ? (usage.get(label) ?? 0) : null;
    rows.set(id, {
      id,
      label,
      source,
      description: description ?? '',
      doc_count,
      rollup_count: null,
      parents: [],
      children: [],
    });
  }
  for (const { parent_id, child_id } of links) {
    const [parent, child] = [rows.get(parent_id), rows.get(child_id)];
    if (!parent || !child) continue;
    parent.children.push(child.label);
    child.parents.push(parent.label);
  }
  for (const row of rows.values()) {
    if (!usage || row.children.length === 0) continue;
    const sum = count_with_descendants(links, categories, usage, row.id);
    if (sum > (row.doc_count ?? 0)) row.rollup_count = sum;
  }
  return [...rows.values()].sort(by_label);
}

/** The ids of the direct parents or children. */
export function linked_ids(links: readonly CategoryEdge[], category_id: string, side: HierarchySide): string[] {
  return side === 'parents' ? parents_of(links, category_id) : children_of(links, category_id);
}

/** The categories that can be linked on that side without closing a cycle. */
export function hierarchy_link_options(
  links: readonly CategoryEdge[],
  categories: readonly NamedCategory[],
  category_id: string,
  side: HierarchySide,
): EnumOption[] {
  const excluded = side === 'parents' ? descendants_of(links, category_id) : ancestors_of(links, category_id);
  return categories
    .filter(({ id }) => id !== category_id && !excluded.has(id))
    .sort(by_label)
    .map(({ label }) => ({ value: label, label }));
}
