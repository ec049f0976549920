import { createContext } from 'react';
import type { Appearance } from './appearance.ts';
import type { ShellActions } from './shell-actions.ts';
import type { OpenRequests, PanelFlags, PaneTabs, SearchPaletteState, WorkspaceSplit } from './types.ts';

// The state is published in separate contexts, so that a view is only redrawn by the part that it reads.
export const ShellActionsContext = createContext<ShellActions | null>(null);
/** The tabs of the focused pane. */
export const WorkspaceTabsContext = createContext<PaneTabs | null>(null);
export const WorkspaceSplitContext = createContext<WorkspaceSplit | null>(null);
/** For event handlers: reads the last committed panes without subscribing to them. */
export const ReadWorkspaceSplitContext = createContext<(() => WorkspaceSplit) | null>(null);
export const PanelsContext = createContext<PanelFlags | null>(null);
export const SearchPaletteContext = createContext<SearchPaletteState | null>(null);
export const OpenRequestsContext = createContext<OpenRequests | null>(null);
export const AppearanceContext = createContext<Appearance | null>(null);
