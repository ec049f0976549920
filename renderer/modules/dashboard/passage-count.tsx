import { useQuery } from '@tanstack/react-query';
import { useContext, useMemo } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { failure_text } from '#renderer/modules/tables/sql/failure-text.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { RAG_COLLECTION_FIELDS } from './library-fields.ts';
import { read_rag_collection_state } from './library-reads.ts';
import { WidgetSourceAction } from './source-action.tsx';

const PASSAGE_COUNT_RESOURCE_KIND = 'settings:rag-passages';

const PASSAGE_COUNT_CONFIG: ViewConfig = {
  ...DEFAULT_VIEW_CONFIG,
  template: 'stat',
  statMeasureKey: 'passages',
  statAggregate: 'sum',
};

const DESCRIPTORS = RAG_COLLECTION_FIELDS.filter(({ key }) => key === 'passages');

const state_row_id = () => PASSAGE_COUNT_RESOURCE_KIND;

/** The number of indexed passages, as the back end counts them. */
export function PassageCountWidget() {
  const t = useTranslate();
  const shell = useContext(ShellActionsContext);
  const { data, error, isPending, refetch } = useQuery({
    queryKey: useQueryKeys().fondsVectorise,
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: ({ signal }) => read_rag_collection_state(signal),
  });
  const title = t('settings.dashboard_widgets.passage_count.title');
  const rows = useMemo(() => data && [data], [data]);
  const views = useMemo(
    () =>
      system_view_descriptors(PASSAGE_COUNT_RESOURCE_KIND, [
        { slug: 'passage-count', name: title, config: PASSAGE_COUNT_CONFIG },
      ]),
    [title],
  );
  const detail = t(
    typeof data?.passages === 'number'
      ? 'settings.dashboard_widgets.passage_count.detail'
      : 'settings.dashboard_widgets.passage_count.unavailable',
  );
  return (
    <ViewWidget
      title={title}
      resourceKind={PASSAGE_COUNT_RESOURCE_KIND}
      viewId={views[0]?.id}
      systemViews={views}
      config={PASSAGE_COUNT_CONFIG}
      descriptors={DESCRIPTORS}
      data={rows}
      getRowId={state_row_id}
      largeurs_adaptatives
      bodyHeight="fill"
      serverAggregate
      persistSession={false}
      isLoading={isPending}
      isError={error !== null}
      errorMessage={error ? failure_text(error, t) : undefined}
      onRetry={() => void refetch()}
      statCaption={() => ({ detail, tone: 'neutral' })}
      widgetActions={
        shell && (
          <WidgetSourceAction
            label={t('settings.dashboard_widgets.passage_count.source')}
            onOpen={() => shell.openSettings('rag')}
          />
        )
      }
    />
  );
}
