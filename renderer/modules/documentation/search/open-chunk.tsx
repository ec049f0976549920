import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { DocumentRef } from '#renderer/manifest/runtime/object-actions.ts';
import { DOCUMENTS_MODULE_ID } from '#renderer/shell/state/document-tabs.ts';
import { is_tab_edited } from '#renderer/shell/state/edited-tabs.ts';
import { useReadWorkspaceSplit, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { ChunkViewer, type Passage } from './chunk-viewer.tsx';

export function passage_ref({ document_id, index_chunk, heading_path, page }: Passage, title: string): DocumentRef {
  return { kind: 'document', id: document_id, title, chunkAnchor: { index_chunk, heading_path, page } };
}

/** Opens a passage inside its document: in the active tab, whose history then leads back, or in a tab of its own. */
export function useOpenChunk(passage: Passage, title?: string, excerpt?: string | null) {
  const t = useTranslate();
  const { openTab, navigateTabContent } = useShellActions();
  const read_panes = useReadWorkspaceSplit();
  const snapshot = () =>
    ({
      key: `chunk:${passage.document_id}:${passage.index_chunk}`,
      title: title || passage.heading_path.at(-1) || t('search.use_open_chunk.document'),
      icon: 'file-text',
      content: <ChunkViewer passage={passage} excerpt={excerpt} />,
    }) as const;

  function open_in_new_tab() {
    const tab = snapshot();
    openTab({ ...tab, id: tab.key, moduleId: DOCUMENTS_MODULE_ID });
  }
  function open_in_place() {
    const panes = read_panes();
    const { activeTabId } = panes[panes.focusedPane];
    if (activeTabId === null || is_tab_edited(activeTabId)) open_in_new_tab();
    else navigateTabContent({ ...snapshot(), id: activeTabId });
  }
  return { open_in_place, open_in_new_tab };
}
