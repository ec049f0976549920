import { useEffect } from 'react';
import { auth_sign_out } from '#renderer/app/backend/auth.ts';
import { useRecordPanelTabId } from './tab-context.ts';
import { tab_view_key } from './tab-ids.ts';
import type { ShellState, WorkspaceTab } from './types.ts';

/** One entry for each editor and form with unsaved input: a tab may hold several. */
const EDITS = new Set<{ tab_id: string }>();

/** Marks the enclosing tab while it holds unsaved input. The window then asks before it closes or reloads. */
export function useMarkTabEdited(has_unsaved_input: boolean): void {
  const tab_id = useRecordPanelTabId();
  useEffect(() => {
    if (!has_unsaved_input || tab_id === null) return;
    const ask = (event: BeforeUnloadEvent) => event.preventDefault();
    const edit = { tab_id };
    EDITS.add(edit);
    window.addEventListener('beforeunload', ask);
    return () => {
      EDITS.delete(edit);
      window.removeEventListener('beforeunload', ask);
    };
  }, [has_unsaved_input, tab_id]);
}

/** Opening something in place of such a tab would lose what was typed: it gets a tab of its own. */
export const is_tab_edited = (tab_id: string) => [...EDITS].some((edit) => edit.tab_id === tab_id);

export const has_edited_tabs = () => EDITS.size > 0;

/** The person has agreed to lose the unsaved text of every tab. */
export const give_up_edits = () => EDITS.clear();

/** Asks for the password. The screens wait meanwhile, with what was typed in them. */
export function sign_in_again(): void {
  const screens = { tab_id: '' };
  EDITS.add(screens);
  auth_sign_out()
    .catch((error: unknown) => console.error('Sign out failed', error))
    .finally(() => EDITS.delete(screens));
}

/** Whether a change of state unmounts an edited view: its tab closes, shows something else or moves to the other pane. */
export function loses_edits(before: ShellState, after: ShellState): boolean {
  const loses = (tabs: readonly WorkspaceTab[], next: readonly WorkspaceTab[]) =>
    tabs.some(
      (tab) =>
        is_tab_edited(tab.id) && !next.some((kept) => kept.id === tab.id && tab_view_key(kept) === tab_view_key(tab)),
    );
  return loses(before.tabs, after.tabs) || loses(before.secondary.tabs, after.secondary.tabs);
}
