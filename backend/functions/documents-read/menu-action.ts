import { MENU_ACTION_CALL } from '#contract/workspace/journal-and-menu.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** Checks that the table's menu declares the action and writes it to the audit log; the page then carries it out. */
export const menu_action = define_operation({
  ...MENU_ACTION_CALL,
  rights: 'member',
  action: 'documentation.menu_action',
}).run(async ({ request: { table_id, action_id, document_id }, tx }) => {
  const menu = MANIFEST_TABLES.find(({ id }) => id === table_id)?.menu_actions ?? [];
  if (!menu.some(({ id }) => id === action_id)) {
    throw refuse('forbidden', 'Cette action n’est pas proposée pour cette table.');
  }
  if (document_id && !(await tx.row('select from documents where id = $1', [document_id]))) {
    throw refuse('not_found', 'Ce document n’existe plus.');
  }
  return { accepted: true };
});
