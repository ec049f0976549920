import type { UseQueryResult } from '@tanstack/react-query';
import { MarkdownView } from '#renderer/core/files/markdown-view.tsx';
import { EntityContextMenu } from '#renderer/core/records/inspector/entity-context-menu.tsx';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { type ObjectActions, useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { TextSkeleton } from '../reader/text-skeleton.tsx';
import { CitationLink } from './citation-link.tsx';
import type { RequestDelete } from './document-delete.tsx';
import { passage_ref, useOpenChunk } from './open-chunk.tsx';
import { type DocumentHit, excerpt_of, is_stale, search_error_message, validity_text } from './search-hits.ts';

type SearchResultsListProps = {
  query: string;
  results: UseQueryResult<DocumentHit[]>;
  periodTo: string;
  periodInverted: boolean;
  onRequestDelete: RequestDelete;
};

export function SearchResultsList({ query, results, periodInverted, ...item }: SearchResultsListProps) {
  const t = useTranslate();
  const { actionsFor, errorToast } = useObjectActions('search-results-menu-error-toast');

  if (periodInverted) {
    return (
      <EmptyState
        title={t('search.search_results.invalid_period')}
        description={t('search.search_results.invalid_period_description')}
      />
    );
  }
  // An earlier search that found nothing says nothing about this one.
  if (results.isPending || (results.isPlaceholderData && results.data.length === 0)) {
    return (
      <PendingState label={t('search.search_results.searching')} className="max-w-(--reading-width) gap-5 px-5">
        <TextSkeleton />
        <TextSkeleton />
        <TextSkeleton />
      </PendingState>
    );
  }
  if (results.isError) {
    return <ErrorState className="mx-5" message={t(search_error_message(results.error))} retry={results.refetch} />;
  }
  if (results.data.length === 0) {
    return (
      <EmptyState
        title={t('search.search_results.not_found')}
        description={
          <>
            {t('search.search_results.no_match', { query })}
            {/* Otherwise a check for conflicts of interest would read that the firm doesn't know this person. */}
            <span className="mt-3 block text-text-primary">{t('search.search_results.searched_places')}</span>
          </>
        }
      />
    );
  }
  return (
    <>
      <ListView
        role="list"
        itemRole="listitem"
        ariaLabel={t('search.search_results.documents_found')}
        items={results.data}
        getItemKey={({ document_id }) => document_id}
        estimateSize={150}
        gap={24}
        className={merge_classes('min-h-0 flex-1 px-5 pt-1 pb-5', results.isPlaceholderData && 'opacity-60')}
        renderItem={(hit) => <SearchResultItem hit={hit} query={query} actionsFor={actionsFor} {...item} />}
      />
      {errorToast}
    </>
  );
}

type SearchResultItemProps = Pick<SearchResultsListProps, 'query' | 'periodTo' | 'onRequestDelete'> &
  Pick<ObjectActions, 'actionsFor'> & { hit: DocumentHit };

function SearchResultItem({ hit, query, periodTo, actionsFor, onRequestDelete }: SearchResultItemProps) {
  const t = useTranslate();
  const { best_chunk: passage, title, match_count: count } = hit;
  const { open_in_place, open_in_new_tab } = useOpenChunk(passage, title, passage.content);
  const reference = passage_ref(passage, title);
  const date = validity_text(passage, useWriteDate());
  return (
    <EntityContextMenu
      entityRef={reference}
      actions={actionsFor(reference, { openChunk: open_in_new_tab, requestDelete: onRequestDelete })}
    >
      <div data-slot="search-result" className="flex max-w-(--reading-width) flex-col gap-1">
        <button
          type="button"
          className="wrap-anywhere cursor-pointer self-start rounded-sm text-start font-semibold text-accent text-h4 leading-heading hover:underline"
          onClick={open_in_place}
        >
          {title}
        </button>
        {/* The clamp does not count the rows of a table: the height holds the column names and the row that answers. */}
        <MarkdownView className="line-clamp-3 max-h-[5lh] text-body **:my-0">{excerpt_of(passage, query)}</MarkdownView>
        <div className="flex flex-wrap items-center gap-x-3 text-meta text-text-secondary">
          <CitationLink passage={passage} excerpt={passage.content} />
          <span>{t('search.search_results.match_count', { count })}</span>
          {date && <span>{t('search.search_results.validity', { date })}</span>}
          {is_stale(passage, periodTo) && (
            <Badge tone="warning" title={t('search.search_results.stale_tooltip')}>
              {t('search.search_results.stale')}
            </Badge>
          )}
        </div>
      </div>
    </EntityContextMenu>
  );
}
