import { useEffect } from 'react';
import { type InspectorPanels, useSetInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';

/** Hands memoised panels to the nearest inspector. Being a component of its own, it alone redraws when they are set. */
export function PanelHandover({ panels }: { panels: InspectorPanels | null }) {
  const set_panels = useSetInspectorPanels();
  useEffect(() => {
    if (!panels) return;
    set_panels(panels);
    return () => set_panels(null);
  }, [panels, set_panels]);
  return null;
}
