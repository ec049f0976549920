/*
 * Lists the relations of one node as label and value rows, taken from a graph query that the
 * caller runs and passes in. Loading, failure and an empty result each return early, so the list
 * itself is built only when there is at least one edge.
 */
import type { UseQueryResult } from '@tanstack/react-query';
import type { GraphData } from '#renderer/app/clients/graph.ts';
import { MetaPlaceholder, MetaRow } from '#renderer/core/records/sheet/field-list.tsx';
import { SHEET_GRID_CLASSES } from '#renderer/core/views/cells/sheet-row.tsx';
import { family_icon } from '#renderer/core/views/model/field-families.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';

const NOTE_CLASSES = 'px-3 py-2 text-small text-text-secondary';

/** Every edge of the graph that starts or ends at the node, also those that no relation column shows. */
export function GraphRelations({ nodeId, graph }: { nodeId: string; graph: UseQueryResult<GraphData> }) {
  const t = useTranslate();
  if (graph.isLoading) return <p className={NOTE_CLASSES}>{t('generated.panel.pending')}</p>;
  if (graph.isError) {
    return (
      <InlineAlert tone="error" slot="meta-graphe-erreur">
        {t('generated.panel.graph_unavailable', { detail: graph.error.message })}
      </InlineAlert>
    );
  }
  // An edge from the node to itself meets both conditions but is listed once.
  const edges = graph.data?.edges.filter(({ source, target }) => source === nodeId || target === nodeId) ?? [];
  if (edges.length === 0) return <p className={NOTE_CLASSES}>{t('generated.panel.no_relation')}</p>;

  // Edges carry only ids, so the names of their ends are looked up here. An end that is absent or
  // has an empty label shows the placeholder.
  const labels = new Map(graph.data?.nodes.map(({ id, label }) => [id, label]));
  return (
    <dl className={SHEET_GRID_CLASSES}>
      {edges.map(({ source, target, type, label }) => {
        // For node A, an edge from A to B keeps its label and shows B; an edge from B to A gets
        // the reversed wording and also shows B.
        const is_outgoing = source === nodeId;
        return (
          <MetaRow
            key={`${source}:${target}:${type}`}
            icone={family_icon('relations')}
            label={is_outgoing ? label : t('generated.panel.relation_from', { label })}
          >
            <span data-slot="meta-relation" data-type={type}>
              {labels.get(is_outgoing ? target : source) || (
                <MetaPlaceholder>{t('generated.panel.node_unnamed')}</MetaPlaceholder>
              )}
            </span>
          </MetaRow>
        );
      })}
    </dl>
  );
}
