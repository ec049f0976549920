import { z } from 'zod';
import { UUID } from '#contract/kit/text-patterns.ts';
import { VIEW_MENU } from '#renderer/manifest/modules/settings/view-menu.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { ACCEPTED, has_action_id, read_view, VIEW_ACTION, ViewActionRequest } from './view-action.ts';

/** Menu actions that do not change the stored view: they are only written to the audit log. */
export const AUDIT_ONLY_ACTIONS: Operation[] = VIEW_MENU.menu_actions
  .filter(({ write }) => !write)
  .map(({ id, action_code }) =>
    define_operation({
      ...VIEW_ACTION,
      when: has_action_id(id),
      request: ViewActionRequest.extend({ action_id: z.literal(id) }),
      action: action_code,
    }).run(async ({ request: { object_id }, tx }) => {
      if (UUID.safeParse(object_id).success) await read_view(tx, object_id);
      return ACCEPTED;
    }),
  );
