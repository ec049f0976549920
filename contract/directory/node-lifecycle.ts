/*
 * Defines the request and response schemas for trashing, restoring and purging a directory node,
 * and binds each pair to its path through define_call. Every exported schema shares its name with
 * the type inferred from it, so editing a schema also changes the type that callers compile
 * against.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import { ENTERED_DATE, UUID } from '#contract/kit/text-patterns.ts';

export const NodeTrashRequest = closed(() => ({
  noeud_id: UUID,
  cascade: z.boolean().default(false),
  /** The end date given to the record's relations. */
  date_fin: ENTERED_DATE.optional(),
}));
/**
 * z.infer gives the parsed type: cascade is a required boolean here, although a sender may omit it
 * and get false.
 */
export type NodeTrashRequest = z.infer<typeof NodeTrashRequest>;

export const NodeTrashResponse = stripping(() => ({
  noeud_id: UUID,
  deleted_at: z.string(),
  /** The number of relations ended. */
  aretes_arretees: COUNT,
}));
export type NodeTrashResponse = z.infer<typeof NodeTrashResponse>;

export const NODE_TRASH_CALL = define_call({
  path: 'entites/corbeille',
  request: NodeTrashRequest,
  response: NodeTrashResponse,
});

export const NodeRestoreRequest = closed(() => ({ noeud_id: UUID }));
export type NodeRestoreRequest = z.infer<typeof NodeRestoreRequest>;

export const NodeRestoreResponse = stripping(() => ({
  noeud_id: UUID,
  /** The number of relations that remain ended. */
  aretes_restees_arretees: COUNT,
}));
export type NodeRestoreResponse = z.infer<typeof NodeRestoreResponse>;

export const NODE_RESTORE_CALL = define_call({
  path: 'entites/restaurer',
  request: NodeRestoreRequest,
  response: NodeRestoreResponse,
});

/**
 * Only noeud_id is required to parse. The schema doesn't compare confirmation with noeud_id.
 */
export const NodePurgeRequest = closed(() => ({
  noeud_id: UUID,
  motif: trimmed_text(10, 500).optional(),
  confirmation: UUID.optional(),
}));
export type NodePurgeRequest = z.infer<typeof NodePurgeRequest>;

/**
 * purge has no false form, so a response can't use this shape to report a purge that didn't
 * happen.
 */
export const NodePurgeResponse = stripping(() => ({
  purge: z.literal(true),
  nature: z.string(),
  /** Purged before the end of the retention period. */
  anticipee: z.boolean(),
  /** The neighbouring nodes removed with it. */
  voisins_ramasses: COUNT,
}));
export type NodePurgeResponse = z.infer<typeof NodePurgeResponse>;

export const NODE_PURGE_CALL = define_call({
  path: 'entites/purger',
  request: NodePurgeRequest,
  response: NodePurgeResponse,
});
