/*
 * Lays out one inspector panel as a title band above a body that scrolls on its own. The element
 * at the end of the band is handed down through context so that the content can place controls
 * there, and a second context tells the content which record it edits. The error boundary sits
 * inside the body, so the band stays in place when the content throws.
 */
import { type ReactNode, Suspense, useCallback, useId, useState } from 'react';
import { EditedRecordContext } from '#renderer/core/views/cells/left-edits.ts';
import { FrameBandTargetContext } from '#renderer/shell/state/frame-band-target.tsx';
import { useInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';

type InspectorPaneProps = { titre: string; children?: ReactNode; region?: boolean };

/** A title band, into which the content can put its controls, above a scrolling body. */
export function InspectorPane({ titre, children, region = true }: InspectorPaneProps) {
  const title_id = useId();
  // The state setter serves as the ref: the content renders again once the band element exists. On
  // the first render the target is still null.
  const [band_actions, set_band_actions] = useState<HTMLElement | null>(null);
  // The subject's title wins over the panel's own, so an edit is attributed to "Bail" rather than
  // to "Métadonnées".
  const label = useInspectorPanels()?.subjectTitle ?? titre;
  // Keeps its identity until the label changes, which spares the context's consumers needless
  // renders.
  const edited_record = useCallback(() => ({ label }), [label]);
  return (
    <div data-slot="inspector-pane" className="flex h-full min-h-0 min-w-0 flex-col">
      <div className="flex min-h-(--row-h) shrink-0 items-center gap-2 border-border-subtle border-b px-(--transposed-gutter)">
        <span id={title_id} title={titre} className="min-w-0 truncate font-semibold text-small">
          {titre}
        </span>
        <div
          ref={set_band_actions}
          data-slot="inspector-band-actions"
          className="flex grow items-center justify-end gap-1"
        />
      </div>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: it is only labelled when it is a region */}
      <div
        role={region ? 'region' : undefined}
        aria-labelledby={region ? title_id : undefined}
        tabIndex={0}
        className="relative flex min-h-0 flex-1 flex-col overflow-y-auto -outline-offset-2"
      >
        <FrameBandTargetContext value={band_actions}>
          <ScopedErrorBoundary portee="panel" resetKey={children}>
            <Suspense>
              <EditedRecordContext value={edited_record}>{children}</EditedRecordContext>
            </Suspense>
          </ScopedErrorBoundary>
        </FrameBandTargetContext>
      </div>
    </div>
  );
}
