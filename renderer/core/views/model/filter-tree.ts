import { clone_relative_date, is_relative_date } from './relative-dates.ts';
import type { FilterCondition, FilterConjunction, FilterGroup, FilterNode, FilterTree, FilterValue } from './types.ts';
import { is_text_list } from './unknown-values.ts';

export const FILTER_ROOT_ID = 'root';

/** The root is at depth 0. Deeper nodes are ignored, so a group is useful only above this depth. */
export const FILTER_TREE_MAX_DEPTH = 8;

/** The root, the groups and the conditions together. */
export const FILTER_TREE_MAX_NODES = 100;

const id_counters = { cond: 0, group: 0 };

export function empty_filter_tree(): FilterTree {
  return filter_tree_from_flat([], 'and');
}

export function filter_tree_from_flat(
  conditions: readonly FilterCondition[],
  conjunction: FilterConjunction = 'and',
): FilterTree {
  return { id: FILTER_ROOT_ID, conjunction, children: [...conditions] };
}

export function is_filter_group(node: FilterNode): node is FilterGroup {
  return 'children' in node && Array.isArray(node.children);
}

export function new_condition_id(): string {
  return new_id('cond');
}

export function new_group_id(): string {
  return new_id('group');
}

export function count_filter_nodes(node: FilterNode): number {
  return is_filter_group(node) ? node.children.reduce((count, child) => count + count_filter_nodes(child), 1) : 1;
}

/** Returns the tree itself when the node would take it over the limit. */
export function add_filter_node(tree: FilterTree, group_id: string, node: FilterNode): FilterTree {
  if (count_filter_nodes(tree) + count_filter_nodes(node) > FILTER_TREE_MAX_NODES) return tree;
  return rebuild_groups(tree, (group) =>
    group.id === group_id ? { ...group, children: [...group.children, node] } : group,
  );
}

export function remove_filter_node(tree: FilterTree, id: string): FilterTree {
  return rebuild_groups(tree, (group) => ({ ...group, children: group.children.filter((child) => child.id !== id) }));
}

export function update_filter_condition(
  tree: FilterTree,
  id: string,
  changes: Partial<Omit<FilterCondition, 'id'>>,
): FilterTree {
  return { ...map_filter_conditions(tree, (found) => (found.id === id ? { ...found, ...changes } : found)) };
}

export function set_group_conjunction(tree: FilterTree, id: string, conjunction: FilterConjunction): FilterTree {
  return rebuild_groups(tree, (group) => (group.id === id ? { ...group, conjunction } : group));
}

/** Moves a node next to one of its siblings. Returns the tree itself when nothing moves. */
export function reorder_filter_node(
  tree: FilterTree,
  moved_id: string,
  target_id: string,
  before: boolean,
): FilterTree {
  const moved = tree.children.find((child) => child.id === moved_id);
  const others = tree.children.filter((child) => child !== moved);
  const target = others.findIndex((child) => child.id === target_id);
  if (moved && target !== -1) return with_children(tree, others.toSpliced(before ? target : target + 1, 0, moved));

  return with_children(
    tree,
    tree.children.map((child) =>
      is_filter_group(child) ? reorder_filter_node(child, moved_id, target_id, before) : child,
    ),
  );
}

/** Returns the tree itself when the transform returns every condition as it is. */
export function map_filter_conditions(
  tree: FilterTree,
  transform: (condition: FilterCondition) => FilterNode,
): FilterTree {
  return with_children(
    tree,
    tree.children.map((child) => (is_filter_group(child) ? map_filter_conditions(child, transform) : transform(child))),
  );
}

export function clone_filter_tree(tree: FilterTree): FilterTree {
  const children = tree.children.map((child) =>
    is_filter_group(child) ? clone_filter_tree(child) : { ...child, value: clone_filter_value(child.value) },
  );
  return { ...tree, children };
}

function clone_filter_value(value: FilterValue): FilterValue {
  if (is_text_list(value)) return [...value];
  return is_relative_date(value) ? clone_relative_date(value) : value;
}

/** Copies every group, innermost first, and lets `change` replace the copy. Conditions are shared. */
function rebuild_groups(group: FilterGroup, change: (group: FilterGroup) => FilterGroup): FilterGroup {
  const children = group.children.map((child) => (is_filter_group(child) ? rebuild_groups(child, change) : child));
  return change({ ...group, children });
}

function with_children(group: FilterGroup, children: readonly FilterNode[]): FilterGroup {
  return children.every((child, index) => child === group.children[index]) ? group : { ...group, children };
}

function new_id(kind: keyof typeof id_counters): string {
  // A page served over plain HTTP from another machine has no `randomUUID`.
  return globalThis.crypto?.randomUUID?.() ?? `${kind}-${++id_counters[kind]}`;
}
