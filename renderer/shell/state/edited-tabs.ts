import { useEffect } from 'react';
import { useRecordPanelTabId } from './tab-context.ts';

const EDITED_TABS = new Set<string>();

/** Marks the enclosing tab while a text is edited in it. */
export function useMarkTabEdited(editing: boolean): void {
  const tab_id = useRecordPanelTabId();
  useEffect(() => {
    if (!editing || tab_id === null) return;
    EDITED_TABS.add(tab_id);
    return () => void EDITED_TABS.delete(tab_id);
  }, [editing, tab_id]);
}

/** Opening something in place of such a tab would lose what was typed: it gets a tab of its own. */
export const is_tab_edited = (tab_id: string) => EDITED_TABS.has(tab_id);
