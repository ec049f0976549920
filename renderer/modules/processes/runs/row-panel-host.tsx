import type { ReactNode } from 'react';
import { LocalInspectorHost } from '#renderer/core/records/inspector/local-inspector.tsx';
import { useLocalInspector } from '#renderer/shell/state/inspector-panels.ts';
import { useWidgetContext } from '#renderer/ui/widget.tsx';

const FIXED_HEIGHT = 'h-[clamp(22rem,70vh,56rem)]';
const HEIGHT_WITH_PANEL = 'has-data-[slot=local-inspector]:h-[clamp(22rem,70vh,56rem)]';

type RowPanelHostProps = {
  children: ReactNode;
  /** Takes only the table's own height until a row panel opens, for a page of several tables. */
  fitsContent?: boolean;
};

/** Shows a table's row panel beside it in the settings, which cover the frame's inspector. In a tab, that one serves. */
export function RowPanelHost({ children, fitsContent = false }: RowPanelHostProps) {
  const has_inspector = useLocalInspector();
  if (useWidgetContext() === 'fullscreen' || has_inspector) return children;
  return (
    <div className={fitsContent ? HEIGHT_WITH_PANEL : FIXED_HEIGHT}>
      <LocalInspectorHost>{children}</LocalInspectorHost>
    </div>
  );
}
