/*
 * Pins or unpins a view for the member, whether it is a saved view (UUID) or a built-in one
 * (system id). The form of the id picks the column that holds it, and that column then drives the
 * write, its conflict rule and the count. Unpinning a saved view returns early; the other cases
 * upsert a row and then compare the number of pins with the maximum for that source.
 */
import { z } from 'zod';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { SYSTEM_VIEW_ID_PATTERN } from '#contract/workspace/journal-and-menu.ts';
import { PINS_PER_SOURCE_MAX } from '#contract/workspace/saved-views.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { ACCEPTED, has_action_id, read_view, VIEW_ACTION, ViewActionRequest } from './view-action.ts';

/** Bounded like the ids in the list of pins: one invalid pin would make the whole list unreadable. */
const SYSTEM_VIEW_ID = text({ max: 120, pattern: SYSTEM_VIEW_ID_PATTERN });

/**
 * Unpinning a saved view deletes its pin. For a built-in view both states are stored, because some are pinned by
 * default.
 */
export const pin_view = define_operation({
  ...VIEW_ACTION,
  when: has_action_id('view-pin'),
  request: ViewActionRequest.extend({
    object_id: z.union([UUID, SYSTEM_VIEW_ID]),
    action_id: z.literal('view-pin'),
    pinned: z.boolean(),
  }),
  action: 'settings.view.pin',
}).run(async ({ request: { object_id, pinned }, identity, tx }) => {
  // The request accepts only the two forms of id, so whatever is not a UUID is a system id.
  // `column` goes into SQL text below and must remain one of these two literals.
  const [source, column] = UUID.safeParse(object_id).success
    ? (['saved', 'view_id'] as const)
    : (['system', 'system_view_id'] as const);

  // The view is not looked up here, so unpinning one that is already unpinned, or no longer
  // exists, is accepted as well.
  if (source === 'saved' && !pinned) {
    await tx.run('delete from ui_view_pins where view_id = $1', [object_id]);
    return ACCEPTED;
  }
  // Called for its refusal alone: a saved view that the member cannot read must not get a pin.
  if (source === 'saved') await read_view(tx, object_id);
  await tx.run(
    `insert into ui_view_pins (company_id, user_id, ${column}, pinned) values ($1, $2, $3, $4)
     on conflict (company_id, user_id, ${column}) do update set pinned = excluded.pinned`,
    [identity.company_id, identity.user_id, object_id, pinned],
  );
  // Counting after the write includes the new pin, while pinning the same view again adds no row.
  // With a maximum of 10, an eleventh row gives 11 > 10 and is refused; the throw has to roll back
  // the insert with the transaction. The cast matters because `count(*)` is a bigint, which
  // Postgres drivers commonly return as a string.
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
