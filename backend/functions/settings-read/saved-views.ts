/*
 * Reads saved views and pins for a member. The request's projection only picks one of the fixed
 * queries in READS; the resource kind and the row cap are bound as parameters.
 */
import {
  PINS_PER_SOURCE_MAX,
  SAVED_VIEW_PINS_CALL,
  SAVED_VIEWS_CALL,
  type SavedViewsRequest,
  type ViewPin,
} from '#contract/workspace/saved-views.ts';
import { define_operation } from '../../http/operation.ts';

/**
 * Rows beyond the cap are cut without notice: `list` then keeps the oldest views, the other two
 * projections the most recently updated.
 */
const VIEWS_MAX = 1000;

/**
 * The type demands a query for each projection of the contract. All of them must take the same
 * parameters in the same order, the resource kind and then the cap, because the caller binds both
 * blindly.
 */
const READS: Record<SavedViewsRequest['projection'], string> = {
  /** The firm's views and the member's own; nobody sees those of others. */
  list: `select id, name, scope, config, author_id, created_at, updated_at from ui_views
    where resource_kind = $1 order by created_at, id limit $2`,
  personal: `select id, name, scope, config, author_id, created_at, updated_at from ui_views
    where resource_kind = $1 and scope = 'perso' order by updated_at desc, id limit $2`,
  id: `select id from ui_views where resource_kind = $1 and scope = 'perso' order by updated_at desc, id limit $2`,
};

export const saved_views = define_operation({
  ...SAVED_VIEWS_CALL,
  rights: 'member',
  action: 'saved_views_read',
}).run(({ request: { projection, resource_kind }, tx }) =>
  tx.rows<{ id: string }>(READS[projection], [resource_kind, VIEWS_MAX]),
);

/** The member's pins of every kind of view. */
export const saved_view_pins = define_operation({
  ...SAVED_VIEW_PINS_CALL,
  rights: 'member',
  action: 'saved_view_pins_read',
}).run(({ tx }) =>
  tx.rows<ViewPin>('select view_id, system_view_id, pinned from ui_view_pins order by created_at, id limit $1', [
    PINS_PER_SOURCE_MAX.saved + PINS_PER_SOURCE_MAX.system,
  ]),
);
