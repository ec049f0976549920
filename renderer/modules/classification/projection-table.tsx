/*
 * Shows a projection as a settings table, with rows taken from the reader that
 * `projection-sources.ts` holds for its source. The query caches the raw answer, `select` cuts
 * this projection's rows out of it, and a filter may then narrow them to one record. The active
 * row feeds a sheet, which goes into the widget's row panel for a full table and below the table
 * for a linked one.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { FullscreenOpenerContext } from '#renderer/core/views/host/fullscreen-handoff.ts';
import { single_table } from '#renderer/core/views/host/single-table.ts';
import { row_id, useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { GroupSpec } from '#renderer/core/views/model/types.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import type { ProjectionRow } from './graph-projection-rows.ts';
import { projection_source_reader, projection_source_rows, read_projection_source } from './projection-sources.ts';

type ProjectionSettingsTableProps = {
  module_id: string;
  projection_id: string;
  /** Given: only the rows whose field of this key holds `record_key` are shown, and none without `record_key`. */
  filter_key?: string;
  record_key?: string;
};

/** A read-only table of a projection whose rows come from a back-end capability. */
export function ProjectionSettingsTable(props: ProjectionSettingsTableProps) {
  const { module_id, projection_id, filter_key, record_key } = props;
  const t = useTranslate();
  const locale = useLocale();
  const { source, label_key, default_group_keys, record_context } = get_projection(module_id, projection_id);
  // Without a reader the query stays disabled and the table shows the unsupported message with no
  // retry. `refetch` would run even a disabled query, and `read_projection_source` would then
  // throw.
  const supported = projection_source_reader(source) !== undefined;
  const title = t(label_key ? declared_key(label_key) : 'settings.projection.error');

  // The tables of one source share its answer. A `select` that throws fails the query for this table only.
  const select = useCallback((data: unknown) => projection_source_rows(source, data, locale), [source, locale]);
  // The key names neither the projection nor its selector, so whatever differs between two tables
  // of one source must stay in `select` and not move into `queryFn`. The locale belongs in the key
  // because the source is read in that language.
  const { data, isPending, isError, refetch } = useQuery({
    queryKey: useQueryKeys().projectionSettings('name' in source ? source.name : source.kind, locale),
    staleTime: QUERY_FRESHNESS.liste,
    enabled: supported,
    queryFn: ({ signal }) => read_projection_source(source, locale, signal),
    select,
  });

  // The comparison is strict: a field that holds the number 7 does not match the key '7'. An empty
  // `record_key` gives no rows instead of matching rows whose field is empty.
  const rows = useMemo(() => {
    const all = data?.rows ?? [];
    if (filter_key === undefined) return all;
    return record_key ? all.filter((row) => row[filter_key] === record_key) : [];
  }, [data, filter_key, record_key]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new descriptors redraw the labels in the current language
  const descriptors = useMemo(
    () => projection_column_descriptors(module_id, projection_id),
    [module_id, projection_id, locale],
  );
  // Default keys `['status']` become `[{ key: 'status', grain: 'day', interval: null }]`. A
  // projection without default keys gets an empty list.
  const view = useMemo(() => {
    const groupKeys = (default_group_keys ?? []).map((key): GroupSpec => ({ key, grain: 'day', interval: null }));
    return single_table(`settings:${projection_id}`, 'default', () => title, { groupKeys });
  }, [projection_id, title, default_group_keys]);

  const { active, selection } = useActiveRow(rows, row_id);
  // The sheet needs both an active row and a `record_context`. Without the context the widget also
  // gets no `onActiveRowChange`.
  const sheet = useMemo(
    () =>
      active &&
      record_context && (
        <MetaLigneHorsGraphe
          module_id={module_id}
          projection_id={projection_id}
          record_key={active.id}
          table={record_context.table}
          champs={descriptors}
          row={active}
          presentation="groups"
        />
      ),
    [active, record_context, module_id, projection_id, descriptors],
  );
  // The wrapper drops the promise and any argument, so an event from the button cannot reach
  // `refetch` as its options.
  const retry = useCallback(() => void refetch(), [refetch]);

  // `count` is taken after the filter and `total` before it. If 3 rows match in a truncated answer
  // whose total is 800, a linked table reports 3 and 800, so the two cases need different texts.
  const notice = data?.truncated && (
    <InlineAlert
      tone="info"
      density="inline"
      slot="projection-truncated"
      className="px-2 py-1 text-small text-text-secondary"
    >
      {t(filter_key === undefined ? 'settings.projection.truncated' : 'settings.projection.truncated_linked', {
        count: rows.length,
        total: data.total,
      })}
    </InlineAlert>
  );
  // Decided by `filter_key` alone, as in `rows`: a linked table that has no record yet is still
  // laid out as linked, and is empty.
  const is_linked = filter_key !== undefined;
  const table = (
    <ViewWidget
      {...view}
      title={title}
      headingLevel="h4"
      descriptors={descriptors}
      data={rows}
      rowIdentityLabel={row_label}
      isLoading={supported && isPending}
      isError={!supported || isError}
      errorMessage={t(supported ? 'settings.projection.error' : 'settings.projection.unsupported')}
      onRetry={supported ? retry : undefined}
      emptyTitle={t('settings.projection.empty')}
      {...selection}
      onActiveRowChange={record_context && selection.onActiveRowChange}
      rowPanel={is_linked ? undefined : sheet}
      rowPanelTitle={active?.label}
      sourceNotice={notice || undefined}
      persistSession={!is_linked}
      renderAllRows
      largeurs_adaptatives
    />
  );
  if (is_linked) {
    // Linked rows are shown inside another row's panel, which a panel of their own would replace.
    return (
      <div data-slot="linked-projection" className="flex min-w-0 flex-col gap-2 p-3">
        {/* A full-screen tab shows a table of the section itself, which this one is not. */}
        <FullscreenOpenerContext value={null}>{table}</FullscreenOpenerContext>
        {sheet}
      </div>
    );
  }
  // Only the full table is given a `RowPanelHost`, as a linked one passes no `rowPanel` to the
  // widget.
  return (
    <SettingsDataset resourceKind={view.resourceKind}>
      <RowPanelHost fitsContent>{table}</RowPanelHost>
    </SettingsDataset>
  );
}

/**
 * Defined outside the component, so the widget receives the same function on each render.
 */
const row_label = ({ label }: ProjectionRow) => label;
