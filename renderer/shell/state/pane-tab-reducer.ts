/*
 * Computes the next state of one pane from a tab action, without altering the pane that it is
 * given. Changes to a single open tab go through `update_tab`, which hands back the same pane when
 * the tab comes out unchanged. A tab carries two histories of snapshots: `back` ends with the most
 * recent entry, `forward` begins with the nearest one. Navigating pushes what was shown onto
 * `back`; going back or forward moves entries between the two.
 */
import type { PaneTabs, TabAction, TabContentChange, TabSnapshot, WorkspaceTab } from './types.ts';

/** The most entries that each of a tab's two histories keeps. */
const TAB_HISTORY_MAX = 50;

export function active_tab({ tabs, activeTabId }: PaneTabs): WorkspaceTab | undefined {
  return tabs.find((tab) => tab.id === activeTabId);
}

/** Applies a tab action to one pane. Returns the same pane when nothing changes. */
export function pane_tab_reducer(pane: PaneTabs, action: TabAction): PaneTabs {
  switch (action.type) {
    case 'open-tab':
      return open_tab(pane, action.tab);
    case 'open-tab-in-place':
      return open_tab_in_place(pane, action.tab);
    case 'close-tab':
      return close_tab(pane, action.id);
    case 'activate-tab':
      return pane.activeTabId !== action.id && has_tab(pane, action.id) ? { ...pane, activeTabId: action.id } : pane;
    case 'set-tab-content':
      // Starts afresh: with both histories emptied, nothing leads back to what was shown.
      return update_tab(pane, action.id, (tab) => ({ ...with_content(tab, action), back: [], forward: [] }));
    case 'navigate-tab-content':
      // The entries ahead followed from the content being left, so they are dropped once the tab
      // goes elsewhere.
      return update_tab(pane, action.id, (tab) => ({
        ...with_content(tab, action),
        back: pushed_back(tab),
        forward: [],
      }));
    case 'rename-tab':
      return update_tab(pane, action.id, (tab) => {
        // "Bail" renamed to "Acte" keeps "Bail" as its `baseTitle`; a later rename with null or
        // undefined shows "Bail" again.
        const title = action.title ?? tab.baseTitle ?? tab.title;
        return title === tab.title ? tab : { ...tab, title, baseTitle: tab.baseTitle ?? tab.title };
      });
    case 'retitle-tab-content':
      // The key must still match, so that a title arriving after the tab has moved on does not
      // land on other content.
      return update_tab(pane, action.id, (tab) =>
        tab.key === action.key && tab.title !== action.title ? { ...tab, title: action.title } : tab,
      );
    case 'tab-back':
      return update_tab(pane, action.id, go_back);
    case 'tab-forward':
      return update_tab(pane, action.id, go_forward);
  }
}

export function has_tab(pane: PaneTabs, id: string): boolean {
  return pane.tabs.some((tab) => tab.id === id);
}

function update_tab(pane: PaneTabs, id: string, change: (tab: WorkspaceTab) => WorkspaceTab): PaneTabs {
  const tabs = pane.tabs.map((tab) => (tab.id === id ? change(tab) : tab));
  // `map` makes a new array even when nothing changed, so the tabs are compared one by one by
  // identity.
  return tabs.every((tab, index) => tab === pane.tabs[index]) ? pane : { tabs, activeTabId: pane.activeTabId };
}

function open_tab(pane: PaneTabs, given: WorkspaceTab): PaneTabs {
  if (!has_tab(pane, given.id)) return append_tab(pane, { ...given, baseTitle: given.baseTitle ?? given.title });
  // The open tab keeps its place and its histories; a title given by an earlier rename is
  // replaced.
  const { tabs } = update_tab(pane, given.id, (tab) => ({ ...refreshed(tab, given), baseTitle: given.title }));
  return { tabs, activeTabId: given.id };
}

function open_tab_in_place(pane: PaneTabs, given: WorkspaceTab): PaneTabs {
  const is_open = has_tab(pane, given.id);
  // An open tab is refreshed where it stands. Otherwise the given tab takes over the position of
  // the active one, and its id.
  const replaced_id = is_open ? given.id : pane.activeTabId;
  if (replaced_id === null) return append_tab(pane, given);
  const { tabs } = update_tab(pane, replaced_id, (tab) => ({
    ...(is_open ? refreshed(tab, given) : given),
    back: [],
    forward: [],
  }));
  return { tabs, activeTabId: given.id };
}

function append_tab(pane: PaneTabs, tab: WorkspaceTab): PaneTabs {
  return { tabs: [...pane.tabs, { ...tab, back: tab.back ?? [], forward: tab.forward ?? [] }], activeTabId: tab.id };
}

function close_tab(pane: PaneTabs, id: string): PaneTabs {
  const index = pane.tabs.findIndex((tab) => tab.id === id);
  if (index === -1) return pane;
  const tabs = pane.tabs.filter((tab) => tab.id !== id);
  // After the removal, `index` points at the right-hand neighbour. Closing b in [a, b, c] finds c;
  // closing c finds nothing at 2 and takes b at 1. Without any tab left, the active id becomes
  // null.
  const neighbour = tabs[index] ?? tabs[index - 1];
  return { tabs, activeTabId: pane.activeTabId === id ? (neighbour?.id ?? null) : pane.activeTabId };
}

function go_back(tab: WorkspaceTab): WorkspaceTab {
  const { back = [], forward = [] } = tab;
  const entry = back.at(-1);
  if (!entry) return tab;
  return {
    ...tab,
    ...tab_snapshot(entry),
    back: back.slice(0, -1),
    forward: [tab_snapshot(tab), ...forward].slice(0, TAB_HISTORY_MAX),
  };
}

function go_forward(tab: WorkspaceTab): WorkspaceTab {
  const [entry, ...forward] = tab.forward ?? [];
  return entry ? { ...tab, ...tab_snapshot(entry), back: pushed_back(tab), forward } : tab;
}

/**
 * Cuts from the front: when 50 entries are kept, one more pushes out the oldest.
 */
function pushed_back(tab: WorkspaceTab): TabSnapshot[] {
  return [...(tab.back ?? []), tab_snapshot(tab)].slice(-TAB_HISTORY_MAX);
}

/**
 * The growing count makes a reopening visible as a change even when title and content are the
 * same.
 */
function refreshed(tab: WorkspaceTab, given: WorkspaceTab): WorkspaceTab {
  return {
    ...tab,
    ...tab_snapshot(given),
    moduleId: given.moduleId ?? tab.moduleId,
    reopened: (tab.reopened ?? 0) + 1,
  };
}

/**
 * Title and icon fall back to those of the tab, but a change without a key clears the old key.
 */
function with_content(tab: WorkspaceTab, { content, title, icon, key }: TabContentChange): WorkspaceTab {
  return { ...tab, content, title: title ?? tab.title, icon: icon ?? tab.icon, key };
}

/** Always has all four fields, so that spreading it also clears an icon or a key that it lacks. */
function tab_snapshot({ title, icon, content, key }: TabSnapshot): TabSnapshot {
  return { title, icon, content, key };
}
