import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useReducer, useRef } from 'react';
import { store_appearance } from './appearance.ts';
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

/** Holds the workspace state of the window. Views reach it through the hooks of `shell-accessors.ts`. */
export function ShellProvider({ children }: { children: ReactNode }) {
  const [state, dispatch] = useReducer(shell_reducer, undefined, init_shell_state);
  const actions = useMemo(() => make_shell_actions(dispatch), []);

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
    </ShellActionsContext>
  );
}
