import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { GraphExplorer, type GraphTexts } from './graph-explorer.tsx';
import { useGraphData } from './use-graph-data.ts';

const TEXTS: GraphTexts = {
  label: 'core.graph.global_label',
  loading: 'core.graph.global_loading',
  error: 'core.graph.global_error',
  empty: 'core.graph.global_empty',
  empty_description: 'core.graph.global_empty_description',
  empty_filter: 'core.graph.empty_filter',
  canvas: 'core.graph.global_aria',
};

/** The graph of the whole firm. */
export function GlobalGraphView() {
  const { requestOpenDocument } = useShellActions();
  const { data, isPending, error, refetch } = useGraphData();
  return (
    <GraphExplorer
      slot="global-graph-view"
      texts={TEXTS}
      graph={data}
      isLoading={isPending}
      loadingHeader={<Skeleton className="h-6 w-1/3" />}
      failure={error ? { detail: error.message, retry: () => void refetch() } : undefined}
      onDocumentClick={({ id, document_id, label }) => {
        if (document_id) requestOpenDocument(document_id, label);
        else console.warn('GRAPH_NODE_DOCUMENT_SANS_ID', id);
      }}
    />
  );
}
