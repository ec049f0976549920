/*
 * Builds the menu of a saved view and the matching read actions from one table of actions. The
 * `effect` of each row decides its capability, its flags and whether it is also declared as a read
 * action.
 */
import type { ObjectMenuDeclaration, ObjectMenuItem, ReadAction } from '../../types/module-entry.ts';
import { read_action } from '../declare-actions.ts';
import { DOCUMENT_VIEWS } from '../documentation/document-views.ts';

/**
 * `write` and `destroy` both count as writing; `destroy` also marks the item as destructive.
 */
type ViewAction = { id: string; code: string; effect: 'none' | 'write' | 'destroy' };

const VIEW_ACTIONS: readonly ViewAction[] = [
  { id: 'view-export', code: 'settings.view.export', effect: 'none' },
  { id: 'view-rename', code: 'settings.view.rename', effect: 'write' },
  { id: 'view-delete', code: 'settings.view.delete', effect: 'destroy' },
  { id: 'view-pin', code: 'settings.view.pin', effect: 'write' },
  { id: 'view-apply', code: 'settings.view.apply', effect: 'none' },
  { id: 'view-save', code: 'settings.view.save', effect: 'write' },
  { id: 'view-density', code: 'settings.view.set_density', effect: 'none' },
  { id: 'view-dates', code: 'settings.view.set_dates', effect: 'none' },
  { id: 'view-table', code: 'settings.view.set_table', effect: 'none' },
  { id: 'view-icons', code: 'settings.view.set_icons', effect: 'none' },
  { id: 'view-graph', code: 'settings.view.open_graph', effect: 'none' },
  { id: 'view-columns', code: 'settings.view.choose_column', effect: 'none' },
];

/** The capability of every action that doesn't change the stored view; the others each have their own. */
const PASSING_CAPABILITY = 'settings.view.menu_action';

/**
 * `view-delete` has the effect `destroy`, so its capability is its own code and both flags are
 * true. `view-export` has `none`, so it gets the shared capability and both flags are false.
 */
export const VIEW_MENU: ObjectMenuDeclaration = {
  kind: 'view',
  slot: 'shell.action_menu@1',
  system_view_ids: DOCUMENT_VIEWS.map(({ slug }) => `system:documents:${slug}`),
  menu_actions: VIEW_ACTIONS.map(
    ({ id, code, effect }): ObjectMenuItem => ({
      id,
      capability: effect === 'none' ? PASSING_CAPABILITY : code,
      action_code: code,
      write: effect !== 'none',
      destructive: effect === 'destroy',
      agent_invocable: false,
    }),
  ),
};

/**
 * Uses the same test as the menu, so an action whose effect changes to `write` leaves this list
 * and gets its own capability there.
 */
export const VIEW_READ_ACTIONS: readonly ReadAction[] = VIEW_ACTIONS.filter(({ effect }) => effect === 'none').map(
  ({ code }) =>
    read_action(
      code,
      'saved_view',
      { mode: 'input', path: 'object_id', served_path: 'accepted' },
      { capability: PASSING_CAPABILITY },
    ),
);
