import type { QueryClient } from '@tanstack/react-query';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { relations_poser } from '#renderer/app/clients/relations.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { refresh_shown } from './decision-refresh.ts';
import type { RelationAddOption, RelationWriteResult } from './relation-add-state.ts';

/** The type of a relation, and its direction as seen from the record to which it is added. */
type RelationKind = Pick<RelationAddOption, 'type_code' | 'sens'>;

export function pose_relation(node_id: string, other_id: string, { type_code, sens }: RelationKind) {
  const [source_noeud_id, target_noeud_id] = sens === 'sortant' ? [node_id, other_id] : [other_id, node_id];
  return relations_poser({ type_code, source_noeud_id, target_noeud_id });
}

/** Adds a relation to a record that is on screen, and reads again wherever relations show. */
export async function add_relation(
  client: QueryClient,
  keys: QueryKeys,
  node_id: string,
  other_id: string,
  kind: RelationKind,
): Promise<RelationWriteResult> {
  const answer = await pose_relation(node_id, other_id, kind);
  if (!answer.ok) return { ok: false, message: new CapabilityError(answer.error) };
  void refresh_shown(client, keys, 'relation');
  return { ok: true, deja_posee: answer.value.deja_posee };
}
