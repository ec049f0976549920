import type { Operation } from '../../http/operation.ts';
import { AUDIT_ONLY_ACTIONS } from './audit-only-actions.ts';
import { SAVED_VIEW_CHANGES } from './saved-view-changes.ts';
import { archive_thread, open_thread, rename_thread } from './threads.ts';
import { unknown_view_action } from './unknown-actions.ts';
import { pin_view } from './view-pins.ts';

/** The last operation of a path receives the bodies that no other one accepts. */
export const OBJECT_MENU: Operation[] = [
  ...SAVED_VIEW_CHANGES,
  pin_view,
  ...AUDIT_ONLY_ACTIONS,
  unknown_view_action,
  open_thread,
  rename_thread,
  archive_thread,
];
