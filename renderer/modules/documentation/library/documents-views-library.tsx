import { type ReactNode, useMemo } from 'react';
import { set_fullscreen_handoff } from '#renderer/core/views/host/fullscreen-handoff.ts';
import { ViewLibrary } from '#renderer/core/views/host/view-library.tsx';
import { with_pinned } from '#renderer/core/views/saved/saved-views.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { DOCUMENTS_SYSTEM_VIEWS } from '../views/system-views.ts';
import { DOCUMENTS_TAB } from './documents-tab.ts';
import { useDocumentsSavedViews } from './use-documents-saved-views.ts';

/** Every view of the documents table. `contenu_documents` fills the documents tab if applying a view has to open it. */
export function DocumentsViewsLibrary({ contenu_documents }: { contenu_documents: ReactNode }) {
  const { openTab } = useShellActions();
  const saved = useDocumentsSavedViews();
  const { savedDescriptors, pinnedIds } = saved;
  const views = useMemo(
    () => [...DOCUMENTS_SYSTEM_VIEWS.map((view) => with_pinned(view, pinnedIds.has(view.id))), ...savedDescriptors],
    [savedDescriptors, pinnedIds],
  );

  function apply(view_id: string) {
    set_fullscreen_handoff({ resourceKind: DOCUMENTS_TABLE_ID, viewId: view_id });
    openTab({ ...DOCUMENTS_TAB, content: contenu_documents });
  }

  return (
    <ViewLibrary
      views={views}
      onApply={(_config, view) => apply(view.id)}
      onDelete={saved.deleteView}
      onTogglePin={saved.togglePin}
      isLoading={saved.isLoading}
      isError={saved.isError}
      errorMessage={saved.errorMessage}
      deleteError={saved.deleteError}
      pinError={saved.pinError}
    />
  );
}
