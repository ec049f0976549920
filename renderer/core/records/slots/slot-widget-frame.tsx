import { createContext, type ReactNode, Suspense, useContext, useMemo } from 'react';
import {
  type FullscreenOpener,
  FullscreenOpenerContext,
  set_fullscreen_handoff,
} from '#renderer/core/views/host/fullscreen-handoff.ts';
import { RECORD_PANEL_SLOT } from '#renderer/manifest/record-panels.ts';
import type { SlotContext } from '#renderer/manifest/slots.ts';
import type { SlotReference } from '#renderer/manifest/types/slot-reference.ts';
import { icon_name } from '#renderer/shell/state/icon-names.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { type WidgetPlacement, WidgetPlacementContext } from '#renderer/ui/widget.tsx';
import { stable_json } from './stable-json.ts';
import type { WidgetRenderer } from './widget-contribution.ts';

/** The name of the record whose panels are shown; it completes the title of a widget's own tab. */
export const RecordLabelContext = createContext<string | null>(null);

type SlotWidgetFrameProps = {
  reference: SlotReference;
  module_id: string;
  widget_id: string;
  renderer: WidgetRenderer;
  context: SlotContext;
};

/** One widget of a slot. Inside the shell, its views can be opened in a tab of their own. */
export function SlotWidgetFrame({ reference, module_id, widget_id, renderer, context }: SlotWidgetFrameProps) {
  const actions = useContext(ShellActionsContext);
  const record_label = useContext(RecordLabelContext);
  const name = `${reference} ${module_id}:${widget_id}`;

  const opener = useMemo<FullscreenOpener | null>(() => {
    if (!actions) return null;
    return ({ resourceKind, viewId, title }) => {
      if (resourceKind) set_fullscreen_handoff({ resourceKind, viewId });
      const suffix = reference === RECORD_PANEL_SLOT && record_label ? ` — ${record_label}` : '';
      actions.openTab({
        // Encoded, because element ids are made from it and must hold no space.
        id: `slot:${encodeURIComponent(`${name} ${stable_json(context)}`)}`,
        title: (title || renderer.label) + suffix,
        icon: icon_name(renderer.icon),
        moduleId: module_id,
        content: <PlacedWidget key={name} placement="fullscreen" opener={null} renderer={renderer} context={context} />,
      });
    };
  }, [actions, reference, name, module_id, renderer, context, record_label]);

  return <PlacedWidget key={name} placement="embedded" opener={opener} renderer={renderer} context={context} />;
}

type WidgetContentProps = Pick<SlotWidgetFrameProps, 'renderer' | 'context'>;
type PlacedWidgetProps = WidgetContentProps & { placement: WidgetPlacement; opener: FullscreenOpener | null };

function PlacedWidget({ placement, opener, renderer, context }: PlacedWidgetProps) {
  return (
    <WidgetPlacementContext value={placement}>
      <FullscreenOpenerContext value={opener}>
        <SlotItemBoundary resetKey={stable_json(context)}>
          <WidgetContent renderer={renderer} context={context} />
        </SlotItemBoundary>
      </FullscreenOpenerContext>
    </WidgetPlacementContext>
  );
}

/** A component of its own, so that a renderer that throws does so inside the boundary. */
function WidgetContent({ renderer, context }: WidgetContentProps) {
  return renderer.render(context);
}

/** Keeps the failure, or the wait for lazily loaded code, of one widget or panel away from its neighbours. */
export function SlotItemBoundary({ resetKey, children }: { resetKey?: unknown; children: ReactNode }) {
  return (
    <ScopedErrorBoundary portee="panel" resetKey={resetKey}>
      <Suspense fallback={<Skeleton className="m-2 h-(--row-h)" />}>{children}</Suspense>
    </ScopedErrorBoundary>
  );
}
