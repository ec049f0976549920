import type { RelationColumnRequest, RelationColumnResponse } from '#contract/directory/relation-reads.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { relations_colonne } from '#renderer/app/clients/relations.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { table_of_relation_key } from '#renderer/core/records/relations/relation-cells.ts';
import { collect_conditions } from '#renderer/core/views/model/filter-apply.ts';
import type {
  FieldDescriptor,
  FilterCondition,
  FilterTree,
  SortSpec,
  ViewConfig,
} from '#renderer/core/views/model/types.ts';

/** A question that the back end answers for a whole relation column. "tri" lists, in order, the rows with a relation. */
export type RelationColumnCriterion = { table: string; operation: 'tri' | 'contient' | 'lie_a'; valeur: string };

export function relation_criterion_key({ table, operation, valeur }: RelationColumnCriterion): string {
  return [table, operation, valeur].join(':');
}

export function sort_criterion(table: string): RelationColumnCriterion {
  return { table, operation: 'tri', valeur: '' };
}

/** Null for a condition that is not filled in yet. */
export function relation_column_criterion(
  table: string,
  { operator, value }: Pick<FilterCondition, 'operator' | 'value'>,
): RelationColumnCriterion | null {
  if (operator === 'is_empty' || operator === 'is_not_empty') return sort_criterion(table);
  if (typeof value !== 'string' || value.trim() === '') return null;
  if (operator === 'contains') return { table, operation: 'contient', valeur: value.trim() };
  return operator === 'is_linked_to' ? { table, operation: 'lie_a', valeur: value } : null;
}

/** The related table of a column that the page cannot sort by itself. */
export function delegated_table({ key, sortable }: FieldDescriptor): string | undefined {
  return sortable === true ? undefined : table_of_relation_key(key);
}

/** The distinct criteria of a view, column by column. */
export function view_relation_criteria(
  descriptors: readonly FieldDescriptor[],
  sorts: readonly SortSpec[],
  tree: FilterTree,
): RelationColumnCriterion[] {
  const conditions = collect_conditions(descriptors, tree, false);
  const criteria = descriptors.flatMap((descriptor) => {
    const table = delegated_table(descriptor);
    if (table === undefined) return [];
    const filters = conditions
      .filter(({ field }) => field === descriptor.key)
      .flatMap((condition) => relation_column_criterion(table, condition) ?? []);
    return sorts.some(({ key }) => key === descriptor.key) ? [sort_criterion(table), ...filters] : filters;
  });
  return [...new Map(criteria.map((criterion) => [relation_criterion_key(criterion), criterion])).values()];
}

type ColumnRead = Pick<RelationColumnRequest, 'table' | 'operation'> & { valeur: string };

export function relation_column_query(keys: QueryKeys, ressource: string, { table, operation, valeur }: ColumnRead) {
  const operand = operation === 'tri' ? {} : operation === 'lie_a' ? { cible_id: valeur } : { terme: valeur };
  return {
    queryKey: keys.relations.colonne(ressource, table, operation, valeur),
    staleTime: QUERY_FRESHNESS.liste,
    async queryFn({ signal }: { signal: AbortSignal }): Promise<RelationColumnResponse> {
      const answer = await relations_colonne({ ressource, table, operation, ...operand }, signal);
      if (!answer.ok) throw new CapabilityError(answer.error);
      return answer.value;
    },
  };
}

/** The columns that a view filters, sorts, groups or charts by. */
export function criterion_keys(config: ViewConfig): string[] {
  return [
    ...collect_conditions([], config.filterTree, false).map(({ field }) => field),
    ...[...config.sorts, ...config.groupKeys].map(({ key }) => key),
    ...[config.pivotKey, config.chartCategoryKey, config.chartSplitKey].flatMap((key) => key ?? []),
  ];
}

/** Returns a function that starts each task once the one before has settled. */
export function one_at_a_time(): <Result>(task: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = last.then(task, task);
    last = result;
    return result;
  };
}
