import type { Operation } from '../../http/operation.ts';
import { PASSING_GESTURES } from './passing-gestures.ts';
import { SAVED_VIEW_CHANGES } from './saved-view-changes.ts';
import { archive_thread, open_thread, rename_thread } from './threads.ts';
import { unknown_view_gesture } from './unknown-gestures.ts';
import { pin_view } from './view-pins.ts';

/** What no other operation takes is left to the last one of its address. */
export const OBJECT_MENU: Operation[] = [
  ...SAVED_VIEW_CHANGES,
  pin_view,
  ...PASSING_GESTURES,
  unknown_view_gesture,
  open_thread,
  rename_thread,
  archive_thread,
];
