/*
 * Reads relation types and relation rows from the back end, and merges partial answers into one.
 * The two query builders pair a cache key with a freshness and a read function, ready for the
 * query library. An answer may leave rows out and name them in `lignes_non_lues`; a caller can
 * read those again and fold the new answer into the first.
 */
import {
  RELATIONS_READ_ROWS_MAX,
  type RelationApplicableType,
  type RelationRow,
} from '#contract/directory/relation-reads.ts';
import { runs_of } from '#contract/kit/lists.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { relations_applicabilite, relations_lire } from '#renderer/app/clients/relations.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { IncompleteCell } from './relation-cells.ts';

export type RelationsRead = {
  relations: readonly RelationRow[];
  cellules_incompletes: readonly IncompleteCell[];
  /**
   * The ids of rows that the answer leaves out, from which a further read can start.
   */
  lignes_non_lues: readonly string[];
  tronque: boolean;
};

type ReadContext = { signal: AbortSignal };

/** The relation types of some natures, in both directions. Shared by all resources, so it applies no order of theirs. */
export const relation_types_query = (keys: QueryKeys, natures: readonly string[]) => ({
  queryKey: keys.relations.applicabilite(natures, 'les_deux'),
  staleTime: QUERY_FRESHNESS.referentiel,
  queryFn: async ({ signal }: ReadContext): Promise<RelationApplicableType[]> => {
    // One request per distinct nature, all at the same time. A type that applies to two natures is
    // returned twice, as nothing is merged here, and one failed request fails the whole read.
    const reads = distinct_sorted(natures).map(async (nature) =>
      value_or_throw(await relations_applicabilite(nature, signal, 'les_deux')),
    );
    return (await Promise.all(reads)).flatMap(({ types }) => types);
  },
});

export const relation_rows_query = (
  keys: QueryKeys,
  resource: string,
  row_ids: readonly string[],
  tables: readonly string[],
) => ({
  queryKey: keys.relations.lignes(resource, row_ids, tables, 'les_deux'),
  staleTime: QUERY_FRESHNESS.liste,
  // The same set of rows gives the same batches, whatever order the ids came in and however often
  // one is repeated.
  queryFn: ({ signal }: ReadContext) => read_relation_rows(resource, distinct_sorted(row_ids), tables, signal),
});

/** Reads the rows in batches, one after the other. */
export async function read_relation_rows(
  ressource: string,
  row_ids: readonly string[],
  tables: readonly string[],
  signal: AbortSignal,
): Promise<RelationsRead> {
  const answers: RelationsRead[] = [];
  for (const ligne_ids of runs_of(row_ids, RELATIONS_READ_ROWS_MAX)) {
    // Checked before each batch, so that no new request starts once the query is aborted. Throwing
    // here also discards the batches already read.
    signal.throwIfAborted();
    const request = { ressource, ligne_ids, tables: [...tables], sens: 'les_deux' as const };
    answers.push(value_or_throw(await relations_lire(request, signal)));
  }
  // One truncated batch marks the whole read as truncated. Without any row ids the lists are empty
  // and `tronque` is false.
  return {
    relations: answers.flatMap(({ relations }) => relations),
    cellules_incompletes: answers.flatMap(({ cellules_incompletes }) => cellules_incompletes),
    lignes_non_lues: [...new Set(answers.flatMap(({ lignes_non_lues }) => lignes_non_lues))],
    tronque: answers.some(({ tronque }) => tronque),
  };
}

/** Adds the answer to a further read of the rows `sent`. Rows that are no longer missing are not taken twice. */
export function with_further_read(read: RelationsRead, sent: readonly string[], answer: RelationsRead): RelationsRead {
  // Say a, b and c are missing, a and b are sent, and the answer leaves b out again. The first
  // filter keeps c, the second adds b back, and the rows still missing are c and b.
  const missing = new Set(read.lignes_non_lues);
  const was_missing = ({ ligne_id }: { ligne_id: string }) => missing.has(ligne_id);
  return {
    relations: [...read.relations, ...answer.relations.filter(was_missing)],
    cellules_incompletes: [...read.cellules_incompletes, ...answer.cellules_incompletes.filter(was_missing)],
    lignes_non_lues: [
      ...read.lignes_non_lues.filter((id) => !sent.includes(id)),
      ...answer.lignes_non_lues.filter((id) => missing.has(id)),
    ],
    tronque: read.tronque || answer.tronque,
  };
}

function distinct_sorted(texts: readonly string[]): string[] {
  return [...new Set(texts)].sort();
}
