import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { GraphExplorer, type GraphTexts } from './graph-explorer.tsx';
import { useDocumentGraphNode, useGraphData } from './use-graph-data.ts';

const TEXTS: GraphTexts = {
  label: 'core.graph.local_label',
  loading: 'core.graph.local_loading',
  error: 'core.graph.local_error',
  empty: 'core.graph.local_empty',
  empty_description: 'core.graph.local_empty_description',
  empty_filter: 'core.graph.local_empty_filter',
  canvas: 'core.graph.local_aria',
};

const TRASHED_TEXTS: GraphTexts = {
  ...TEXTS,
  empty: 'core.document_deletion.restore_first',
  empty_description: 'core.document_deletion.links_kept',
};

/** The neighbours of one document or record. A trashed document has none until it is restored. */
export function LocalGraphView({ documentId, isTrashed }: { documentId: string; isTrashed?: boolean }) {
  const { requestOpenDocument } = useShellActions();
  const node = useDocumentGraphNode(documentId);
  const root = node.data ?? null;
  const graph = useGraphData({ rootNoeudId: root, depth: 1, enabled: root !== null });
  // Without a root the query has the key of the whole firm's graph, which this view must neither show nor fetch.
  const around = root === null ? undefined : graph;

  function retry() {
    void node.refetch();
    void around?.refetch();
  }

  return (
    <GraphExplorer
      key={documentId}
      slot="local-graph-view"
      texts={isTrashed ? TRASHED_TEXTS : TEXTS}
      graph={around?.data}
      focusId={root}
      isLoading={node.isPending || around?.isPending === true}
      failure={node.isError || around?.isError ? { retry } : undefined}
      onDocumentClick={({ document_id, label }) => {
        if (document_id && document_id !== documentId) requestOpenDocument(document_id, label);
      }}
    />
  );
}
