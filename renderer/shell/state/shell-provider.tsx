import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { store_appearance } from './appearance.ts';
import { lost_input } from './edited-tabs.ts';
import { make_shell_actions } from './shell-actions.ts';
import {
  AppearanceContext,
  OpenRequestsContext,
  PanelsContext,
  ReadWorkspaceSplitContext,
  SearchPaletteContext,
  ShellActionsContext,
  WorkspaceSplitContext,
  WorkspaceTabsContext,
} from './shell-contexts.ts';
import { init_shell_state, shell_reducer } from './shell-reducer.ts';
import type { ShellAction } from './types.ts';
import { UnsavedEditsDialog } from './unsaved-edits-dialog.tsx';

/** How long the last values of a tab may take to be saved before its closing is asked about. */
const SAVING_PATIENCE_MS = 2000;
const LOOK_INTERVAL_MS = 50;

/**
 * The reducer's state. An action that would lose unsaved text is held until the user has answered. What is only on its way
 * to the back end is waited for: the action goes on by itself, unless the value is refused or takes long.
 */
function useGuardedState() {
  const [state, set_state] = useState(init_shell_state);
  const [held, set_held] = useState<readonly ShellAction[]>([]);
  const [asks, set_asks] = useState(false);
  // Ahead of `state` between an action and the next render, so that each action is judged on what it really changes.
  const latest = useRef(state);

  const dispatch = useCallback((action: ShellAction, is_confirmed = false) => {
    const next = shell_reducer(latest.current, action);
    if (!is_confirmed && lost_input(latest.current, next)) return set_held((earlier) => [...earlier, action]);
    latest.current = next;
    set_state(next);
  }, []);

  const go_on = useCallback(() => {
    for (const action of held) dispatch(action, true);
    set_held([]);
  }, [held, dispatch]);

  useEffect(() => {
    if (held.length === 0) return set_asks(false);
    const since = performance.now();
    function look() {
      const lost = lost_input(latest.current, held.reduce(shell_reducer, latest.current));
      if (!lost) go_on();
      else if (lost === 'typed' || performance.now() - since > SAVING_PATIENCE_MS) set_asks(true);
    }
    look();
    const timer = setInterval(look, LOOK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [held, go_on]);

  return { state, dispatch, question: { open: asks, onKeep: () => set_held([]), onDiscard: go_on } };
}

/** Holds the workspace state of the window. Views reach it through the hooks of `shell-accessors.ts`. */
export function ShellProvider({ children }: { children: ReactNode }) {
  const { state, dispatch, question } = useGuardedState();
  const actions = useMemo(() => make_shell_actions(dispatch), [dispatch]);

  const { tabs, activeTabId, split, focusedPane, secondary } = state;
  const primary = useMemo(() => ({ tabs, activeTabId }), [tabs, activeTabId]);
  const panes = useMemo(() => ({ split, focusedPane, primary, secondary }), [split, focusedPane, primary, secondary]);
  const committed_panes = useRef(panes);
  useLayoutEffect(() => {
    committed_panes.current = panes;
  }, [panes]);
  const read_panes = useCallback(() => committed_panes.current, []);

  const { explorerVisible, inspectorVisible, explorerDrawerOpen, inspectorDrawerOpen } = state;
  const panels = useMemo(
    () => ({ explorerVisible, inspectorVisible, explorerDrawerOpen, inspectorDrawerOpen }),
    [explorerVisible, inspectorVisible, explorerDrawerOpen, inspectorDrawerOpen],
  );

  const { paletteMode, searchOpen, searchQuery, settingsOpen, settingsSection, settingsTarget } = state;
  const search_palette = useMemo(
    () => ({ paletteMode, searchOpen, searchQuery, settingsOpen, settingsSection, settingsTarget }),
    [paletteMode, searchOpen, searchQuery, settingsOpen, settingsSection, settingsTarget],
  );

  const { openDocRequest, openRecordRequest, appearance } = state;
  const requests = useMemo(() => ({ openDocRequest, openRecordRequest }), [openDocRequest, openRecordRequest]);
  useEffect(() => store_appearance(appearance), [appearance]);

  return (
    <ShellActionsContext value={actions}>
      <WorkspaceTabsContext value={panes[focusedPane]}>
        <WorkspaceSplitContext value={panes}>
          <ReadWorkspaceSplitContext value={read_panes}>
            <PanelsContext value={panels}>
              <SearchPaletteContext value={search_palette}>
                <OpenRequestsContext value={requests}>
                  <AppearanceContext value={appearance}>{children}</AppearanceContext>
                </OpenRequestsContext>
              </SearchPaletteContext>
            </PanelsContext>
          </ReadWorkspaceSplitContext>
        </WorkspaceSplitContext>
      </WorkspaceTabsContext>
      <UnsavedEditsDialog {...question} />
    </ShellActionsContext>
  );
}
