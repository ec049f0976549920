/*
 * Computes the next state of a window's workspace from the current one and an action. Tab actions
 * are routed to one of two panes and handed to the pane reducer; everything else, such as
 * splitting, panels, overlays, settings and open requests, is handled in the switch. The primary
 * pane's tabs lie directly on the state while the secondary pane is nested, so routing has to
 * unpack and repack them. Several branches return the same state object when nothing changes, and
 * callers can compare by identity.
 */
import { DEFAULT_APPEARANCE, load_appearance } from './appearance.ts';
import { active_tab, has_tab, pane_tab_reducer } from './pane-tab-reducer.ts';
import { SPLIT_TAB_SUFFIX } from './tab-ids.ts';
import type { PaneId, PaneTabs, ShellAction, ShellState, SplitDirection, TabAction, WorkspaceTab } from './types.ts';

/**
 * These three fields are reset together whenever a split ends, so that no focus or tab list of a
 * vanished pane remains.
 */
const SINGLE_PANE = {
  split: null,
  focusedPane: 'primary',
  secondary: { tabs: [], activeTabId: null },
} satisfies Partial<ShellState>;

export const INITIAL_SHELL_STATE: ShellState = {
  tabs: [],
  activeTabId: null,
  ...SINGLE_PANE,
  explorerVisible: true,
  inspectorVisible: true,
  explorerDrawerOpen: false,
  inspectorDrawerOpen: false,
  paletteMode: null,
  searchOpen: false,
  searchQuery: { query: '', submitId: 0 },
  settingsOpen: false,
  settingsSection: null,
  settingsTarget: null,
  openDocRequest: null,
  openDocNonce: 0,
  openRecordRequest: null,
  openRecordNonce: 0,
  appearance: DEFAULT_APPEARANCE,
};

/**
 * Loads the appearance when called, whereas the constant above carries the default one and stays
 * the same for every caller.
 */
export function init_shell_state(): ShellState {
  return { ...INITIAL_SHELL_STATE, appearance: load_appearance() };
}

/**
 * Serves twice: its keys decide at run time what counts as a tab action, and `moves_focus` tells
 * whether the pane that handled the action takes the focus. The Record type makes the compiler
 * demand an entry for each new tab action.
 */
const TAB_ACTION_TYPES: Record<TabAction['type'], { moves_focus: boolean }> = {
  'open-tab': { moves_focus: true },
  'open-tab-in-place': { moves_focus: true },
  'close-tab': { moves_focus: false },
  'activate-tab': { moves_focus: true },
  'set-tab-content': { moves_focus: false },
  'navigate-tab-content': { moves_focus: false },
  'rename-tab': { moves_focus: true },
  'retitle-tab-content': { moves_focus: false },
  'tab-back': { moves_focus: false },
  'tab-forward': { moves_focus: false },
};

export function shell_reducer(state: ShellState, action: ShellAction): ShellState {
  // Must come before the switch: it narrows `action`, without which the exhaustiveness check in
  // the default branch would not compile.
  if (is_tab_action(action)) return route_tab_action(state, action);

  switch (action.type) {
    case 'toggle-split':
      return toggle_split(state, action.direction);
    case 'focus-pane':
      // Refusing the change without a split keeps the focus on the primary pane, the only one
      // there is.
      return state.split === null || state.focusedPane === action.pane ? state : { ...state, focusedPane: action.pane };

    case 'toggle-explorer':
      return { ...state, explorerVisible: !state.explorerVisible };
    case 'set-explorer':
      return { ...state, explorerVisible: action.visible };
    case 'toggle-explorer-drawer':
      return { ...state, explorerDrawerOpen: !state.explorerDrawerOpen };
    case 'set-explorer-drawer':
      return { ...state, explorerDrawerOpen: action.open };
    case 'toggle-inspector':
      return with_inspector(state, !state.inspectorVisible);
    case 'set-inspector':
      return with_inspector(state, action.visible);
    case 'toggle-inspector-drawer':
      // Each toggle negates its own flag and then writes both. From the initial state, where
      // visible is true and the drawer closed, this one sets both to true, while
      // 'toggle-inspector' sets both to false.
      return with_inspector(state, !state.inspectorDrawerOpen);
    case 'set-inspector-drawer':
      return with_inspector(state, action.open);

    case 'open-palette':
      return { ...state, paletteMode: action.mode, searchOpen: false };
    case 'close-palette':
      return { ...state, paletteMode: null };
    case 'set-search':
      // Opening the search closes the palette, but closing the search must leave an open palette
      // alone.
      return { ...state, searchOpen: action.open, paletteMode: action.open ? null : state.paletteMode };
    case 'submit-search':
      // The number grows even when the text is unchanged, so a repeated search can still be
      // noticed.
      return { ...state, searchQuery: { query: action.query, submitId: state.searchQuery.submitId + 1 } };
    case 'open-settings':
      return {
        ...state,
        settingsOpen: true,
        settingsSection: action.section,
        settingsTarget: action.target ?? null,
        paletteMode: null,
        searchOpen: false,
      };
    case 'close-settings':
      return state.settingsOpen
        ? { ...state, settingsOpen: false, settingsSection: null, settingsTarget: null }
        : state;

    case 'request-open-document': {
      // The counter is kept apart from the request, so it survives the acknowledgement and a nonce
      // is not used again: after 1 is acknowledged, the next request gets 2.
      const nonce = state.openDocNonce + 1;
      return { ...state, openDocNonce: nonce, openDocRequest: { id: action.id, title: action.title, nonce } };
    }
    case 'ack-open-document':
      // Only the pending request can be cleared. If request 2 has replaced request 1, a late
      // acknowledgement of 1 changes nothing.
      return state.openDocRequest?.nonce === action.nonce ? { ...state, openDocRequest: null } : state;
    case 'request-open-record': {
      const { table, row_id, label } = action;
      const nonce = state.openRecordNonce + 1;
      return { ...state, openRecordNonce: nonce, openRecordRequest: { table, row_id, label, nonce } };
    }
    case 'ack-open-record':
      return state.openRecordRequest?.nonce === action.nonce ? { ...state, openRecordRequest: null } : state;

    case 'set-appearance':
      return { ...state, appearance: { ...state.appearance, ...action.appearance } };
    default:
      // Fails to compile when an action type has no case above.
      action satisfies never;
      return state;
  }
}

