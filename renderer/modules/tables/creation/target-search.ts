import { relations_cibles_table, type TableTargetsRequest } from '#renderer/app/clients/relations.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { ENTITY_SEARCH_LIMIT } from '#renderer/core/entities/entity-search.ts';
import type { RelationAddSearchResult } from '#renderer/core/records/relations/relation-add-state.ts';
import { relation_candidate, relation_search_degradation_message } from '../columns/relation-adder.ts';

/** The entities of one table that a record, saved or not, can be related to. */
export async function search_table_targets(
  request: TableTargetsRequest,
  signal: AbortSignal,
): Promise<RelationAddSearchResult> {
  const terme = request.terme.trim();
  const result = await relations_cibles_table({ ...request, terme, limite: ENTITY_SEARCH_LIMIT }, signal);
  if (!result.ok) throw new CapabilityError(result.error);
  const { cibles, tronque, degradations, ligne } = result.value;
  return {
    candidats: cibles.map(relation_candidate),
    tronque,
    degradations: degradations.flatMap((code) => relation_search_degradation_message(code) ?? []),
    ligne_noeud_id: ligne.noeud_id,
    bandeau: null,
  };
}
