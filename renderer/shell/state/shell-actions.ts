/*
 * Turns calls from views into action objects for the shell's reducer. Each function builds one
 * action and passes it to the `dispatch` it was made with; none reads or keeps state, so what a
 * call changes is decided in the reducer. The type of the whole set is inferred from the factory,
 * so adding a function here is enough to make it known to the hooks.
 */
import type { Appearance } from './appearance.ts';
import type {
  PaletteMode,
  PaneId,
  RecordToOpen,
  SettingsTarget,
  ShellAction,
  SplitDirection,
  TabContentChange,
  WorkspaceTab,
} from './types.ts';

/** Every change that a view can ask of the frame. The functions keep their identity for the life of the provider. */
export type ShellActions = ReturnType<typeof make_shell_actions>;

/**
 * Call it once per `dispatch`: each call makes new functions, and the provider memoises the result
 * to keep them stable. The functions pass the action alone, so the provider's second argument
 * stays false and its check for unsaved input applies.
 */
export function make_shell_actions(dispatch: (action: ShellAction) => void) {
  return {
    openTab: (tab: WorkspaceTab) => dispatch({ type: 'open-tab', tab }),
    openTabInPlace: (tab: WorkspaceTab) => dispatch({ type: 'open-tab-in-place', tab }),
    closeTab: (id: string) => dispatch({ type: 'close-tab', id }),
    activateTab: (id: string) => dispatch({ type: 'activate-tab', id }),
    // `type` comes after the spread, so a property of that name in `change` cannot turn this into
    // another action.
    setTabContent: (change: TabContentChange) => dispatch({ ...change, type: 'set-tab-content' }),
    navigateTabContent: (change: TabContentChange) => dispatch({ ...change, type: 'navigate-tab-content' }),
    // Leaving out the title, or passing null, brings back the title that the tab had before it was
    // renamed.
    renameTab: (id: string, title?: string | null) => dispatch({ type: 'rename-tab', id, title }),
    // `key` tells which content the title belongs to. The reducer ignores the call when the tab
    // shows something else by then.
    retitleTabContent: (id: string, key: string | undefined, title: string) =>
      dispatch({ type: 'retitle-tab-content', id, key, title }),
    tabBack: (id: string) => dispatch({ type: 'tab-back', id }),
    tabForward: (id: string) => dispatch({ type: 'tab-forward', id }),
    toggleSplit: (direction: SplitDirection) => dispatch({ type: 'toggle-split', direction }),
    focusPane: (pane: PaneId) => dispatch({ type: 'focus-pane', pane }),
    submitSearch: (query: string) => dispatch({ type: 'submit-search', query }),
    requestOpenDocument: (id: string, title: string) => dispatch({ type: 'request-open-document', id, title }),
    // Carries the number of the request and not the document's id, as the same document can be
    // requested twice.
    ackOpenDocument: (nonce: number) => dispatch({ type: 'ack-open-document', nonce }),
    // Picks out three fields, so whatever else the caller's object holds stays out of the action.
    requestOpenRecord: ({ table, row_id, label }: RecordToOpen) =>
      dispatch({ type: 'request-open-record', table, row_id, label }),
    ackOpenRecord: (nonce: number) => dispatch({ type: 'ack-open-record', nonce }),
    toggleExplorer: () => dispatch({ type: 'toggle-explorer' }),
    toggleInspector: () => dispatch({ type: 'toggle-inspector' }),
    setExplorerVisible: (visible: boolean) => dispatch({ type: 'set-explorer', visible }),
    setInspectorVisible: (visible: boolean) => dispatch({ type: 'set-inspector', visible }),
    toggleExplorerDrawer: () => dispatch({ type: 'toggle-explorer-drawer' }),
    toggleInspectorDrawer: () => dispatch({ type: 'toggle-inspector-drawer' }),
    setExplorerDrawerOpen: (open: boolean) => dispatch({ type: 'set-explorer-drawer', open }),
    setInspectorDrawerOpen: (open: boolean) => dispatch({ type: 'set-inspector-drawer', open }),
    openPalette: (mode: PaletteMode) => dispatch({ type: 'open-palette', mode }),
    closePalette: () => dispatch({ type: 'close-palette' }),
    // A shorthand for `setSearchOpen(true)`: both send the same action.
    openSearch: () => dispatch({ type: 'set-search', open: true }),
    setSearchOpen: (open: boolean) => dispatch({ type: 'set-search', open }),
    // An omitted section becomes null, so the action has a single form for "no section named".
    openSettings: (section?: string | null, target?: SettingsTarget) =>
      dispatch({ type: 'open-settings', section: section ?? null, target }),
    closeSettings: () => dispatch({ type: 'close-settings' }),
    // Settings that are left out keep their value: after `{ ramp: 'lin' }` the accent stays as it
    // was.
    setAppearance: (appearance: Partial<Appearance>) => dispatch({ type: 'set-appearance', appearance }),
  };
}
