/*
 * Renders the strip under a graph that explains the current selection. A tapped link wins over a
 * tapped node, and with neither a hint is shown. A link carries only the ids of its two ends, so
 * their labels and types are looked up in `nodeById`, while a tapped node brings its own. The
 * small node and icon components below keep both forms consistent.
 */
import type { GraphNode } from '#renderer/app/clients/graph.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import type { GraphEdgeClick, GraphNodeClick } from './graph-drawing.ts';

export type GraphPathExplainerProps = {
  /**
   * When this is set, `node` is ignored.
   */
  edge: GraphEdgeClick | null;
  node: GraphNodeClick | null;
  /**
   * An end that is absent here is still drawn, with the text for an unknown node.
   */
  nodeById: ReadonlyMap<string, GraphNode>;
  /**
   * Merged after the shared footer classes in all three forms.
   */
  className?: string;
};

/** The footer of a graph: the path of the tapped link, or the full label of the tapped node. */
export function GraphPathExplainer({ edge, node, nodeById, className }: GraphPathExplainerProps) {
  const t = useTranslate();
  const footer_classes = merge_classes('shrink-0 border-t border-border-subtle px-3 py-2 text-small', className);
  // Without a label the link shows its raw type; a proposed one gets a badge instead of italics.
  if (edge) {
    return (
      <section
        data-slot="path-explainer"
        aria-label={t('core.graph.path_label')}
        className={`flex flex-wrap items-center gap-2 ${footer_classes}`}
      >
        <GraphPathNode node={nodeById.get(edge.source)} />
        <span data-slot="path-relation" className="inline-flex items-center gap-1 text-text-secondary">
          <Icon.ChevronRight className="size-3 shrink-0" />
          {edge.is_proposed ? (
            <Badge size="compact" state="proposed" title={t('approvals.fields.proposal')}>
              {edge.label || edge.type}
            </Badge>
          ) : (
            <i>{edge.label || edge.type}</i>
          )}
          <Icon.ChevronRight className="size-3 shrink-0" />
        </span>
        <GraphPathNode node={nodeById.get(edge.target)} />
      </section>
    );
  }
  if (node) {
    // A type outside this map is shown as its raw code.
    const kinds = new Map([
      ['document', t('core.graph.node_document')],
      ['entite', t('core.graph.node_entity')],
    ]);
    return (
      <section
        data-slot="graph-node-selection"
        aria-label={t('core.graph.selected_object')}
        className={`flex items-center gap-2 ${footer_classes}`}
      >
        <GraphNodeIcon type={node.type} />
        <span className="min-w-0 flex-1 wrap-anywhere">{node.label}</span>
        <span className="shrink-0 text-text-secondary">{kinds.get(node.type) ?? node.type}</span>
      </section>
    );
  }
  return (
    <EmptyState
      data-slot="path-explainer-empty"
      density="band"
      headingLevel="h6"
      title={t('core.graph.explain_hint')}
      className={footer_classes}
    />
  );
}

/**
 * The label is cut at 12rem, so the title carries it in full. Without a node there is neither
 * title nor icon.
 */
export function GraphPathNode({ node }: { node?: GraphNode }) {
  const t = useTranslate();
  return (
    <span
      data-slot="path-node"
      title={node?.label}
      className="inline-flex min-w-0 max-w-[12rem] items-center gap-1 font-medium"
    >
      {node && <GraphNodeIcon type={node.type} />}
      <span className="truncate">{node ? node.label : t('core.graph.unknown_node')}</span>
    </span>
  );
}

/**
 * Anything but 'document' gets the network icon, including types not known here.
 */
export function GraphNodeIcon({ type }: { type: string }) {
  const Glyph = type === 'document' ? Icon.FileText : Icon.Network;
  return <Glyph className="size-4 shrink-0 text-text-secondary" />;
}
