/*
 * Compiles a tree of filter conditions into a single row test, then runs the rows through it.
 * Conditions that do not count, and groups left with none, drop out during compilation, so a
 * half-written filter hides nothing. The functions that collect, count or look for conditions walk
 * the tree under the same depth limit and validity rule, which keeps their answers in line with
 * what is filtered.
 */
import { current_date_context, type DateContext } from './date-context.ts';
import { find_field } from './field-descriptor.ts';
import { same_row } from './field-text.ts';
import { condition_test, type RowTest } from './filter-conditions.ts';
import { field_operators, operator_takes_value, operator_value_editor } from './filter-operators.ts';
import { FILTER_TREE_MAX_DEPTH, is_filter_group } from './filter-tree.ts';
import { is_relative_date } from './relative-dates.ts';
import type {
  FieldDescriptor,
  FilterCondition,
  FilterConjunction,
  FilterNode,
  FilterTree,
  RowAccessor,
} from './types.ts';
import { is_blank_value, is_text_list } from './unknown-values.ts';

/**
 * `not` passes a row when none of its children does: with A and B it means neither. The lists are
 * never empty, because `node_test` drops empty groups; an empty `or` would reject each row.
 */
const COMBINE: Record<FilterConjunction, (tests: readonly RowTest[]) => RowTest> = {
  and: (tests) => (row) => tests.every((test) => test(row)),
  or: (tests) => (row) => tests.some((test) => test(row)),
  not: (tests) => (row) => !tests.some((test) => test(row)),
};

/** Whether a condition counts. One that is incomplete, or whose column is still being computed, hides no row. */
export function is_condition_valid(descriptors: readonly FieldDescriptor[], condition: FilterCondition): boolean {
  const descriptor = find_field(descriptors, condition.field);
  if (!descriptor || descriptor.filterable === false) return false;
  if (!field_operators(descriptor).includes(condition.operator)) return false;
  const reader = descriptor.lectureGlobale;
  if (reader && reader.etat({ type: 'filtre', condition }).statut !== 'pret') return false;
  // Operators that take no value count as soon as the field accepts them.
  return !operator_takes_value(condition.operator) || is_operand_valid(descriptor, condition);
}

/**
 * `depth` is the node's own level in the whole tree, so a nested group is judged under the same
 * limit as when filtering.
 */
export function has_valid_condition(descriptors: readonly FieldDescriptor[], node: FilterNode, depth = 0): boolean {
  return conditions_under(node, depth).some((condition) => is_condition_valid(descriptors, condition));
}

/** Depth first. */
export function collect_conditions(
  descriptors: readonly FieldDescriptor[],
  node: FilterNode,
  only_valid = true,
): FilterCondition[] {
  return conditions_under(node, 0).filter((condition) => !only_valid || is_condition_valid(descriptors, condition));
}

export function count_valid_conditions(descriptors: readonly FieldDescriptor[], tree: FilterTree): number {
  return collect_conditions(descriptors, tree).length;
}

/** The rows that pass, in their order; the list itself when the tree holds no valid condition. */
export function apply_filter_tree<Item>(
  rows: readonly Item[],
  descriptors: readonly FieldDescriptor[],
  tree: FilterTree,
  row_of: RowAccessor<Item> = same_row,
  date_context?: DateContext,
): readonly Item[] {
  let context = date_context;
  const passes = node_test(descriptors, tree, 0, () => {
    // Created at the first request and then reused, so all conditions and rows of one pass share
    // the same date context.
    context ??= current_date_context();
    return context;
  });
  // Tests the row but returns the item it came from. Without a test the caller gets its own array
  // back, so the result must not be modified in place.
  return passes ? rows.filter((item) => passes(row_of(item))) : rows;
}

/** Null for a node without a valid condition: its parent leaves it out. */
function node_test(
  descriptors: readonly FieldDescriptor[],
  node: FilterNode,
  depth: number,
  date_context: () => DateContext,
): RowTest | null {
  // The root is at depth 0. Deeper nodes are ignored without an error, as in `conditions_under`;
  // the two limits must stay alike.
  if (depth > FILTER_TREE_MAX_DEPTH) return null;
  if (is_filter_group(node)) {
    const tests = node.children.flatMap((child) => node_test(descriptors, child, depth + 1, date_context) ?? []);
    return tests.length > 0 ? COMBINE[node.conjunction](tests) : null;
  }
  const descriptor = find_field(descriptors, node.field);
  return descriptor && is_condition_valid(descriptors, node) ? condition_test(descriptor, node, date_context) : null;
}

function conditions_under(node: FilterNode, depth: number): FilterCondition[] {
  if (depth > FILTER_TREE_MAX_DEPTH) return [];
  return is_filter_group(node) ? node.children.flatMap((child) => conditions_under(child, depth + 1)) : [node];
}

function is_operand_valid(descriptor: FieldDescriptor, { operator, value }: FilterCondition): boolean {
  const editor = operator_value_editor(descriptor, operator);
  if (editor === 'multiselect') return is_text_list(value) && value.length > 0;
  if (editor === 'select') {
    if (typeof value !== 'string' || is_blank_value(value)) return false;
    // `is_linked_to` accepts any non-blank text. Otherwise the value must be a declared option,
    // unless the field declares no list; an empty list accepts nothing.
    return operator === 'is_linked_to' || (descriptor.enumValues?.some((option) => option.value === value) ?? true);
  }
  if (is_relative_date(value)) return editor === 'date';
  // A number counts even when it is 0, while blank text does not.
  return typeof value === 'number' || (typeof value === 'string' && !is_blank_value(value));
}
