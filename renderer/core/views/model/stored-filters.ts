import { FILTER_OPERATORS } from './filter-operators.ts';
import { FILTER_TREE_MAX_DEPTH, FILTER_TREE_MAX_NODES, is_filter_group } from './filter-tree.ts';
import { parse_relative_date } from './relative-dates.ts';
import type { ColorRule, FilterCondition, FilterNode, FilterTree, FilterValue } from './types.ts';
import { is_finite_number, is_list, is_one_of, is_record } from './unknown-values.ts';

const MAX_OPERAND_LENGTH = 2000;
const MAX_OPERAND_ITEMS = 200;

/** Reads a stored tree within the limits of depth and size. Undefined unless its root is a group. */
export function sanitize_filter_tree(value: unknown): FilterTree | undefined {
  const root = read_node(value, 0, new Set());
  return root && is_filter_group(root) ? root : undefined;
}

/** An unreadable value becomes null: the condition stays, and waits for a new one. */
export function read_filter_condition(stored: unknown): FilterCondition | undefined {
  if (!is_record(stored)) return undefined;
  const { id, field, operator, value } = stored;
  if (typeof id !== 'string' || typeof field !== 'string' || !is_one_of(FILTER_OPERATORS, operator)) return undefined;
  return { id, field, operator, value: read_filter_value(value) };
}

/** The values that filters and colour rules have in common; undefined for any other. */
export function read_operand(value: unknown): ColorRule['value'] | undefined {
  if (value === null || is_finite_number(value) || is_operand_text(value)) return value;
  return is_list(value) && value.length <= MAX_OPERAND_ITEMS && value.every(is_operand_text) ? [...value] : undefined;
}

/** `ids` holds one id per node kept so far, so its size also counts them. */
function read_node(stored: unknown, depth: number, ids: Set<string>): FilterNode | undefined {
  if (ids.size >= FILTER_TREE_MAX_NODES || !is_record(stored)) return undefined;
  const { id, conjunction, children } = stored;
  if (typeof id !== 'string' || ids.has(id)) return undefined;

  if (is_list(children) && is_one_of(['and', 'or', 'not'] as const, conjunction)) {
    if (depth >= FILTER_TREE_MAX_DEPTH) return undefined;
    ids.add(id);
    return { id, conjunction, children: children.flatMap((child) => read_node(child, depth + 1, ids) ?? []) };
  }
  const condition = read_filter_condition(stored);
  if (condition) ids.add(id);
  return condition;
}

function read_filter_value(value: unknown): FilterValue {
  return typeof value === 'boolean' ? value : (read_operand(value) ?? parse_relative_date(value));
}

function is_operand_text(value: unknown): value is string {
  return typeof value === 'string' && value.length <= MAX_OPERAND_LENGTH;
}
