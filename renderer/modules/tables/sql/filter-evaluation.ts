import { useQuery } from '@tanstack/react-query';
import { useCallback } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { list_categories, list_category_relations } from '#renderer/app/clients/classification.ts';
import { type CallResult, CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { find_field } from '#renderer/core/views/model/field-descriptor.ts';
import { map_filter_conditions } from '#renderer/core/views/model/filter-tree.ts';
import type { FieldDescriptor, FilterTree } from '#renderer/core/views/model/types.ts';
import { is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import { expand_category_labels } from '#renderer/modules/classification/assignments/category-links.ts';

/** Returns the rewrite of a filter for evaluation: a category also matches its descendants, then `rewrite` applies. */
export function useFilterEvaluation(
  descriptors: readonly FieldDescriptor[],
  rewrite: ((tree: FilterTree) => FilterTree) | undefined,
): (tree: FilterTree) => FilterTree {
  const keys = useQueryKeys();
  const options = {
    enabled: descriptors.some(({ hierarchical }) => hierarchical),
    staleTime: QUERY_FRESHNESS.referentiel,
  };
  const categories = useQuery({
    ...options,
    queryKey: keys.taxonomie,
    queryFn: () => value_of(list_categories()),
  }).data;
  const links = useQuery({
    ...options,
    queryKey: keys.taxonomieRelations,
    queryFn: () => value_of(list_category_relations()),
  }).data;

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

async function value_of<Value>(call: Promise<CallResult<Value>>): Promise<Value> {
  const result = await call;
  if (!result.ok) throw new CapabilityError(result.error);
  return result.value;
}
