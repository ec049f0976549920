import type { ExplorerMenuItem, PaneId, PaneTabs, WorkspaceTab } from './types.ts';

export const NEW_TAB_ID_PREFIX = 'nouvel-onglet-';
export const NOTIFICATIONS_TAB_PREFIX = 'notifications:';
export const SPLIT_TAB_SUFFIX = ':split';
export const SEARCH_RESULTS_TAB_ID = 'search-results';

const SPECIAL_TAB_ID_PATTERNS: readonly ((id: string) => boolean)[] = [
  (id) => id.startsWith(NEW_TAB_ID_PREFIX),
  (id) => id.startsWith(NOTIFICATIONS_TAB_PREFIX),
  (id) => id.endsWith(SPLIT_TAB_SUFFIX),
  (id) => id === SEARCH_RESULTS_TAB_ID,
  (id) => id.startsWith('settings:'),
  (id) => id.startsWith('chunk:'),
];

/** Special tabs belong to no module: they are neither journaled nor reopened from the recent list. */
export function is_special_tab_id(tab_id: string): boolean {
  return SPECIAL_TAB_ID_PATTERNS.some((applies) => applies(tab_id));
}

/** The element id of a tab's button in its strip. */
export function tab_element_id(tab_id: string): string {
  return `tab-${tab_id}`;
}

/** A tab's button in its strip; null when the tab is not drawn. */
export function tab_element(tab_id: string): HTMLElement | null {
  return document.getElementById(tab_element_id(tab_id));
}

export function tab_panel_element_id(tab_id: string): string {
  return `panel-${tab_id}`;
}

let fallback_counter = 0;

/** A random UUID; browsers offer none on a page served over plain HTTP, where a counter is used. */
export function unique_id_part(): string {
  return globalThis.crypto?.randomUUID?.() ?? String(++fallback_counter);
}

/** A fresh id for opening an entry in a new tab. That tab carries the entry's `tabId` as its key. */
export function unique_tab_entry_id(entry: Pick<ExplorerMenuItem, 'tabId'>): string {
  return `${entry.tabId}:${unique_id_part()}`;
}

/** The destination that a tab currently shows. */
export function tab_target(tab: Pick<WorkspaceTab, 'id' | 'key'>): string {
  return tab.key ?? tab.id;
}

export function tab_matches_target(tab: Pick<WorkspaceTab, 'id' | 'key'>, target: string): boolean {
  return tab_target(tab) === target;
}

/** "reset" means that the tab with the target's id shows something else and must be opened again. */
export type TabToActivate = { id: string; action: 'activate' | 'reset' };

/** Finds the open tab that best stands for a destination, looking in the preferred pane first at each step. */
export function find_tab_to_activate(
  panes: Record<PaneId, PaneTabs>,
  preferred: PaneId,
  target: string,
): TabToActivate | undefined {
  const ordered = preferred === 'primary' ? [panes.primary, panes.secondary] : [panes.secondary, panes.primary];
  const tabs = ordered.flatMap((pane) => pane.tabs);
  const showing = tabs.filter((tab) => tab_matches_target(tab, target));
  const found =
    showing.find((tab) => ordered.some((pane) => pane.activeTabId === tab.id)) ??
    showing.find((tab) => tab.id === target) ??
    showing[0];
  if (found) return { id: found.id, action: 'activate' };
  return tabs.some((tab) => tab.id === target) ? { id: target, action: 'reset' } : undefined;
}

/** Two places of a tab's history may use the same component; the second must not inherit the first one's state. */
export function tab_view_key(tab: WorkspaceTab): string {
  return `${tab.back?.length ?? 0}:${tab_target(tab)}`;
}
