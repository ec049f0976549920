import { createContext, useContext } from 'react';

/** The workspace tab in which a view is drawn. Only the tab panels provide it. */
export const RecordPanelTabContext = createContext<{ tabId: string; active: boolean } | null>(null);

/** How often that tab was opened again. Apart from the context above, so that only the views that read it redraw. */
export const TabReopenedContext = createContext(0);

/** Hidden tabs stay mounted, so their views must stop polling while this is false. True outside any tab. */
export function useRecordPanelActive(): boolean {
  return useContext(RecordPanelTabContext)?.active ?? true;
}

export function useRecordPanelTabId(): string | null {
  return useContext(RecordPanelTabContext)?.tabId ?? null;
}
