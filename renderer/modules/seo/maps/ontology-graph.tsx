/*
 * Draws the members of a cluster and the relations between them, with a legend above and the text
 * of the last clicked element below. The cluster is first reduced to nodes and edges, and that
 * result feeds the empty state, the counts read out by assistive technology and the canvas. The
 * canvas is loaded only when there is at least one node to draw, with a skeleton while it loads
 * and a message if loading fails.
 */
import { useMemo, useState } from 'react';
import type { SeoOntologyCluster } from '#contract/seo/ontology.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { GraphLegend } from '#renderer/modules/classification/graph/graph-legend.tsx';
import { load_graph_canvas } from '#renderer/modules/classification/graph/load-graph-canvas.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { SEO_NOTE_CLASSES } from '../data/seo-panel.tsx';
import { cluster_graph_data } from './map-rows.ts';

/**
 * Created once at module level: doing this inside the component would give a new component type on
 * each render, and the canvas would be mounted afresh each time.
 */
const GraphCanvas = lazy_component(load_graph_canvas);

/** The subjects of a cluster as a graph. A click on a subject or an arrow shows its text underneath. */
export function OntologyGraphView({ card }: { card: SeoOntologyCluster }) {
  const t = useTranslate();
  // The memo gives the canvas the same data object when only the caption changes, so a click does
  // not hand it a new graph.
  const data = useMemo(() => cluster_graph_data(card), [card]);
  // Undefined until the first click, which keeps the footer hidden. Nodes and edges share this one
  // caption, so each click replaces the previous text.
  const [caption, set_caption] = useState<string>();
  // Counts what is drawn, not what the cluster lists: relations that leave the cluster are already
  // filtered out.
  const counts = { nodes: String(data.nodes.length), edges: String(data.edges.length) };
  return (
    <section
      data-slot="seo-ontology-graph"
      aria-label={t('seo.ontology_graph_view.cluster_map_aria')}
      className="divide-y divide-border-subtle overflow-hidden rounded-lg border border-border-subtle"
    >
      <header className="px-3 py-2">
        <GraphLegend show_document={false} entity_label={t('seo.ontology_graph_view.subject_legend')} />
      </header>
      <div className="h-[22rem]">
        {data.nodes.length === 0 ? (
          <EmptyState
            className="h-full"
            headingLevel="h4"
            title={t('seo.ontology_graph_view.empty_title')}
            description={t('seo.ontology_graph_view.empty_description')}
          />
        ) : (
          <LazyBoundary
            errorMessage={t('seo.ontology_graph_view.map_load_error')}
            fallback={
              <div role="status" aria-label={t('seo.ontology_graph_view.map_loading')} className="h-full">
                <Skeleton className="size-full" />
              </div>
            }
          >
            <GraphCanvas
              data={data}
              ariaLabel={t('seo.ontology_graph_view.map_aria', counts)}
              onNodeClick={({ label }) => set_caption(label)}
              onEdgeClick={({ label }) => set_caption(label)}
            />
          </LazyBoundary>
        )}
      </div>
      {caption !== undefined && <footer className={`px-3 py-2 wrap-anywhere ${SEO_NOTE_CLASSES}`}>{caption}</footer>}
    </section>
  );
}
