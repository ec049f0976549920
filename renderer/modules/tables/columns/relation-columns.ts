/*
 * Lets relation columns be sorted and filtered by answers from the back end instead of by values
 * in the loaded rows. The sorts and filters of the view become criteria, each criterion up to the
 * cap becomes a query, and the answers are indexed by criterion key. Every relation descriptor
 * then receives a reader that looks up its criterion in that index for sort keys, matches and
 * state. Criteria that are over the cap or not ready are reported in a notice next to the
 * descriptors.
 */
import { type UseQueryResult, useQueries, useQueryClient } from '@tanstack/react-query';
import { createElement, type ReactElement, useMemo, useState } from 'react';
import type { RelationColumnResponse } from '#contract/directory/relation-reads.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useStableByJson } from '#renderer/core/records/slots/stable-json.ts';
import type {
  DelegatedReader,
  FieldDescriptor,
  FilterOperator,
  FilterTree,
  ReaderState,
  Row,
  SortSpec,
} from '#renderer/core/views/model/types.ts';
import type { translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { type RelationColumnSearch, relation_column_search } from './relation-column-search.ts';
import {
  delegated_table,
  one_at_a_time,
  type RelationColumnCriterion,
  relation_column_criterion,
  relation_column_query,
  relation_criterion_key,
  sort_criterion,
  view_relation_criteria,
} from './relation-criteria.ts';
import { RelationCriteriaNotices } from './relation-criteria-notices.tsx';

/** The most criteria that one table has the back end compute. */
export const RELATION_COLUMN_READS_MAX = 6;

const OPERATORS: readonly FilterOperator[] = ['contains', 'is_linked_to', 'is_empty', 'is_not_empty'];

export type RelationCriterionState = ReaderState;

export type RelationColumnInputs = {
  /** The id of the table that shows the columns. */
  ressource: string;
  descriptors: readonly FieldDescriptor[];
  sorts: readonly SortSpec[];
  filterTree: FilterTree;
  /** Should keep its identity: a new function sorts and filters all rows again. */
  identifiant(row: Row): string;
};

type Read = Pick<UseQueryResult<RelationColumnResponse>, 'data' | 'error' | 'refetch'>;

type Answer = {
  state: RelationCriterionState;
  /** The rows that answer the criterion, with their sort position. Only in the state "pret". */
  ranks?: ReadonlyMap<string, number>;
  target_label?: string | null;
};

/**
 * Defined outside the hook so that `combine` keeps its identity between renders. Only these three
 * fields are passed on, so a change in fetch status alone does not have to rebuild the answers.
 */
const essentials = (reads: Read[]): Read[] => reads.map(({ data, error, refetch }) => ({ data, error, refetch }));

/** Makes the relation columns sortable and filterable over the whole table, by asking the back end. */
export function useRelationColumnReads(inputs: RelationColumnInputs): {
  descriptors: readonly FieldDescriptor[];
  avertissement: ReactElement | null;
} {
  const { ressource, descriptors, sorts, filterTree, identifiant } = inputs;
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  // The criteria are built anew at each render; keeping the previous array while its JSON is equal
  // keeps the memos below valid.
  const criteria = useStableByJson(view_relation_criteria(descriptors, sorts, filterTree));

  // Each read scans the firm's relations, so they run in turn and leave the back end free in between.
  const [in_turn] = useState(one_at_a_time);
  const reads = useQueries({
    queries: criteria.slice(0, RELATION_COLUMN_READS_MAX).map((criterion) => {
      const query = relation_column_query(keys, ressource, criterion);
      const queryFn = ({ signal }: { signal: AbortSignal }) => in_turn(() => query.queryFn({ signal }));
      return { ...query, queryFn };
    }),
    combine: essentials,
  });
  // Criteria over the cap are included too. With 8 criteria, indexes 6 and 7 have no read and get
  // the state "partiel" instead of seeming to be still calculating.
  const answers = useMemo(
    () => new Map(criteria.map((criterion, index) => [relation_criterion_key(criterion), answer_of(reads[index], t)])),
    [criteria, reads, t],
  );

  // One search per table outlives the rebuilding of the descriptors. Otherwise each new answer
  // would discard the remembered labels and the controller that cancels the previous search.
  const search_of = useMemo(() => {
    const searches = new Map<string, RelationColumnSearch>();
    return (table: string) => {
      const search = searches.get(table) ?? relation_column_search(client, keys, ressource, table);
      searches.set(table, search);
      return search;
    };
  }, [client, keys, ressource]);

  const completed = useMemo(() => {
    // Used when a condition gives no criterion or its answer is not in the map yet. It has no
    // ranks, so the reader reports a calculation and does not treat the rows as non-matching.
    const unasked: Answer = { state: calculating(t) };
    const answer = (criterion: RelationColumnCriterion | null) =>
      (criterion && answers.get(relation_criterion_key(criterion))) ?? unasked;
    return descriptors.map((descriptor) => {
      const table = delegated_table(descriptor);
      if (table === undefined) return descriptor;
      const lectureGlobale = column_reader(table, answer, identifiant, search_of(table));
      return { ...descriptor, sortable: true, filterable: true, videsEnDernier: true, lectureGlobale };
    });
  }, [descriptors, answers, identifiant, search_of, t]);

  // With 8 criteria and a cap of 6 this is 2. Those two appear in the notice only as this count,
  // because `unready` stops at the cap.
  const overCap = Math.max(0, criteria.length - RELATION_COLUMN_READS_MAX);
  const unready = [...answers]
    .slice(0, RELATION_COLUMN_READS_MAX)
    .flatMap(([key, { state }]) => (state.statut === 'pret' ? [] : [[key, state] as const]));
  const has_notice = overCap > 0 || unready.length > 0;
  return {
    descriptors: completed,
    avertissement: has_notice ? createElement(RelationCriteriaNotices, { overCap, unready }) : null,
  };
}

function calculating(t: typeof translate): RelationCriterionState {
  return { statut: 'calcul', message: t('core.relation_column.calculating') };
}

/** A criterion without a read is over the cap. */
function answer_of(read: Read | undefined, t: typeof translate): Answer {
  if (!read) return { state: { statut: 'partiel', message: t('core.relation_column.limit_reached') } };
  const { data, error, refetch } = read;
  // The error is tested before the data, since a failed refetch can leave older data in place.
  if (error) return { state: { statut: 'echec', message: error.message, reessayer: () => void refetch() } };
  if (!data || data.operation === 'valeurs') return { state: calculating(t) };
  const target_label = data.operation === 'lie_a' ? data.cible?.libelle : undefined;
  // A truncated list gets no ranks: rows cut from it would look like rows that do not match. The
  // target's name is still valid and is kept.
  if (data.tronque) {
    return { state: { statut: 'partiel', message: t('core.relation_column.partial_result') }, target_label };
  }
  const positions = data.operation === 'tri' ? data.rangs : [];
  // Sort answers pair each row with the rank at the same index: rows `a, b, c` with ranks `0, 1,
  // 1` leave b and c tied. For other operations the position is 0 and only the presence of the row
  // counts.
  const ranks = new Map(data.lignes.map((id, index) => [id, positions[index] ?? 0]));
  return { state: { statut: 'pret' }, ranks, target_label };
}

function column_reader(
  table: string,
  answer: (criterion: RelationColumnCriterion | null) => Answer,
  id_of: (row: Row) => string,
  { source, labels }: RelationColumnSearch,
): DelegatedReader {
  const order = answer(sort_criterion(table));
  return {
    operateurs: OPERATORS,
    // Undefined means that there is no usable order yet; null means that the order is known and
    // this row has no place in it.
    cleDeTri: (row) => order.ranks && (order.ranks.get(id_of(row)) ?? null),
    correspond(row, condition) {
      const { ranks } = answer(relation_column_criterion(table, condition));
      // Undefined without ranks. Otherwise presence in the answer is a match, except for
      // `is_empty`, where it is reversed: a listed row gives `true !== true`, so false, and an
      // unlisted row gives true.
      return ranks && ranks.has(id_of(row)) !== (condition.operator === 'is_empty');
    },
    etat: (request) =>
      (request.type === 'tri' ? order : answer(relation_column_criterion(table, request.condition))).state,
    entites: {
      source,
      // The name from a filter's own answer comes first, then one remembered from a search. Asking
      // for a label starts no read.
      libelle: (id) => answer({ table, operation: 'lie_a', valeur: id }).target_label ?? labels.get(id) ?? null,
    },
  };
}
