import { useQuery } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { DocumentPassage } from '#renderer/modules/dashboard/library-answers.ts';
import { RAG_DOCUMENT_PASSAGES_LIMIT, read_document_passages } from '#renderer/modules/dashboard/library-reads.ts';
import { document_status_label } from '#renderer/modules/documentation/data/document-fields.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { passage_details } from './library-rows.ts';

const ESTIMATED_PASSAGE_HEIGHT = 72;

type RagDocumentPassagesProps = {
  documentId: string;
  /** How many passages the document has in all. */
  total: number;
  statut: string;
};

const passage_rank = ({ rang }: DocumentPassage) => rang;
/** The list holds no control, so its items take the focus: the keyboard can then scroll it. */
const focusable_item = () => ({ tabIndex: 0 });

/** The first passages of a document, as a tab of its row panel. */
export function RagDocumentPassages({ documentId, total, statut }: RagDocumentPassagesProps) {
  const t = useTranslate();
  const write_date = useWriteDate();
  const read = useQuery({
    queryKey: useQueryKeys().ragPassages(documentId),
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: ({ signal }) => read_document_passages(documentId, RAG_DOCUMENT_PASSAGES_LIMIT, signal),
  });
  if (read.isError) return <ReadFailure read={read} message="settings.rag_settings.read_passages_error" />;
  if (read.isPending) {
    return (
      <PendingState label={t('settings.rag_settings.loading_passages')} className="p-3">
        <Skeleton className="h-24 w-full" />
      </PendingState>
    );
  }

  const count = read.data.length;
  if (count === 0) {
    const description =
      statut === 'pending' || statut === 'processing'
        ? t('settings.rag_settings.processing_pending')
        : t('settings.rag_settings.not_indexed', { status: document_status_label(statut) });
    return <EmptyState title={t('settings.rag_settings.no_passages')} description={description} />;
  }
  const caption = count === 1 ? 'settings.rag_settings.preview_first' : 'settings.rag_settings.preview_many';
  return (
    <div data-slot="rag-document-passages" className="flex h-full min-h-0 flex-col">
      {total > count && <p className="px-3 py-2 text-small text-text-secondary">{t(caption, { count, total })}</p>}
      <ListView
        items={read.data}
        getItemKey={passage_rank}
        estimateSize={ESTIMATED_PASSAGE_HEIGHT}
        role="list"
        itemRole="listitem"
        itemProps={focusable_item}
        ariaLabel={t('settings.rag_settings.document_passages')}
        className="min-h-0 flex-1"
        renderItem={(passage) => (
          <div className="flex flex-col gap-1 px-3 py-2">
            <p className="text-small text-text-secondary">{passage_details(passage, t, write_date)}</p>
            <p className="wrap-anywhere whitespace-pre-wrap">{passage.texte}</p>
          </div>
        )}
      />
    </div>
  );
}
