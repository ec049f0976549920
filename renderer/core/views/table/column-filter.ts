import { filterable_fields } from '../model/filter-operators.ts';
import { is_filter_group } from '../model/filter-tree.ts';
import type { FieldDescriptor, FilterCondition, FilterNode, FilterTree } from '../model/types.ts';

/** The conditions directly under the root, the only ones that a column's filter shows. */
export function root_conditions(tree: FilterTree | undefined): FilterCondition[] {
  return tree?.children.flatMap((node) => (is_filter_group(node) ? [] : node)) ?? [];
}

/** The column's field, then the other filterable fields of the same type. */
export function column_filter_candidates(
  descriptor: FieldDescriptor,
  descriptors: readonly FieldDescriptor[],
): FieldDescriptor[] {
  const others = filterable_fields(descriptors).filter(
    ({ key, type }) => key !== descriptor.key && type === descriptor.type,
  );
  return [descriptor, ...others];
}

function is_candidate_condition(node: FilterNode, candidates: readonly FieldDescriptor[]): boolean {
  return !is_filter_group(node) && candidates.some(({ key }) => key === node.field);
}

export function column_filter_tree(tree: FilterTree, candidates: readonly FieldDescriptor[]): FilterTree {
  return { ...tree, children: tree.children.filter((node) => is_candidate_condition(node, candidates)) };
}

/** Writes the edited conditions back in their places; new ones go to the end and all other nodes stay. */
export function merge_column_filter(
  tree: FilterTree,
  candidates: readonly FieldDescriptor[],
  edited: FilterTree,
): FilterTree {
  const kept = tree.children.flatMap((node) =>
    is_candidate_condition(node, candidates) ? (edited.children.find(({ id }) => id === node.id) ?? []) : node,
  );
  const added = edited.children.filter((node) => !kept.includes(node));
  return { ...tree, conjunction: edited.conjunction, children: [...kept, ...added] };
}
