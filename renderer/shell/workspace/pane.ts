import { useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import type { PaneId } from '#renderer/shell/state/types.ts';

export const PANE_BODY_CLASSES = 'relative flex min-h-0 min-w-0 flex-col overflow-y-auto';

/** The attributes of a pane's element. The pane takes the workspace focus before the views inside handle an event. */
export function usePaneFocus(pane: PaneId) {
  const { focusedPane, focusPane } = useWorkspaceSplit();
  const take_focus = focusedPane === pane ? undefined : () => focusPane(pane);
  return {
    'data-pane': pane,
    'data-focused': focusedPane === pane || undefined,
    onPointerDownCapture: take_focus,
    onFocusCapture: take_focus,
  };
}
