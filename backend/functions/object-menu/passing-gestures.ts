/*
 * Builds, when the module loads, one operation for each menu action that writes nothing. Each
 * accepts only its own `action_id` and carries that action's code, and its handler changes no
 * data.
 */
import { z } from 'zod';
import { UUID } from '#contract/kit/text-patterns.ts';
import { VIEW_MENU } from '#renderer/manifest/modules/settings/view-menu.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { ACCEPTED, is_gesture, read_view, VIEW_GESTURE, ViewGestureRequest } from './view-gesture.ts';

/** Gestures that leave the stored view as it is: the journal keeps that they were made. */
export const PASSING_GESTURES: Operation[] = VIEW_MENU.menu_actions
  .filter(({ write }) => !write)
  .map(({ id, action_code }) =>
    define_operation({
      ...VIEW_GESTURE,
      when: is_gesture(id),
      request: ViewGestureRequest.extend({ action_id: z.literal(id) }),
      action: action_code,
    }).run(async ({ request: { object_id }, tx }) => {
      // Only a UUID can name a stored view, so other ids are accepted without a lookup. The view
      // that is read is not used.
      if (UUID.safeParse(object_id).success) await read_view(tx, object_id);
      return ACCEPTED;
    }),
  );
