import { auth_sign_out } from '#renderer/app/backend/auth.ts';
import { hold_input, type UnsavedState, unsaved_input } from '#renderer/ui/unsaved-input.ts';
import { active_tab } from './pane-tab-reducer.ts';
import { tab_view_key } from './tab-ids.ts';
import type { PaneTabs, ShellState } from './types.ts';

/** The places of unsaved input beside the tabs. */
export const SETTINGS_PLACE = 'settings';
export const INSPECTOR_PLACE = 'inspector';

/** Opening something in place of such a tab would lose what was typed: it gets a tab of its own. */
export const is_tab_edited = (tab_id: string) => unsaved_input(tab_id) !== null;

/** Asks for the password. The screens wait meanwhile, with what was typed in them. */
export function sign_in_again(): void {
  const release = hold_input({ place: null, read: () => 'typed' });
  auth_sign_out()
    .catch((error: unknown) => console.error('Sign out failed', error))
    .finally(release);
}

/**
 * The unsaved input that a change of state unmounts: a tab closes, shows something else or moves to the other pane, or the
 * settings close or show another section.
 */
export function lost_input(before: ShellState, after: ShellState): UnsavedState {
  const left = [...left_tabs(before, after), ...left_tabs(before.secondary, after.secondary)];
  if (before.settingsOpen && !(after.settingsOpen && after.settingsSection === before.settingsSection)) {
    left.push(SETTINGS_PLACE);
  }
  const states = left.map((place) => unsaved_input(place));
  // The inspector's fields save when they are left. Only what was refused there would be lost with the shown screen.
  const is_refusal_lost = shown_view(before) !== shown_view(after) && unsaved_input(INSPECTOR_PLACE) === 'typed';
  if (is_refusal_lost || states.includes('typed')) return 'typed';
  return states.includes('saving') ? 'saving' : null;
}

const left_tabs = ({ tabs }: PaneTabs, next: PaneTabs) =>
  tabs
    .filter((tab) => !next.tabs.some((kept) => kept.id === tab.id && tab_view_key(kept) === tab_view_key(tab)))
    .map(({ id }) => id);

/** The inspector belongs to it. */
function shown_view(state: ShellState): string | undefined {
  const tab = active_tab(state.focusedPane === 'secondary' ? state.secondary : state);
  return tab && `${tab.id} ${tab_view_key(tab)}`;
}
