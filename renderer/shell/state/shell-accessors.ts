/*
 * Gives views their access to the shell's state and actions, which the provider publishes in
 * several contexts. Most hooks go through `useRequired`, which throws outside the provider; those
 * at the end return a default or null there instead. Hooks that join state with actions memoise
 * the joined object, so it keeps its identity until a part that it is made of changes. Reading a
 * context subscribes the caller to the whole value of it, even where the hook returns a single
 * field.
 */
import { type Context, useContext, useMemo } from 'react';
import { type Appearance, DEFAULT_APPEARANCE } from './appearance.ts';
import type { ShellActions } from './shell-actions.ts';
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
import type { OpenDocumentRequest, OpenRecordRequest, SearchQuery, WorkspaceSplit } from './types.ts';

/**
 * Null is the default value of these contexts and so means that no provider encloses the caller.
 * `accessor` is the name of the public hook, so the error points at the call that has to move.
 */
function useRequired<T>(context: Context<T | null>, accessor: string): T {
  const value = useContext(context);
  if (value === null) throw new Error(`${accessor} doit être utilisé à l'intérieur de <ShellProvider>.`);
  return value;
}

/** Never causes a redraw: prefer it wherever a view only acts. */
export function useShellActions(): ShellActions {
  return useRequired(ShellActionsContext, 'useShellActions');
}

/** The tabs of the focused pane. The actions reach a tab in either pane. */
export function useWorkspaceTabs() {
  // Read before the actions, so that an error outside the provider names this hook and not
  // `useShellActions`.
  const pane = useRequired(WorkspaceTabsContext, 'useWorkspaceTabs');
  const actions = useShellActions();
  return useMemo(
    () => ({
      ...pane,
      openTab: actions.openTab,
      openTabInPlace: actions.openTabInPlace,
      closeTab: actions.closeTab,
      activateTab: actions.activateTab,
      setTabContent: actions.setTabContent,
      navigateTabContent: actions.navigateTabContent,
      renameTab: actions.renameTab,
      tabBack: actions.tabBack,
      tabForward: actions.tabForward,
    }),
    [pane, actions],
  );
}

/**
 * Both panes with the split and the focus, whereas `useWorkspaceTabs` follows the focused pane
 * alone.
 */
export function useWorkspaceSplit() {
  const panes = useRequired(WorkspaceSplitContext, 'useWorkspaceSplit');
  const { toggleSplit, focusPane } = useShellActions();
  return useMemo(() => ({ ...panes, toggleSplit, focusPane }), [panes, toggleSplit, focusPane]);
}

/**
 * The returned function keeps its identity and subscribes to nothing, which makes it fit for the
 * dependencies of a callback. Call it in an event handler: during a render it still gives the
 * panes of the previous commit.
 */
export function useReadWorkspaceSplit(): () => WorkspaceSplit {
  return useRequired(ReadWorkspaceSplitContext, 'useReadWorkspaceSplit');
}

/**
 * The flags and the functions that change them. The drawers have flags of their own, apart from
 * the visibility of the explorer and the inspector.
 */
export function usePanels() {
  const flags = useRequired(PanelsContext, 'usePanels');
  const actions = useShellActions();
  return useMemo(
    () => ({
      ...flags,
      toggleExplorer: actions.toggleExplorer,
      toggleInspector: actions.toggleInspector,
      setExplorerVisible: actions.setExplorerVisible,
      setInspectorVisible: actions.setInspectorVisible,
      toggleExplorerDrawer: actions.toggleExplorerDrawer,
      toggleInspectorDrawer: actions.toggleInspectorDrawer,
      setExplorerDrawerOpen: actions.setExplorerDrawerOpen,
      setInspectorDrawerOpen: actions.setInspectorDrawerOpen,
    }),
    [flags, actions],
  );
}

/**
 * The state spread here also holds the settings fields, as the palette, the search and the
 * settings share one context.
 */
export function useSearchPalette() {
  const state = useRequired(SearchPaletteContext, 'useSearchPalette');
  const actions = useShellActions();
  return useMemo(() => {
    const { openPalette, closePalette, openSearch, setSearchOpen, submitSearch } = actions;
    return { ...state, openPalette, closePalette, openSearch, setSearchOpen, submitSearch };
  }, [state, actions]);
}

/**
 * Shares its context with the palette, so a change of the search query redraws the caller too. The
 * memo lists the settings fields one by one, and the returned object therefore stays the same
 * through such a change.
 */
export function useSettingsOverlay() {
  const { settingsOpen, settingsSection, settingsTarget } = useRequired(SearchPaletteContext, 'useSettingsOverlay');
  const { openSettings, closeSettings } = useShellActions();
  return useMemo(
    () => ({ settingsOpen, settingsSection, settingsTarget, openSettings, closeSettings }),
    [settingsOpen, settingsSection, settingsTarget, openSettings, closeSettings],
  );
}

/**
 * Redraws with the whole palette context, not just when the query changes.
 */
export function useSearchQuery(): SearchQuery {
  return useRequired(SearchPaletteContext, 'useSearchQuery').searchQuery;
}

/**
 * Null when no request is held. Document and record requests share one context, so a change of
 * either redraws the callers of both hooks.
 */
export function useOpenDocRequest(): OpenDocumentRequest | null {
  return useRequired(OpenRequestsContext, 'useOpenDocRequest').openDocRequest;
}

export function useOpenRecordRequest(): OpenRecordRequest | null {
  return useRequired(OpenRequestsContext, 'useOpenRecordRequest').openRecordRequest;
}

export type AppearanceAccess = { appearance: Appearance; setAppearance: ShellActions['setAppearance'] };

/**
 * `setAppearance` takes a partial appearance: a caller passes just the settings that it changes.
 */
export function useAppearance(): AppearanceAccess {
  const appearance = useRequired(AppearanceContext, 'useAppearance');
  const { setAppearance } = useShellActions();
  return useMemo(() => ({ appearance, setAppearance }), [appearance, setAppearance]);
}

// The hooks below also work outside the provider.

export function useAppearanceOrDefaults(): Appearance {
  return useContext(AppearanceContext) ?? DEFAULT_APPEARANCE;
}

/**
 * Needs both the value and its setter, so a caller that gets an object can read and change the
 * appearance without further checks.
 */
export function useAppearanceOrNull(): AppearanceAccess | null {
  const appearance = useContext(AppearanceContext);
  const setAppearance = useContext(ShellActionsContext)?.setAppearance;
  return useMemo(
    () => (appearance && setAppearance ? { appearance, setAppearance } : null),
    [appearance, setAppearance],
  );
}

/**
 * The caller must handle null, which means that there is no tab to retitle.
 */
export function useRetitleTabContent(): ShellActions['retitleTabContent'] | null {
  return useContext(ShellActionsContext)?.retitleTabContent ?? null;
}

/**
 * Null outside the provider, where a view can leave out its link to the record.
 */
export function useRequestOpenRecord(): ShellActions['requestOpenRecord'] | null {
  return useContext(ShellActionsContext)?.requestOpenRecord ?? null;
}
