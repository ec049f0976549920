import type { ReactNode } from 'react';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import type { Appearance } from './appearance.ts';

/** What a tab displays at one moment; also one entry of its back or forward history. */
export type TabSnapshot = {
  title: string;
  /** A kebab-case icon name, see `icon_from_name`. */
  icon?: string;
  /** An element is only a description: showing it again from a history mounts a fresh view. */
  content: ReactNode;
  /** The destination that the content shows, when it differs from the tab's id. */
  key?: string;
};

export type WorkspaceTab = TabSnapshot & {
  /** Unique across both panes. */
  id: string;
  /** The title the tab was opened with; renaming without a title restores it. */
  baseTitle?: string;
  /** How often it was opened again since, as from the explorer. */
  reopened?: number;
  moduleId?: string;
  /** Earlier contents, oldest first. */
  back?: readonly TabSnapshot[];
  /** Contents left by going back, nearest first. */
  forward?: readonly TabSnapshot[];
};

/** New content for an open tab. Title and icon are kept when omitted; the key is not. */
export type TabContentChange = { id: string; content: ReactNode; title?: string; icon?: string; key?: string };

export type PaneTabs = { tabs: readonly WorkspaceTab[]; activeTabId: string | null };

/** "vertical" puts the panes side by side, "horizontal" one above the other. */
export type SplitDirection = 'vertical' | 'horizontal';
export type PaneId = 'primary' | 'secondary';
export type PaletteMode = 'quick-open' | 'actions';

export type WorkspaceSplit = {
  split: SplitDirection | null;
  focusedPane: PaneId;
  primary: PaneTabs;
  secondary: PaneTabs;
};

export type PanelFlags = {
  explorerVisible: boolean;
  inspectorVisible: boolean;
  explorerDrawerOpen: boolean;
  inspectorDrawerOpen: boolean;
};

/** `submitId` grows with every submission, even of the same text; 0 means that nothing was submitted yet. */
export type SearchQuery = { query: string; submitId: number };

/** What to show inside a settings section. The section interprets it by its `kind`. */
export type SettingsTarget = { kind: string; [member: string]: unknown };

export type SearchPaletteState = {
  paletteMode: PaletteMode | null;
  searchOpen: boolean;
  searchQuery: SearchQuery;
  settingsOpen: boolean;
  /** The id or slug of a settings section. */
  settingsSection: string | null;
  settingsTarget: SettingsTarget | null;
};

/** Raised by any view; a host in the frame carries it out and acknowledges it by its nonce. */
export type OpenDocumentRequest = { id: string; title: string; nonce: number };
export type RecordToOpen = { table: string; row_id: string; label: string | null };
export type OpenRecordRequest = RecordToOpen & { nonce: number };

export type OpenRequests = {
  openDocRequest: OpenDocumentRequest | null;
  openRecordRequest: OpenRecordRequest | null;
};

/** The workspace of one window. `tabs` and `activeTabId` are those of the primary pane. */
export type ShellState = PaneTabs &
  PanelFlags &
  SearchPaletteState &
  OpenRequests & {
    split: SplitDirection | null;
    /** Always "primary" without a split. */
    focusedPane: PaneId;
    secondary: PaneTabs;
    openDocNonce: number;
    openRecordNonce: number;
    appearance: Appearance;
  };

export type TabAction =
  | { type: 'open-tab'; tab: WorkspaceTab }
  | { type: 'open-tab-in-place'; tab: WorkspaceTab }
  | { type: 'close-tab'; id: string }
  | { type: 'activate-tab'; id: string }
  | ({ type: 'set-tab-content' } & TabContentChange)
  | ({ type: 'navigate-tab-content' } & TabContentChange)
  | { type: 'rename-tab'; id: string; title?: string | null }
  | { type: 'retitle-tab-content'; id: string; key?: string; title: string }
  | { type: 'tab-back'; id: string }
  | { type: 'tab-forward'; id: string };

export type ShellAction =
  | TabAction
  | { type: 'toggle-split'; direction: SplitDirection }
  | { type: 'focus-pane'; pane: PaneId }
  | { type: 'toggle-explorer' }
  | { type: 'toggle-inspector' }
  | { type: 'set-explorer'; visible: boolean }
  | { type: 'set-inspector'; visible: boolean }
  | { type: 'toggle-explorer-drawer' }
  | { type: 'toggle-inspector-drawer' }
  | { type: 'set-explorer-drawer'; open: boolean }
  | { type: 'set-inspector-drawer'; open: boolean }
  | { type: 'open-palette'; mode: PaletteMode }
  | { type: 'close-palette' }
  | { type: 'set-search'; open: boolean }
  | { type: 'submit-search'; query: string }
  | { type: 'request-open-document'; id: string; title: string }
  | { type: 'ack-open-document'; nonce: number }
  | ({ type: 'request-open-record' } & RecordToOpen)
  | { type: 'ack-open-record'; nonce: number }
  | { type: 'set-appearance'; appearance: Partial<Appearance> }
  | { type: 'open-settings'; section: string | null; target?: SettingsTarget }
  | { type: 'close-settings' };

/** One entry of an explorer list. */
export type ExplorerMenuItem = {
  /** The id of the tab that the entry opens, and its destination. */
  tabId: string;
  label: string;
  icon?: GlyphComponent;
  content: ReactNode;
  count?: number;
  /** Present on pinned views. */
  onUnpin?: () => void;
};

/** Creates an item from the entered text; false means that it was refused. */
export type InlineCreate = (text: string) => boolean | Promise<boolean>;

/** A creation form that a module offers for one of its tables. */
export type ExplorerCreation =
  | { kind: 'tab'; content: ReactNode; label?: string; tabId?: string }
  | { kind: 'inline'; label: string; onCreate: InlineCreate };

/** What one module contributes to the explorer and to the new-tab page. */
export type ModuleExplorer = {
  menu: readonly ExplorerMenuItem[];
  /** The `tabId` of the menu entry that opens when the user goes to the module. */
  landing?: string;
  favorites?: readonly ExplorerMenuItem[];
  favoritesCreate?: { onCreate: InlineCreate; createLabel?: string };
  /** By table id. */
  creations?: Readonly<Record<string, ExplorerCreation>>;
  tree?: {
    title: string;
    entries: readonly ExplorerMenuItem[];
    createLabel?: string;
    onOpenCreate?: () => void;
    emptyLabel?: string;
  };
};

/** What the caller already knows about a tab that it wants rebuilt. */
export type TabHint = { title: string; icon?: string };
export type ResolvedTab = TabSnapshot;

/** Rebuilds the tabs of a module that are not in its explorer lists. */
export type TabResolver = {
  matches: (tab_id: string) => boolean;
  resolve: (tab_id: string, hint: TabHint) => ResolvedTab | null | undefined;
};
