/*
 * Declares the operations that change relations: adding one, approving or refusing some, and
 * undoing a refusal. They are open to members and only pass the request's data and the transaction
 * on, so the rules about relations belong in the processing functions.
 */
import {
  RELATION_APPROVE_CALL,
  RELATION_POSE_CALL,
  RELATION_REFUSE_CALL,
  UNDO_RECEIPT_CALL,
} from '#contract/directory/relation-writes.ts';
import { define_operation } from '../../http/operation.ts';
import { undo_refusal } from '../../processing/refusal-receipts.ts';
import { approve_relations, refuse_relations } from '../../processing/relations/decide-relations.ts';
import { pose_relation } from '../../processing/relations/pose-relation.ts';

/**
 * Passes the whole request on, where the others pick out ids.
 */
export const pose = define_operation({
  ...RELATION_POSE_CALL,
  rights: 'member',
  action: 'relations.poser',
}).run(({ request, tx }) => pose_relation(tx, request));

/**
 * Takes a list, so that several relations are decided in one transaction.
 */
export const approve = define_operation({
  ...RELATION_APPROVE_CALL,
  rights: 'member',
  action: 'relations.approuver',
}).run(({ request, tx }) => approve_relations(tx, request.relation_ids));

/**
 * Takes the same list of ids as `approve`.
 */
export const refuse_proposed = define_operation({
  ...RELATION_REFUSE_CALL,
  rights: 'member',
  action: 'relations.refuser',
}).run(({ request, tx }) => refuse_relations(tx, request.relation_ids));

/** Also for refused classification values. */
export const undo = define_operation({
  ...UNDO_RECEIPT_CALL,
  rights: 'member',
  action: 'refusal.undo',
}).run(({ request, tx }) => undo_refusal(tx, request.recu_id));
