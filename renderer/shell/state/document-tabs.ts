/*
 * Turns a document into a tab snapshot and hands it to the shell actions, either as a tab of its
 * own or as the next content of the active one. The content comes from the renderer that the
 * application has registered, and is undefined as long as none is. The key, built from the
 * document's id, names what a tab shows; the tab's own id may stem from a document that it showed
 * earlier.
 */
import { type ReactNode, useMemo } from 'react';
import { is_tab_edited } from './edited-tabs.ts';
import { useReadWorkspaceSplit, useShellActions } from './shell-accessors.ts';
import type { TabSnapshot } from './types.ts';

export const DOCUMENTS_MODULE_ID = 'documentation';
export const DOCUMENT_TAB_PREFIX = 'document:';
export const DOCUMENT_TAB_ID_PATTERN = /^document:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
export const DOCUMENT_FALLBACK_TITLE = 'Document';

export type DocumentToOpen = { id: string; title?: string | null };
export type DocumentTabContent = (document: { id: string; title: string; tabKey: string }) => ReactNode;

let document_tab_content: DocumentTabContent | undefined;

/** The document reader lives in a higher layer; the application registers it once at load. */
export function register_document_tab(content: DocumentTabContent): void {
  document_tab_content = content;
}

export function document_tab_key(document_id: string): string {
  return DOCUMENT_TAB_PREFIX + document_id;
}

/**
 * Undefined for a tab of another kind, and also when the part after the prefix is not a lower-case
 * UUID.
 */
export function document_id_of_tab(tab_id: string): string | undefined {
  return DOCUMENT_TAB_ID_PATTERN.test(tab_id) ? tab_id.slice(DOCUMENT_TAB_PREFIX.length) : undefined;
}

export function document_tab_snapshot(document: DocumentToOpen): TabSnapshot & { key: string } {
  // `||` rather than `??`, because a title made of blanks trims to an empty string and must fall
  // back too.
  const title = document.title?.trim() || DOCUMENT_FALLBACK_TITLE;
  const key = document_tab_key(document.id);
  return { title, icon: 'file-text', key, content: document_tab_content?.({ id: document.id, title, tabKey: key }) };
}

export type OpenDocumentTab = (document: DocumentToOpen, options: { newTab: boolean }) => void;

/** `open` shows a document in a tab of its own, or in the active tab, whose history then leads back. */
export function useOpenDocumentTab(): { open: OpenDocumentTab } {
  const { openTab, navigateTabContent } = useShellActions();
  const read_panes = useReadWorkspaceSplit();
  return useMemo(() => {
    const open: OpenDocumentTab = (document, { newTab }) => {
      const snapshot = document_tab_snapshot(document);
      // Read on each call: the memoised callback sees the current panes without redrawing its
      // component when they change.
      const panes = read_panes();
      const { activeTabId } = panes[panes.focusedPane];
      if (newTab || activeTabId === null || is_tab_edited(activeTabId))
        openTab({ ...snapshot, id: snapshot.key, moduleId: DOCUMENTS_MODULE_ID });
      else navigateTabContent({ ...snapshot, id: activeTabId });
    };
    return { open };
  }, [openTab, navigateTabContent, read_panes]);
}
