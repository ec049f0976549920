import { ObjectMenuActionRequest } from '#contract/workspace/journal-and-menu.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { VIEW_GESTURE } from './view-gesture.ts';

/** What no menu declares is refused; that it was asked stays in the journal. */
export const unknown_view_gesture = define_operation({
  ...VIEW_GESTURE,
  request: ObjectMenuActionRequest,
})
  .prepare(({ request: { object_id, action_id }, transact }) =>
    transact((tx) => journaliser(tx, 'settings.view.invalid_action', { object_id, action_id })),
  )
  .run(async () => {
    throw refuse('forbidden', 'Cette action n’est pas proposée pour cette vue.');
  });
