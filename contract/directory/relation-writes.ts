import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { ENTERED_DATE, TRIMMED_TYPE_CODE, UUID } from '#contract/kit/text-patterns.ts';
import { RELATION_STATUSES } from './relation-reads.ts';

/** Maximum number of relations per approval or refusal. */
export const RELATIONS_DECISION_BATCH_MAX = 100;

/** Set by hand, extracted from a document, inferred, imported, or found in open data. Entities have the same ones. */
export const RELATION_PROVENANCES = ['manuelle', 'extraite', 'inferee', 'importee', 'enrichie'] as const;

export const RelationPoseRequest = closed(() => ({
  type_code: TRIMMED_TYPE_CODE,
  source_noeud_id: UUID,
  target_noeud_id: UUID,
  date_debut: ENTERED_DATE.optional(),
}));
export type RelationPoseRequest = z.infer<typeof RelationPoseRequest>;

export const RelationPoseResponse = stripping(() => ({
  relation_id: UUID,
  provenance: z.enum(RELATION_PROVENANCES),
  /** The relation already existed. */
  deja_posee: z.boolean().default(false),
  status: z.enum(RELATION_STATUSES),
}));
export type RelationPoseResponse = z.infer<typeof RelationPoseResponse>;

export const RELATION_POSE_CALL = define_call({
  path: 'relations/poser',
  request: RelationPoseRequest,
  response: RelationPoseResponse,
});

/** The limit applies before duplicates are removed. */
const DECIDED_IDS = z
  .array(UUID)
  .min(1)
  .max(RELATIONS_DECISION_BATCH_MAX)
  .overwrite((ids) => [...new Set(ids)]);

export const RelationApproveRequest = closed(() => ({ relation_ids: DECIDED_IDS }));
export type RelationApproveRequest = z.infer<typeof RelationApproveRequest>;

/** Each id is counted once: decided now, approved before, or not found. */
export const RelationApproveResponse = closed(() => ({
  approuvees: COUNT,
  deja_approuvees: COUNT,
  introuvables: COUNT,
}));
export type RelationApproveResponse = z.infer<typeof RelationApproveResponse>;

export const RELATION_APPROVE_CALL = define_call({
  path: 'relations/approuver',
  request: RelationApproveRequest,
  response: RelationApproveResponse,
});

export const RelationRefuseRequest = closed(() => ({ relation_ids: DECIDED_IDS }));
export type RelationRefuseRequest = z.infer<typeof RelationRefuseRequest>;

export const RelationRefuseResponse = closed(() => ({
  refusees: COUNT,
  deja_approuvees: COUNT,
  introuvables: COUNT,
  /** The receipt with which the refusal can be undone. */
  recu_id: UUID,
}));
export type RelationRefuseResponse = z.infer<typeof RelationRefuseResponse>;

export const RELATION_REFUSE_CALL = define_call({
  path: 'relations/refuser',
  request: RelationRefuseRequest,
  response: RelationRefuseResponse,
});

/** Undoes a refusal of relations or of classification values. */
export const UndoReceiptRequest = closed(() => ({ recu_id: UUID }));
export type UndoReceiptRequest = z.infer<typeof UndoReceiptRequest>;

export const UndoReceiptResponse = closed(() => ({
  domain: z.enum(['relations', 'classification']),
  restaurees: z.int().min(1),
}));
export type UndoReceiptResponse = z.infer<typeof UndoReceiptResponse>;

export const UNDO_RECEIPT_CALL = define_call({
  path: 'relations/annuler',
  request: UndoReceiptRequest,
  response: UndoReceiptResponse,
});
