import type { ReactNode } from 'react';
import { LocalInspectorHost } from '#renderer/core/records/inspector/local-inspector.tsx';
import { useWidgetContext } from '#renderer/ui/widget.tsx';

/** Shows a table's row panel beside it in the settings, which cover the frame's inspector. In a tab, that one serves. */
export function RowPanelHost({ children }: { children: ReactNode }) {
  if (useWidgetContext() === 'fullscreen') return children;
  return (
    <div className="h-[clamp(22rem,70vh,56rem)]">
      <LocalInspectorHost>{children}</LocalInspectorHost>
    </div>
  );
}
