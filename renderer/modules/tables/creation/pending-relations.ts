import { useMemo, useState } from 'react';
import { capability_error_text, error_text } from '#renderer/app/errors/capability-error.ts';
import type {
  RelationAddCandidate,
  RelationAddOption,
  RelationAddRequest,
  RelationRemovalResult,
  RelationWriteResult,
} from '#renderer/core/records/relations/relation-add-state.ts';
import { pose_relation } from '#renderer/core/records/relations/relation-writes.ts';
import { describe_message, translate } from '#renderer/i18n/translate.ts';

/** A relation chosen before its record exists. `sens` is seen from the new record. */
export type PendingRelation = Pick<RelationAddOption, 'type_code' | 'sens'> & {
  table: string;
  target_noeud_id: string;
  candidat: RelationAddCandidate;
};

export type FailedRelation = { relation: PendingRelation; message: string };

export function pending_relation_key({ table, target_noeud_id, type_code, sens }: PendingRelation): string {
  return [table, target_noeud_id, type_code, sens].join(':');
}

/** Keeps the relations chosen in a creation form. Nothing is sent before `write_pending_relations`. */
export function usePendingRelations() {
  const [relations, set_relations] = useState<readonly PendingRelation[]>([]);
  const selection = useMemo(() => relations.map(as_candidate), [relations]);

  function ecrire({ table, candidat, option }: Omit<RelationAddRequest, 'ligne_noeud_id'>): RelationWriteResult {
    const target_noeud_id = candidat.noeud_id?.trim();
    if (!target_noeud_id) return { ok: false, message: describe_message('core.relation_draft.no_node') };
    const { type_code, sens } = option;
    // Both directions of a type have the same code: only the chosen option gives the chip its label.
    const added = { table, type_code, sens, target_noeud_id, candidat: { ...candidat, options: [option] } };
    const is_added = (relation: PendingRelation) => pending_relation_key(relation) === pending_relation_key(added);
    set_relations((held) => (held.some(is_added) ? held : [...held, added]));
    return { ok: true, deja_posee: relations.some(is_added) };
  }

  function retirer({ id }: Pick<RelationAddCandidate, 'id'>): RelationRemovalResult {
    set_relations((held) => held.filter((relation) => pending_relation_key(relation) !== id));
    return { ok: true };
  }

  return { relations, selection, ecrire, retirer, vider: () => set_relations([]) };
}

function as_candidate(relation: PendingRelation): RelationAddCandidate {
  return { ...relation.candidat, id: pending_relation_key(relation) };
}

/** Writes the relations one after the other and returns those that failed. */
export async function write_pending_relations(
  noeud_id: string,
  relations: readonly PendingRelation[],
): Promise<FailedRelation[]> {
  const failed: FailedRelation[] = [];
  for (const relation of relations) {
    try {
      const result = await pose_relation(noeud_id, relation.target_noeud_id, relation);
      if (!result.ok) failed.push({ relation, message: capability_error_text(result.error) });
    } catch (error) {
      const message = error_text(error) || translate('generated.creation.relation_failed');
      failed.push({ relation, message });
    }
  }
  return failed;
}
