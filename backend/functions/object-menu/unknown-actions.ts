import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { VIEW_ACTION } from './view-action.ts';

/** Refuses an action that no menu declares, and writes the attempt to the audit log. */
export const unknown_view_action = define_operation({
  ...VIEW_ACTION,
})
  .prepare(({ request: { object_id, action_id }, transact }) =>
    transact((tx) => journaliser(tx, 'settings.view.invalid_action', { object_id, action_id })),
  )
  .run(async () => {
    throw refuse('forbidden', 'Cette action n’est pas proposée pour cette vue.');
  });
