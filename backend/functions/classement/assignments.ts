/*
 * Changes which categories and tags a resource bears, and settles proposed assignments. Operations
 * on a resource first resolve it with `require_resource`, then prepare the values and leave the
 * writing to the shared classification functions. Approval and refusal take assignment ids instead
 * and pass them straight on.
 */
import {
  ASSIGNMENT_APPROVE_CALL,
  ASSIGNMENT_REFUSE_CALL,
  CLASSIFICATION_ASSIGN_CALL,
  CLASSIFICATION_REPLACE_CALL,
  CLASSIFICATION_RETIRE_CALL,
} from '#contract/classification/assignments.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_value } from '../../http/replaced-value.ts';
import {
  add_values,
  find_values,
  read_labels,
  remove_values,
  replace_values,
} from '../../processing/classification/assignments.ts';
import { approve_assignment, refuse_assignments } from '../../processing/classification/decisions.ts';
import { distinct_labels } from '../../processing/classification/find-values.ts';
import { require_resource } from '../../processing/classification/resources.ts';
import type { VocabularyValue } from '../../processing/classification/vocabularies.ts';

/** An omitted or null vocabulary is left unchanged. */
const replace = define_operation({
  ...CLASSIFICATION_REPLACE_CALL,
  rights: 'member',
  action: 'classement.remplacer',
}).run(async ({ request: { categories, etiquettes, ...ids }, headers, tx }) => {
  const resource = await require_resource(tx, ids);
  // Reads only the vocabularies that the request replaces, so that somebody else's change to the
  // tags does not block a change to the categories.
  const replaced = [
    ...(categories ? await read_labels(tx, 'categories', resource) : []),
    ...(etiquettes ? await read_labels(tx, 'etiquettes', resource) : []),
  ];
  // Must come before the first write, as it compares what the caller saw with what is still
  // stored. Sorting makes the order of the labels irrelevant.
  await check_replaced_value(headers, replaced.toSorted());
  let kept = 0;
  // An empty list is truthy and therefore does replace the values, by none.
  if (categories) kept += await replace_values(tx, resource, 'categories', categories);
  if (etiquettes) kept += await replace_values(tx, resource, 'etiquettes', etiquettes);
  return { ...ids, valeurs_conservees_sans_approbation: kept };
});

const assign = define_operation({
  ...CLASSIFICATION_ASSIGN_CALL,
  rights: 'member',
  action: 'classement.assigner',
}).run(async ({ request: { ressource, classement, categories = [], etiquettes = [] }, tx }) => {
  const resource = await require_resource(tx, ressource);
  // A category comes either with an id or with a label. Ids are looked up directly, while labels
  // join the tags in the search by label.
  const ids = categories.flatMap((category) => ('id' in category ? [category.id] : []));
  const labels = categories.flatMap((category) => ('label' in category ? [category.label] : []));
  const values = [
    ...(await categories_by_id(tx, ids)),
    ...(await find_values(tx, classement, distinct_labels([...labels, ...etiquettes]))),
  ];
  // The same category may be given once by id and once by label. Keying by id leaves one entry, so
  // it is added once.
  const distinct = [...new Map(values.map((value) => [value.id, value])).values()];
  // The answer names the resource under its own column, as that differs by kind of resource.
  return { [resource.column]: resource.id, classement, ...(await add_values(tx, resource, classement, distinct)) };
});

/**
 * Refuses the whole request if one id is unknown, rather than silently leaving it out. Repeated
 * ids count once: `[a, a, b]` needs two rows. An empty list passes.
 */
async function categories_by_id(tx: FirmTransaction, ids: readonly string[]): Promise<VocabularyValue[]> {
  const found = await tx.rows<VocabularyValue>('select id, label from taxonomie_categories where id = any ($1)', [ids]);
  if (found.length === new Set(ids).size) return found;
  throw refuse('not_found', 'Une de ces catégories n’existe plus.');
}

const retire = define_operation({
  ...CLASSIFICATION_RETIRE_CALL,
  rights: 'member',
  action: 'classement.retirer',
}).run(async ({ request: { ressource, classement, valeur_ids }, tx }) => {
  const resource = await require_resource(tx, ressource);
  const removed = await remove_values(tx, resource, classement, valeur_ids);
  // The ids and their number come from what `remove_values` returned, not from the request.
  return { [resource.column]: resource.id, classement, valeur_ids: removed, nombre: removed.length };
});

const approve = define_operation({
  ...ASSIGNMENT_APPROVE_CALL,
  rights: 'member',
  action: 'classement.approuver',
}).run(({ request, tx }) => approve_assignment(tx, request.classement, request.assignation_id));

/**
 * Not called `refuse`, because that name belongs to the imported function that builds errors.
 */
const refuse_proposed = define_operation({
  ...ASSIGNMENT_REFUSE_CALL,
  rights: 'member',
  action: 'classification.reject',
}).run(({ request, tx }) => refuse_assignments(tx, request.classement, request.assignation_ids));

export const ASSIGNMENTS: Operation[] = [replace, assign, retire, approve, refuse_proposed];
