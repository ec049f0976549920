import { useContext, useEffect, useEffectEvent, useRef } from 'react';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { TabReopenedContext, useRecordPanelTabId } from '#renderer/shell/state/tab-context.ts';

/** Runs when the tab is opened again, as from the explorer: it must then show what its entry names. */
export function useTabReopened(on_reopened: () => void): void {
  const count = useContext(TabReopenedContext);
  const seen = useRef(count);
  const reopened = useEffectEvent(on_reopened);
  useEffect(() => {
    if (seen.current !== count) reopened();
    seen.current = count;
  }, [count]);
}

/** Null gives the tab its own title back. Opening a tab again also does, so the title is then set once more. */
export function useTabTitle(title: string | null, enabled = true): void {
  const tab_id = useRecordPanelTabId();
  const count = useContext(TabReopenedContext);
  const rename = useContext(ShellActionsContext)?.renameTab;
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (enabled && tab_id) rename?.(tab_id, title);
  }, [enabled, tab_id, title, rename, count]);
}
