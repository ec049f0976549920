import { useQuery } from '@tanstack/react-query';
import { useCallback } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { find_field } from '#renderer/core/views/model/field-descriptor.ts';
import { map_filter_conditions } from '#renderer/core/views/model/filter-tree.ts';
import type { FieldDescriptor, FilterTree } from '#renderer/core/views/model/types.ts';
import { is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import { expand_category_labels } from '#renderer/modules/classification/assignments/category-links.ts';
import {
  categories_query,
  category_links_query,
} from '#renderer/modules/classification/assignments/category-queries.ts';

/** Returns the rewrite of a filter for evaluation: a category also matches its descendants, then `rewrite` applies. */
export function useFilterEvaluation(
  descriptors: readonly FieldDescriptor[],
  rewrite: ((tree: FilterTree) => FilterTree) | undefined,
): (tree: FilterTree) => FilterTree {
  const keys = useQueryKeys();
  const enabled = descriptors.some(({ hierarchical }) => hierarchical);
  const categories = useQuery({ ...categories_query(keys), enabled }).data;
  const links = useQuery({ ...category_links_query(keys), enabled }).data;

  return useCallback(
    (tree) => {
      const widened = map_filter_conditions(tree, (condition) => {
        const { field, operator, value } = condition;
        if (!categories || !links?.length || operator !== 'has_any_of' || !is_text_list(value)) return condition;
        if (!find_field(descriptors, field)?.hierarchical) return condition;
        return { ...condition, value: expand_category_labels(links, categories, value) };
      });
      return rewrite ? rewrite(widened) : widened;
    },
    [descriptors, categories, links, rewrite],
  );
}
