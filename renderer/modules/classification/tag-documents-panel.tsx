/*
 * Reads the documents of one tag and shows exactly one of four states: error, loading, empty or
 * the list. The query is keyed by the label, so another tag has its own cache entry.
 */
import { useQuery } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { read_tag_documents, type TagDocument } from './taxonomy-usage.ts';

/**
 * The estimate given to `ListView`. `document_line` truncates a title to a single line, which
 * keeps the rows at one height.
 */
const ROW_HEIGHT = 32;

/** The most recent documents that carry a tag, given by its label. */
export function TagDocumentsPanel({ etiquette }: { etiquette: string }) {
  const t = useTranslate();
  const { data, error, refetch } = useQuery({
    queryKey: useQueryKeys().documentsParEtiquette(etiquette),
    staleTime: QUERY_FRESHNESS.liste,
    // Passing the signal on lets the query cancel a read that nobody is waiting for any more.
    queryFn: ({ signal }) => read_tag_documents(etiquette, signal),
  });

  // Tested before `data`, since a failed refetch leaves the earlier documents in place: the error
  // then replaces them.
  if (error) {
    const message = t('settings.tags_settings.documents_error');
    return <ErrorState className="m-3" message={message} detail={error.message} retry={refetch} />;
  }
  if (!data) {
    return (
      <div role="status" aria-label={t('settings.tags_settings.loading_documents')} className="p-3">
        <Skeleton className="h-24" />
      </div>
    );
  }
  const { documents, total } = data;
  if (documents.length === 0) {
    return (
      <EmptyState
        headingLevel="h5"
        title={t('settings.tags_settings.no_document')}
        description={t('settings.tags_settings.no_active_document')}
      />
    );
  }
  // With 20 documents read out of 57, the line above the list gives both numbers; when all were
  // read it is left out.
  return (
    <div data-slot="tag-documents" className="flex flex-col gap-2 p-3">
      {total > documents.length && (
        <p className="text-small text-text-secondary">
          {t('settings.tags_settings.preview_recent', { count: documents.length, total })}
        </p>
      )}
      <ListView
        items={documents}
        getItemKey={({ id }) => id}
        renderItem={document_line}
        estimateSize={ROW_HEIGHT}
        role="list"
        itemRole="listitem"
        ariaLabel={t('settings.tags_settings.documents_with_tag', { tag: etiquette })}
      />
    </div>
  );
}

/**
 * The `title` attribute keeps the full text within reach when the line is cut.
 */
function document_line({ title }: TagDocument) {
  return (
    <p title={title} className="truncate py-1 text-small text-text-primary">
      {title}
    </p>
  );
}
