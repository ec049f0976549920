import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { MetaFieldList } from '#renderer/core/records/sheet/field-list.tsx';
import { useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { LibraryDocument } from '#renderer/modules/dashboard/library-answers.ts';
import {
  RAG_COLLECTION_FIELDS,
  RAG_DOCUMENTS_FIELDS,
  RAG_DOCUMENTS_VISIBLE_FIELDS,
} from '#renderer/modules/dashboard/library-fields.ts';
import { read_all_rag_documents } from '#renderer/modules/dashboard/library-reads.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { library_state_query } from './ai-queries.ts';
import { RagDocumentPassages } from './document-passages.tsx';
import { document_row, document_row_name, library_status, RAG_LIBRARY_VIEWS } from './library-rows.ts';

const RESOURCE_KIND = 'settings:rag';
const SYSTEM_VIEWS = system_view_descriptors(RESOURCE_KIND, RAG_LIBRARY_VIEWS);

const library_documents_query = (keys: QueryKeys) => ({
  queryKey: keys.ragParDocument,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: ({ signal }: { signal: AbortSignal }) => read_all_rag_documents(signal),
});

const row_id = ({ document_id }: LibraryDocument) => document_id;

export const RagSettings = () => <RagLibraryView />;

/** The state of the vectorised library, and its documents with their passages. */
export function RagLibraryView() {
  const t = useTranslate();
  const documents = useQuery(library_documents_query(useQueryKeys()));
  return (
    <section data-slot="rag-settings" className="flex flex-col gap-4">
      <Widget title={t('settings.rag_settings.library_status')} headingLevel="h4">
        <LibraryStatus documents={documents} />
      </Widget>
      <DocumentsTable documents={documents} />
    </section>
  );
}

type DocumentsProps = { documents: UseQueryResult<LibraryDocument[]> };

function LibraryStatus({ documents }: DocumentsProps) {
  const t = useTranslate();
  const state = useQuery(library_state_query(useQueryKeys()));
  const status = useMemo(
    () => state.data && documents.data && library_status(state.data, documents.data, t),
    [state.data, documents.data, t],
  );
  const error = state.error ?? documents.error;
  if (error) {
    const refetch = () => Promise.all([state, documents].filter((read) => read.isError).map((read) => read.refetch()));
    return <ReadFailure read={{ error, refetch }} message="settings.rag_settings.read_library_error" />;
  }
  if (!status) {
    return (
      <PendingState label={t('settings.rag_settings.loading_library_status')}>
        <Skeleton className="h-40 w-full" />
      </PendingState>
    );
  }
  return <MetaFieldList descriptors={RAG_COLLECTION_FIELDS} row={status} />;
}

function DocumentsTable({ documents }: DocumentsProps) {
  const t = useTranslate();
  const read_state = useReadState(documents);
  const rows = useMemo(() => (documents.data ?? []).map(document_row), [documents.data]);
  const row_name = useCallback((row: LibraryDocument) => document_row_name(row, t), [t]);

  const { active, selection } = useActiveRow(rows, row_id);
  const panels = useMemo(() => {
    if (!active) return undefined;
    const { document_id, passages, statut } = active;
    const content = <RagDocumentPassages key={document_id} documentId={document_id} total={passages} statut={statut} />;
    return {
      rowPanelTitle: active.titre,
      rowPanel: <MetaFieldGroups descriptors={RAG_DOCUMENTS_VISIBLE_FIELDS} row={active} />,
      rowPanelExtras: [
        { value: 'passages', label: t('settings.rag_settings.passages'), icon: Icon.TextLines, content },
      ],
    };
  }, [active, t]);

  return (
    <SettingsDataset resourceKind={RESOURCE_KIND}>
      <RowPanelHost fitsContent>
        <ViewWidget
          {...read_state}
          {...selection}
          {...panels}
          title={t('settings.rag_settings.library_documents', { count: documents.isSuccess ? rows.length : '—' })}
          headingLevel="h4"
          resourceKind={RESOURCE_KIND}
          systemViews={SYSTEM_VIEWS}
          viewId={SYSTEM_VIEWS[0]?.id}
          config={RAG_LIBRARY_VIEWS[0]?.config}
          descriptors={RAG_DOCUMENTS_FIELDS}
          data={rows}
          rowIdentityLabel={row_name}
          emptyTitle={t('settings.rag_settings.no_documents')}
          emptyDescription={t('settings.rag_settings.empty_library')}
          bodyHeight="clamp(18rem, 56vh, 48rem)"
          largeurs_adaptatives
        />
      </RowPanelHost>
    </SettingsDataset>
  );
}
