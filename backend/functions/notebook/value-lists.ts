/*
 * Creates the firm's own value lists and adds values to them. Both operations derive a code from
 * the label and the codes already taken, and return a preview with the quota before anything is
 * written. They then let `corrected_row` deal with a repeated request, and only a really new
 * record is checked against the quota, inserted and audited.
 */
import { choice_form } from '#contract/kit/letter-forms.ts';
import {
  NOTEBOOK_ADD_LIST_VALUE_CALL,
  NOTEBOOK_CREATE_VALUE_LIST_CALL,
  type NotebookListValue,
  type NotebookValueList,
} from '#contract/notebook/schema.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { corrected_row, creation_id } from '../../http/repeated-creation.ts';
import { list_code } from './codes.ts';
import { check_quota, count_rows, LIMITS } from './limits.ts';
import { audit_change, begin_change, PROVENANCE_COLUMNS, provenance_values } from './own-schema.ts';

/** Two lists may share a label. Their codes differ, also from the platform's, whose lists are read by code. */
export const create_value_list = define_operation({
  ...NOTEBOOK_CREATE_VALUE_LIST_CALL,
  rights: 'member',
}).run(async ({ request, identity, headers, tx }) => {
  const action = 'notebook.create_value_list';
  await begin_change(tx, action);
  const { label } = request;
  // An empty description is stored as null, so that there is one way to have none.
  const description = request.description || null;
  // Reads the codes of all lists, while the quota below counts only those that belong to a firm:
  // the platform's lists take up codes but no places.
  const codes = await tx.rows<{ code: string }>('select code from lists_referentiels');
  const code = list_code(
    label,
    codes.map((list) => list.code),
  );
  const value_lists_used = await count_rows(tx, 'lists_referentiels where company_id is not null');
  if (request.preview) {
    const quota = { value_lists_used, value_lists_limit: LIMITS.value_lists };
    return { status: 'preview', value_list: { code, label, description }, quota };
  }
  const id = creation_id({ identity, headers });
  const returning = `id, code, label, description, ${PROVENANCE_COLUMNS}`;
  const texts = { label, description };
  const corrected = await corrected_row<NotebookValueList>(tx, 'lists_referentiels', id, texts, returning);
  // A repeated request ends here, before the quota, because it adds no list.
  if (corrected) return { status: 'created', value_list: corrected };
  check_quota('value_lists', value_lists_used);
  const value_list = await tx.insert<NotebookValueList>(
    'lists_referentiels',
    { id, code, ...texts, ...provenance_values(tx, request.source) },
    { returning },
  );
  await audit_change(tx, action, { value_list_id: value_list.id });
  return { status: 'created', value_list };
});

/**
 * What a new value is compared with: labels for duplicates, codes for a free code, and `ordre` for
 * its place at the end.
 */
type KnownValue = { code: string; label: string; ordre: number };

export const add_list_value = define_operation({
  ...NOTEBOOK_ADD_LIST_VALUE_CALL,
  rights: 'member',
}).run(async ({ request, identity, headers, tx }) => {
  const action = 'notebook.add_list_value';
  await begin_change(tx, action);
  const { value_list_id, label } = request;
  const description = request.description || null;
  // A list of the platform has no `company_id`, so it gets the same answer as one that does not
  // exist.
  const list = await tx.row('select id from lists_referentiels where id = $1 and company_id is not null', [
    value_list_id,
  ]);
  if (!list) throw refuse('not_found', 'Cette liste de valeurs n’existe pas parmi celles du cabinet.');

  const id = creation_id({ identity, headers });
  // The value that this same request may have made already is left out. Otherwise a repeat would
  // be refused as a duplicate of itself, and would count itself in the quota and the position.
  const values = await tx.rows<KnownValue>(
    'select code, label, ordre from lists_valeurs where referentiel_id = $1 and id <> $2',
    [value_list_id, id],
  );
  // Labels are compared by their `choice_form`, not letter by letter as typed.
  if (values.some((value) => choice_form(value.label) === choice_form(label))) {
    throw refuse('LIST_VALUE_EXISTS', `La liste contient déjà la valeur « ${label} ».`);
  }
  const code = list_code(
    label,
    values.map((value) => value.code),
  );
  // One after the highest place, without filling gaps: 0, 1 and 4 give 5. The -1 makes the first
  // value of an empty list 0.
  const position = Math.max(-1, ...values.map(({ ordre }) => ordre)) + 1;
  if (request.preview) {
    const quota = { values_used: values.length, values_limit: LIMITS.values_per_list };
    return { status: 'preview', value: { value_list_id, code, label, description, position }, quota };
  }
  const returning =
    'id, referentiel_id as value_list_id, code, label, description, ordre as position, actif as is_active';
  const texts = { label, description };
  const corrected = await corrected_row<NotebookListValue>(tx, 'lists_valeurs', id, texts, returning);
  if (corrected) return { status: 'created', value: corrected };
  check_quota('values_per_list', values.length);
  const value = await tx.insert<NotebookListValue>(
    'lists_valeurs',
    { id, referentiel_id: value_list_id, code, ...texts, ordre: position },
    { returning },
  );
  await audit_change(tx, action, { value_list_id, value_id: value.id });
  return { status: 'created', value };
});
