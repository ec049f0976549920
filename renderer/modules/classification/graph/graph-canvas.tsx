import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { GraphData } from '#renderer/app/clients/graph.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { create_graph_drawing, type GraphDrawing, type GraphEdgeClick, type GraphNodeClick } from './graph-drawing.ts';

export type GraphCanvasProps = {
  /** Both ends of every link must be among the nodes. */
  data: GraphData;
  ariaLabel: string;
  onNodeClick?: (node: GraphNodeClick) => void;
  onEdgeClick?: (edge: GraphEdgeClick) => void;
  className?: string;
};

/** Draws a graph. This module brings the drawing library with it: load it on demand, with `load_graph_canvas`. */
export function GraphCanvas(props: GraphCanvasProps) {
  const [attempt, set_attempt] = useState(0);
  return <DrawingAttempt key={attempt} {...props} retry={() => set_attempt(attempt + 1)} />;
}

function DrawingAttempt({
  data,
  ariaLabel,
  onNodeClick,
  onEdgeClick,
  className,
  retry,
}: GraphCanvasProps & { retry: () => void }) {
  const t = useTranslate();
  const container = useRef<HTMLDivElement>(null);
  const drawing = useRef<GraphDrawing>(undefined);
  const [error, set_error] = useState<string | null>(null);
  const click_node = useEffectEvent((node: GraphNodeClick) => onNodeClick?.(node));
  const click_edge = useEffectEvent((edge: GraphEdgeClick) => onEdgeClick?.(edge));

  useEffect(() => {
    if (!container.current) return;
    drawing.current = create_graph_drawing(container.current, {
      onNodeClick: click_node,
      onEdgeClick: click_edge,
      onError: set_error,
      onReady: () => set_error(null),
    });
    return () => drawing.current?.destroy();
  }, []);
  useEffect(() => drawing.current?.show(data), [data]);

  return (
    <div className={merge_classes('relative size-full', className)}>
      <div
        ref={container}
        role="img"
        aria-label={ariaLabel}
        aria-hidden={error !== null || undefined}
        data-slot="graph-canvas"
        className="relative size-full overflow-hidden bg-surface-core"
      />
      {error !== null && (
        <ErrorState
          message={t('core.graph.render_error')}
          technicalDetail={error}
          retry={retry}
          className="absolute inset-0 bg-surface-core"
        />
      )}
    </div>
  );
}
