import { createContext, useContext } from 'react';

/** The workspace tab in which a view is drawn. Only the tab panels provide it. */
export const RecordPanelTabContext = createContext<{ tabId: string; active: boolean } | null>(null);

/** The title of that tab. Apart from the context above, so that renaming a tab redraws only the views that read it. */
export const TabTitleContext = createContext<string | null>(null);

/** Hidden tabs stay mounted, so their views must stop polling while this is false. True outside any tab. */
export function useRecordPanelActive(): boolean {
  return useContext(RecordPanelTabContext)?.active ?? true;
}

export function useRecordPanelTabId(): string | null {
  return useContext(RecordPanelTabContext)?.tabId ?? null;
}
