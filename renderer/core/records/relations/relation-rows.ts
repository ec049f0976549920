/*
 * Works out which relation columns a table can have and loads the relations of the rows on screen.
 * Natures lead to relation types, types to the tables they reach, tables to columns, and the
 * visible columns to the tables to read. The view reports its row ids through a callback, and rows
 * are read only once there are both ids and a table to read. Further reads that the user asks for
 * are merged over the main answer. Failures and gaps come back as a single notice.
 */
import { type UseQueryResult, useQueries, useQuery } from '@tanstack/react-query';
import { createElement, type ReactElement, useCallback, useMemo, useState } from 'react';
import {
  RELATIONS_READ_ROWS_MAX,
  type RelationApplicableType,
  type RelationRow,
} from '#contract/directory/relation-reads.ts';
import { same_list } from '#contract/kit/lists.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { is_column_visible } from '#renderer/core/views/model/field-descriptor.ts';
import type { ColumnVisibility, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { MANIFEST_TABLES, type ManifestTable } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import {
  association_source,
  type IncompleteCell,
  relation_table_key,
  table_of_relation_key,
} from './relation-cells.ts';
import { relation_type_descriptors } from './relation-descriptors.ts';
import { RelationLimitsNotice } from './relation-notice.tsx';
import {
  type RelationsRead,
  read_relation_rows,
  relation_rows_query,
  relation_types_query,
  with_further_read,
} from './relation-reads.ts';

/** An entity table with the relation types that reach it. */
export type ReachableTable = {
  id: string;
  label: string;
  natures: readonly string[];
  types_relations: readonly RelationApplicableType[];
};

export type RelationsLignes = {
  applicabilite: UseQueryResult<RelationApplicableType[]>;
  tables: readonly ReachableTable[];
  lecture: UseQueryResult<RelationsRead>;
  /**
   * Includes the further reads, whereas `lecture.data` holds the main read alone. The same goes
   * for `cellules_incompletes`.
   */
  relations: readonly RelationRow[];
  cellules_incompletes: readonly IncompleteCell[];
  descriptors: readonly FieldDescriptor[];
  catalogue: { par_type_entite: readonly FieldDescriptor[]; par_type_relation: readonly FieldDescriptor[] };
  /** Takes the ids of the rows on screen. */
  onPageRowsChange: (row_ids: readonly string[]) => void;
  /** To show under the table. */
  avertissement: ReactElement | undefined;
};

/**
 * One shared array: a new `[]` at each render would change the memo dependencies below and rebuild
 * the tables and columns every time.
 */
const NONE: readonly never[] = [];
/**
 * Constant for the same reason, since the main read is a dependency of `combine`.
 */
const NOTHING_READ: RelationsRead = {
  relations: NONE,
  cellules_incompletes: NONE,
  lignes_non_lues: NONE,
  tronque: false,
};

/**
 * A table counts as reachable when one of its natures is a target of a type. A type that fits two
 * tables is listed under both. Tables keep the order of the manifest.
 */
export function relation_tables_for_types(types: readonly RelationApplicableType[]): ReachableTable[] {
  return MANIFEST_TABLES.flatMap(({ id, labels, natures }) => {
    const types_relations = types.filter((type) => type.natures_cibles.some((nature) => natures.includes(nature)));
    return types_relations.length > 0 ? { id, label: localized(labels), natures, types_relations } : [];
  });
}

/** In the order that the resource's table declares; the other types follow as they came. */
export function order_relation_types<Type extends { type_code: string }>(
  resource: string,
  types: readonly Type[],
  tables: readonly ManifestTable[] = MANIFEST_TABLES,
): Type[] {
  const order = tables.find(({ id }) => id === resource)?.disposition_colonnes?.relationship_type_order ?? [];
  // Undeclared types share the last rank, and the stable sort keeps them as they came. With the
  // order b, a and the types a, c, b, the ranks are 1, 2, 0 and the result is b, a, c.
  const rank = ({ type_code }: Type) => (order.includes(type_code) ? order.indexOf(type_code) : order.length);
  return [...types].sort((a, b) => rank(a) - rank(b));
}

/**
 * The relation columns of a table, and the relations of its rows on screen for the visible ones.
 * Keep `build_descriptors` stable: a new function builds new columns.
 */
export function useRelationsLignes(
  resource: string,
  natures: readonly string[],
  build_descriptors: (tables: readonly ReachableTable[]) => readonly FieldDescriptor[],
  template: string,
  column_visibility: ColumnVisibility | undefined,
): RelationsLignes {
  const keys = useQueryKeys();
  const locale = useLocale();
  // Without natures the query does not run and the types stay empty. The order is applied in
  // `select`, on the way out, so the shared cached answer is not tied to one resource; the
  // callback is memoized so that it does not run again at each render.
  const applicabilite = useQuery({
    ...relation_types_query(keys, natures),
    enabled: natures.length > 0,
    select: useCallback((types: RelationApplicableType[]) => order_relation_types(resource, types), [resource]),
  });
  const types: readonly RelationApplicableType[] = applicabilite.data ?? NONE;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels follow the language
  const tables = useMemo(() => relation_tables_for_types(types), [types, locale]);
  const descriptors = useMemo(() => build_descriptors(tables), [build_descriptors, tables]);
  const catalogue = useMemo(() => {
    // In the catalogue by relation type, a table column gives way to the type columns, unless it
    // has an association source for this resource and no chips function. Columns that are not tied
    // to a target table stay.
    const is_kept = ({ key, dynamicOptionsFor }: FieldDescriptor) =>
      table_of_relation_key(key) === undefined || (association_source(resource, key) !== null && !dynamicOptionsFor);
    const par_type_relation = [...descriptors.filter(is_kept), ...relation_type_descriptors(types)];
    return { par_type_entite: descriptors, par_type_relation };
  }, [descriptors, resource, types]);

  const is_table = template === 'table';
  const [row_ids, set_row_ids] = useState<readonly string[]>(NONE);
  // Outside the table template the reported rows are dropped, so that no read runs for them. State
  // is set during the render, which makes React start over at once; the length check keeps this
  // from looping.
  if (!is_table && row_ids.length > 0) set_row_ids(NONE);
  // An equal list keeps the held array, so a view that reports the same rows again causes no new
  // render. A different one is copied, so later changes to the caller's array have no effect.
  const onPageRowsChange = useCallback(
    (reported: readonly string[]) => set_row_ids((held) => (same_list(held, reported) ? held : [...reported])),
    [],
  );

  // Only a visible column that draws chips from its row needs data. Hiding a column takes its
  // table out of the read.
  const tables_to_read = tables.flatMap(({ id }) => {
    const column = descriptors.find(({ key }) => key === relation_table_key(id));
    return column?.dynamicOptionsFor && is_column_visible(column, column_visibility) ? id : [];
  });
  const { lecture, read, notice } = useRowRelations(resource, row_ids, tables_to_read);

  // There is one place for a notice, and a failure to read the types takes it before anything
  // about the rows.
  const types_failed = is_table && applicabilite.isError;
  return {
    applicabilite,
    tables,
    lecture,
    relations: read.relations,
    cellules_incompletes: read.cellules_incompletes,
    descriptors,
    catalogue,
    onPageRowsChange,
    avertissement: types_failed ? failure('core.relation_rows.types_failed', applicabilite.refetch) : notice,
  };
}

/** The main read of the rows, completed by the further reads that the user asks for when it leaves rows out. */
function useRowRelations(resource: string, row_ids: readonly string[], tables: readonly string[]) {
  const keys = useQueryKeys();
  const active = row_ids.length > 0 && tables.length > 0;
  const query = relation_rows_query(keys, resource, row_ids, tables);
  // Here and in `placeholderData`, the code relies on the layout of the key: company first,
  // resource third.
  const [company_id] = query.queryKey;
  const lecture = useQuery({
    ...query,
    enabled: active,
    // Keeps the previous answer on screen while other rows load, but only for the same company and
    // resource. Otherwise relations of another company could show for a moment.
    placeholderData: (previous, previous_query) => {
      const [previous_company, , previous_resource] = previous_query?.queryKey ?? [];
      return active && previous_company === company_id && previous_resource === resource ? previous : undefined;
    },
  });
  const main = lecture.data ?? NOTHING_READ;

  // Compared as text, because two keys with equal content need not be the same array.
  const read_key = JSON.stringify(query.queryKey);
  const [further, set_further] = useState<{ read_key: string; batches: readonly (readonly string[])[] }>();
  // Further batches belong to one main read and are dropped when its key changes. The next line
  // already ignores them in this same pass.
  if (further && further.read_key !== read_key) set_further(undefined);
  const batches: readonly (readonly string[])[] = further?.read_key === read_key ? further.batches : NONE;

  // As queries under the main key, further reads are aborted when the rows change and refreshed after a decision.
  const { read, reading, failed } = useQueries({
    queries: batches.map((batch, index) => ({
      queryKey: [...query.queryKey, 'suite', index, batch],
      // Reads just the ids of its batch. With `gcTime: 0` the answer leaves the cache once unused,
      // and with `retry: false` a failure shows at once and the user decides whether to retry.
      queryFn: ({ signal }: { signal: AbortSignal }) => read_relation_rows(resource, batch, tables, signal),
      staleTime: query.staleTime,
      gcTime: 0,
      retry: false,
    })),
    combine: useCallback(
      (results: UseQueryResult<RelationsRead>[]) => {
        const { error, refetch } = results.find(({ isError }) => isError) ?? {};
        // The answers are folded in batch order, because each batch was cut from what the ones
        // before it left missing. A batch without data yet is skipped, so its rows still count as
        // unread.
        return {
          read: results.reduce(
            (so_far, { data }, index) => (data ? with_further_read(so_far, batches[index] ?? NONE, data) : so_far),
            main,
          ),
          reading: results.some(({ isPending }) => isPending),
          failed: error && refetch ? { error, refetch } : undefined,
        };
      },
      [main, batches],
    ),
  });

  // The first case that applies wins: a failed main read, then a failed further read, then the
  // gaps. Placeholder data gives no notice, since its gaps would be those of the earlier rows.
  function notice(): ReactElement | undefined {
    if (!active || lecture.isPlaceholderData) return undefined;
    if (lecture.isError) return failure('core.relation_rows.load_failed', lecture.refetch);
    if (failed) {
      // `||` also replaces an empty message, so the error never shows without text.
      const message = error_user_message(failed.error) || describe_message('core.relation_rows.load_failed');
      return createElement(ErrorState, { message, retry: failed.refetch });
    }
    const { lignes_non_lues: unread, cellules_incompletes } = read;
    if (unread.length === 0 && cellules_incompletes.length === 0) return undefined;
    return createElement(RelationLimitsNotice, {
      unreadRows: unread.length,
      hasIncompleteCells: cellules_incompletes.length > 0,
      reading,
      // Each press adds one batch with the first rows still missing, up to the maximum per
      // request. Appending keeps the earlier batches at their index, hence under the same query
      // keys, so they are not read again. `read_key` ties the batches to the present main read.
      onReadMore: () => set_further({ read_key, batches: [...batches, unread.slice(0, RELATIONS_READ_ROWS_MAX)] }),
    });
  }

  return { lecture, read, notice: notice() };
}

function failure(key: TextKey, retry: () => void): ReactElement {
  return createElement(ErrorState, { message: describe_message(key), retry });
}
