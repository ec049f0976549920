import { type ReactNode, useMemo, useState } from 'react';
import { EMPTY_GRAPH, type GraphData } from '#renderer/app/clients/graph.ts';
import { filter_graph, node_entry, without_tag_nodes } from '#renderer/app/clients/graph-filters.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import type { GraphEdgeClick, GraphNodeClick } from './graph-drawing.ts';
import { GraphToolbar } from './graph-toolbar.tsx';
import { load_graph_canvas } from './load-graph-canvas.ts';
import { GraphPathExplainer } from './path-explainer.tsx';
import { useGraphFilters } from './use-graph-filters.ts';
import { useLazyModule } from './use-lazy-module.ts';

export type GraphTexts = Record<
  'label' | 'loading' | 'error' | 'empty' | 'empty_description' | 'empty_filter' | 'canvas',
  TextKey
>;

type GraphExplorerProps = {
  slot: string;
  texts: GraphTexts;
  graph: GraphData | undefined;
  /** The node whose neighbours are shown: no filter hides it, and alone it makes an empty graph. */
  focusId?: string | null;
  isLoading: boolean;
  /** Shown above the skeleton while the graph is read. */
  loadingHeader?: ReactNode;
  failure?: { detail?: string; retry: () => void };
  onDocumentClick: (node: GraphNodeClick) => void;
};

/** Shared by the local and the global graph: filters, the drawing or its placeholder, and the footer. */
export function GraphExplorer(props: GraphExplorerProps) {
  const { slot, texts, graph = EMPTY_GRAPH, focusId, failure } = props;
  const t = useTranslate();
  const { typeFilter, setTypeFilter, text, setText, debouncedText } = useGraphFilters();
  const { value: GraphCanvas, error: module_error, retry: retry_module } = useLazyModule(load_graph_canvas);
  const [{ node, edge }, select] = useState<{ node?: GraphNodeClick; edge?: GraphEdgeClick }>({});
  const whole = useMemo(() => without_tag_nodes(graph), [graph]);
  const shown = useMemo(
    () => filter_graph(whole, typeFilter, debouncedText, focusId),
    [whole, typeFilter, debouncedText, focusId],
  );
  const node_by_id = useMemo(() => new Map(shown.nodes.map(node_entry)), [shown]);

  function body() {
    const is_empty = ({ nodes }: GraphData) => nodes.length <= (focusId ? 1 : 0);
    if (props.isLoading) return <Loading label={t(texts.loading)} header={props.loadingHeader} />;
    if (failure) return <ErrorState message={t(texts.error)} {...failure} className="h-full" />;
    if (is_empty(whole)) {
      return (
        <EmptyState
          headingLevel="h4"
          title={t(texts.empty)}
          description={t(texts.empty_description)}
          className="min-h-full"
        />
      );
    }
    if (is_empty(shown)) {
      return (
        <EmptyState
          data-slot="graph-empty-filter"
          density="band"
          headingLevel="h6"
          title={t(texts.empty_filter)}
          className="p-3"
        />
      );
    }
    if (module_error) {
      return (
        <ErrorState
          message={t(texts.error)}
          detail={t('core.graph.module_error')}
          retry={retry_module}
          className="h-full"
        />
      );
    }
    if (!GraphCanvas) return <Loading label={t(texts.loading)} />;
    return (
      <GraphCanvas
        data={shown}
        ariaLabel={t(texts.canvas, { nodes: shown.nodes.length, edges: shown.edges.length })}
        className="absolute inset-0"
        onEdgeClick={(tapped) => select({ edge: tapped })}
        onNodeClick={(tapped) => {
          select({ node: tapped });
          if (tapped.type === 'document') props.onDocumentClick(tapped);
        }}
      />
    );
  }

  return (
    <section data-slot={slot} aria-label={t(texts.label)} className="flex h-full min-h-0 flex-col bg-surface-core">
      <GraphToolbar typeFilter={typeFilter} onTypeFilterChange={setTypeFilter} text={text} onTextChange={setText} />
      <div className="relative min-h-0 flex-1 overflow-y-auto">{body()}</div>
      <GraphPathExplainer
        edge={edge && node_by_id.has(edge.source) && node_by_id.has(edge.target) ? edge : null}
        node={node && node_by_id.has(node.id) ? node : null}
        nodeById={node_by_id}
      />
    </section>
  );
}

function Loading({ label, header }: { label: string; header?: ReactNode }) {
  return (
    <div role="status" aria-label={label} className="flex h-full flex-col gap-3 p-3">
      {header}
      <Skeleton className="flex-1" />
    </div>
  );
}
