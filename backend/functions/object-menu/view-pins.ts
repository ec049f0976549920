import { z } from 'zod';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { SYSTEM_VIEW_ID_PATTERN } from '#contract/workspace/journal-and-menu.ts';
import { PINS_PER_SOURCE_MAX } from '#contract/workspace/saved-views.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { ACCEPTED, is_gesture, read_view, VIEW_GESTURE, ViewGestureRequest } from './view-gesture.ts';

/** A pin that the list of pins couldn't hold would hide all others. */
const SYSTEM_VIEW_ID = text({ max: 120, pattern: SYSTEM_VIEW_ID_PATTERN });

/**
 * A saved view is pinned or has no pin. Of a view that the application brings along the member's wish is kept either
 * way, because some are pinned by default.
 */
export const pin_view = define_operation({
  ...VIEW_GESTURE,
  when: is_gesture('view-pin'),
  request: ViewGestureRequest.extend({
    object_id: z.union([UUID, SYSTEM_VIEW_ID]),
    action_id: z.literal('view-pin'),
    pinned: z.boolean(),
  }),
  action: 'settings.view.pin',
}).run(async ({ request: { object_id, pinned }, identity, tx }) => {
  const [source, column] = UUID.safeParse(object_id).success
    ? (['saved', 'view_id'] as const)
    : (['system', 'system_view_id'] as const);

  if (source === 'saved' && !pinned) {
    await tx.run('delete from ui_view_pins where view_id = $1', [object_id]);
    return ACCEPTED;
  }
  if (source === 'saved') await read_view(tx, object_id);
  await tx.run(
    `insert into ui_view_pins (company_id, user_id, ${column}, pinned) values ($1, $2, $3, $4)
     on conflict (company_id, user_id, ${column}) do update set pinned = excluded.pinned`,
    [identity.company_id, identity.user_id, object_id, pinned],
  );
  const count = `select count(*)::integer as known from ui_view_pins where ${column} is not null`;
  const pins = await tx.row<{ known: number }>(count);
  if (pins && pins.known > PINS_PER_SOURCE_MAX[source]) {
    throw refuse(
      'refus_metier',
      `Vous avez déjà ${PINS_PER_SOURCE_MAX[source]} vues épinglées. Détachez-en une d’abord.`,
    );
  }
  return ACCEPTED;
});
