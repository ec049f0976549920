/*
 * Draws, inside a record's panel, the rows of another table that point back to that record through
 * one declared column. The outer component looks up the table and column in the manifest and draws
 * nothing when either is missing or the record id is blank. The inner one reads the table's active
 * rows, keeps those that refer to the record and hands them to the view widget. Filtering happens
 * here, after the read, because the read itself is never told which record is shown.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { MANIFEST_TABLES, type ManifestTable } from '#renderer/manifest/module-lookups.ts';
import type { OwnedRecordPanel } from '#renderer/manifest/record-panels.ts';
import { panel_view_descriptors, with_source_fields } from './panel-view-fields.ts';
import type { SqlReadFacade } from './sql-sources.ts';

type RecordPanelTableViewProps = { panel: OwnedRecordPanel; entity_id: string; source: SqlReadFacade };

/** The rows of another table that refer to the record. */
export function RecordPanelTableView({ panel, entity_id, source }: RecordPanelTableViewProps) {
  const table = MANIFEST_TABLES.find(({ id }) => id === panel.view?.table);
  const column = table?.champs_sql?.find(({ key }) => key === panel.view?.filtre_sur);
  const id = entity_id.trim();
  if (!table || !column || id === '') return null;
  // The checks sit in the outer component so that the inner one can call its hooks
  // unconditionally. The key remounts it for another record, so no view state passes from one to
  // the next.
  return <ReferringRows key={id} panel={panel} entity_id={id} source={source} table={table} column={column.key} />;
}

type ReferringRowsProps = RecordPanelTableViewProps & { table: ManifestTable; column: string };

function ReferringRows({ panel, entity_id, source, table, column }: ReferringRowsProps) {
  const t = useTranslate();
  const locale = useLocale();
  const keys = useQueryKeys();
  const { data, isPending, error, refetch } = useQuery({
    queryKey: source.cache_key ?? keys.recordPanelView(table.id),
    // Partial rows are dropped: only the resolved promise fills the cache.
    queryFn: ({ signal }) => source.lire(signal, { mode: 'actifs', publier: () => {} }),
    staleTime: source.stale_time,
  });
  const descriptors = useMemo(
    () => panel_view_descriptors(table, locale, source.champs_runtime),
    [table, locale, source.champs_runtime],
  );
  const rows = useMemo(() => {
    // A list cell matches when it contains the id: ['lot-2', 'lot-1'] refers to 'lot-1'.
    // Comparison is strict, so a numeric 5 does not match '5'.
    const refers = ({ [column]: value }: Row) => (is_list(value) ? value.includes(entity_id) : value === entity_id);
    return with_source_fields(table, data ?? []).filter(refers);
  }, [table, data, column, entity_id]);
  const retry = useCallback(() => void refetch(), [refetch]);

  const resource_kind = `record_panel:${panel.module_id}:${panel.id}:${table.id}`;
  return (
    <ViewWidget
      title={t(declared_key(panel.label_key))}
      resourceKind={resource_kind}
      viewId={`${resource_kind}:${encodeURIComponent(entity_id)}`}
      config={DEFAULT_VIEW_CONFIG}
      persistSession={false}
      exportable={false}
      descriptors={descriptors}
      data={rows}
      isLoading={isPending}
      isError={error !== null}
      errorMessage={error?.message || t('app.errors.database_access')}
      onRetry={retry}
    />
  );
}
