import { ObjectMenuActionRequest, VIEW_MENU_CALL } from '#contract/workspace/journal-and-menu.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

/** All menu actions on views share one path; each operation narrows the request to what it needs. */
export const VIEW_ACTION = {
  ...VIEW_MENU_CALL,
  rights: 'member',
} as const;

export const ViewActionRequest = ObjectMenuActionRequest.extend({
  kind: ObjectMenuActionRequest.shape.kind.extract(['view']),
});

export const ACCEPTED = { accepted: true } as const;

/** The `object_id` of a request that creates a view. */
export const NEW_VIEW = 'system:view:create';

export const has_action_id = (id: string) => (body: object) => Reflect.get(body, 'action_id') === id;

export type SavedView = {
  id: string;
  scope: 'tenant' | 'perso';
  resource_kind: string;
  name: string;
  config: object;
};

/** Throws "not found" for another member's personal view too. */
export async function read_view(tx: FirmTransaction, id: string): Promise<SavedView> {
  const view = await tx.row<SavedView>('select id, scope, resource_kind, name, config from ui_views where id = $1', [
    id,
  ]);
  if (!view) throw refuse('not_found', 'Cette vue n’existe plus.');
  return view;
}