function is_tab_action(action: ShellAction): action is TabAction {
  return Object.hasOwn(TAB_ACTION_TYPES, action.type);
}

/** A tab action goes to the pane that holds the tab, otherwise to the focused pane. */
function route_tab_action(state: ShellState, action: TabAction): ShellState {
  // Opening actions carry a whole tab, the others only an id. With the second pane focused, a new
  // tab d is held by neither pane and so opens there, while an id found in the first pane goes to
  // the first.
  const target = pane_holding(state, 'tab' in action ? action.tab.id : action.id) ?? state.focusedPane;
  const before: PaneTabs =
    target === 'primary' ? { tabs: state.tabs, activeTabId: state.activeTabId } : state.secondary;
  const after = pane_tab_reducer(before, action);
  // Also applies when the pane was empty beforehand: any tab action routed to it that adds no tab
  // ends the split. An empty primary pane does not.
  if (target === 'secondary' && after.tabs.length === 0) return { ...state, ...SINGLE_PANE };

  const focusedPane = TAB_ACTION_TYPES[action.type].moves_focus ? target : state.focusedPane;
  // The focus has to be compared as well: activating the tab that is already active in the other
  // pane may leave its tabs untouched and still move the focus.
  if (after === before && focusedPane === state.focusedPane) return state;
  return target === 'primary' ? { ...state, ...after, focusedPane } : { ...state, secondary: after, focusedPane };
}

function pane_holding(state: ShellState, tab_id: string): PaneId | undefined {
  if (has_tab(state, tab_id)) return 'primary';
  return has_tab(state.secondary, tab_id) ? 'secondary' : undefined;
}

function toggle_split(state: ShellState, direction: SplitDirection): ShellState {
  if (state.split === direction) {
    const { tabs, activeTabId } = state.secondary;
    // The second pane's tabs go to the end. Its active tab is taken over only if the primary pane
    // has none, as after all its tabs were closed.
    return { ...state, ...SINGLE_PANE, tabs: [...state.tabs, ...tabs], activeTabId: state.activeTabId ?? activeTabId };
  }
  if (state.split !== null) return { ...state, split: direction };

  const source = active_tab(state);
  const copy = source && split_copy(source, state);
  // With no active tab to copy, the second pane starts empty; it still gets the focus, so the next
  // new tab lands in it.
  const secondary = copy ? { tabs: [copy], activeTabId: copy.id } : SINGLE_PANE.secondary;
  return { ...state, split: direction, focusedPane: 'secondary', secondary };
}

/** A merge leaves earlier copies in the primary pane, so the suffix is repeated until the id is free. */
function split_copy(tab: WorkspaceTab, primary: PaneTabs): WorkspaceTab {
  let id = tab.id + SPLIT_TAB_SUFFIX;
  // Looking in the primary pane is enough, since a copy is made only while there is no split. With
  // b and b:split present, splitting b yields b:split:split.
  while (has_tab(primary, id)) id += SPLIT_TAB_SUFFIX;
  return { ...tab, id, back: [], forward: [] };
}

/** Unlike the explorer's, the inspector's two flags always change together. */
function with_inspector(state: ShellState, shown: boolean): ShellState {
  return { ...state, inspectorVisible: shown, inspectorDrawerOpen: shown };
}
