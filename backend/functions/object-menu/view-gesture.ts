import { ObjectMenuActionRequest, ObjectMenuActionResponse } from '#contract/workspace/journal-and-menu.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

/** All gestures on views come to one address; the contract of each says what it needs. */
export const VIEW_GESTURE = {
  path: 'object-menu/view-menu-action',
  response: ObjectMenuActionResponse,
  rights: 'member',
} as const;

export const ViewGestureRequest = ObjectMenuActionRequest.extend({
  kind: ObjectMenuActionRequest.shape.kind.extract(['view']),
});

export const ACCEPTED = { accepted: true } as const;

/** Stands for the view in a request that creates one. */
export const NEW_VIEW = 'system:view:create';

export const is_gesture = (id: string) => (body: object) => Reflect.get(body, 'action_id') === id;

export type SavedView = { id: string; scope: 'tenant' | 'perso'; resource_kind: string };

/** Personal views of others don't exist for the member. */
export async function read_view(tx: FirmTransaction, id: string): Promise<SavedView> {
  const view = await tx.row<SavedView>('select id, scope, resource_kind from ui_views where id = $1', [id]);
  if (!view) throw refuse('not_found', 'Cette vue n’existe plus.');
  return view;
}
