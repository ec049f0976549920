import type { QueryClient, QueryKey } from '@tanstack/react-query';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';

/** What a proposal is about. */
export type ProposalSubject = 'relation' | 'classification' | 'entity' | 'vocabulary';

const SHOWN_BY: Record<ProposalSubject, (keys: QueryKeys) => QueryKey[]> = {
  // The sorts and filters of relation columns are cached apart from the chips.
  relation: (keys) => [keys.relations.root, keys.relations.colonne_root, keys.graphRoot],
  classification: (keys) => [
    keys.documents.root,
    keys.documentMetaRoot,
    keys.documentViewRoot,
    keys.searchFacets,
    keys.graphRoot,
    ...Object.values(keys.recordClassification),
  ],
  entity: (keys) => [keys.generatedRowsRoot, ...SHOWN_BY.relation(keys)],
  vocabulary: (keys) => [
    keys.tagMergeQueue.root,
    keys.valeursClassification.root,
    keys.taxonomieUsage('tag'),
    keys.documentsParEtiquetteRoot,
    keys.uiViewsRoot,
    ...SHOWN_BY.classification(keys),
  ],
};

/**
 * A proposal can be decided in the queue, on a sheet or in a table, and all of them may be open. Reads again wherever
 * it shows, and resolves once the records are read, without waiting for the queue.
 */
export async function refresh_after_decision(client: QueryClient, keys: QueryKeys, ...subjects: ProposalSubject[]) {
  void client.invalidateQueries({ queryKey: keys.approvals });
  await Promise.all(subjects.map((subject) => refresh_shown(client, keys, subject)));
}

/** Reads again wherever relations, or another subject, show. */
export async function refresh_shown(client: QueryClient, keys: QueryKeys, subject: ProposalSubject) {
  await Promise.all(SHOWN_BY[subject](keys).map((queryKey) => client.invalidateQueries({ queryKey })));
}
