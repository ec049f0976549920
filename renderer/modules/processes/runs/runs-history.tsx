/*
 * Shows the run history with its filter, paging and side panel. The stored state holds the carried
 * record, the filter tree and the open run; the tree is translated into a request, and runs are
 * read once that succeeds and both the user and the role are known. The rows and columns then
 * follow from the filters and the role. A refused filter stops the reads and shows its reason,
 * instead of listing unfiltered runs.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import type { RecordRun } from '#contract/workspace/process-runs.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query, useCurrentUserId } from '#renderer/app/clients/auth-identity.ts';
import { process_run_columns, record_runs_reference } from '#renderer/core/processes/run-columns.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useDateContext } from '#renderer/core/views/model/date-context.ts';
import type { FilterTree, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { DOCUMENTS_TABLE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { table_pagination } from './cursor-paging.ts';
import { useHistoryState } from './history-state.ts';
import { LegacyPipelineLogs } from './legacy-logs.tsx';
import { RowPanelHost } from './row-panel-host.tsx';
import { RunDetailPanel } from './run-detail-panel.tsx';
import { process_display_name, run_row_value, runs_view_descriptors } from './run-texts.ts';
import {
  FILTER_REFUSAL_KEYS,
  type RunsFilterResult,
  runs_filter_fields,
  runs_filter_to_request,
} from './runs-filter.ts';
import { useFilteredRuns } from './runs-reads.ts';

const RUN_COLUMNS = process_run_columns('cell_provenance_runs');
const VIEW_CONFIG: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', dateDisplay: 'datetime' };

type RunRow = { id: string; run: RecordRun };

/** The runs of the firm's processes, newest first, filtered by the back end. */
export function ProcessRunsHistory({ resource_kind }: { resource_kind: string }) {
  const company_id = useCompanyId();
  // The key remounts the history when the company changes, so component state does not pass from
  // one company to another.
  return <RunsHistory key={company_id} company_id={company_id} resource_kind={resource_kind} />;
}

function RunsHistory({ company_id, resource_kind }: { company_id: string; resource_kind: string }) {
  const t = useTranslate();
  const locale = useLocale();
  const write_date = useWriteDate();
  const date_context = useDateContext();
  const [{ carried, tree, run: open_id }, set_state] = useHistoryState(company_id);
  const fields = useMemo(() => runs_filter_fields(carried, t), [carried, t]);
  // Memoised because the fields, the tree and the date context each affect the result, notably
  // relative dates and the zone.
  const request = useMemo(() => runs_filter_to_request(tree, fields, date_context), [tree, fields, date_context]);
  // After a refusal this is an empty placeholder; the read below is disabled, so it is not sent.
  const filters = request.ok ? request.filters : {};

  const user = useCurrentUserId(request.ok);
  const role = useQuery({ ...role_query(useQueryKeys()), enabled: request.ok });
  const admin = role.data === 'admin';
  // Identifies the reader in the cache keys. Both parts are null until known, which is why the
  // read of the runs waits for `is_identified`.
  const scope = JSON.stringify([user.data ?? null, role.data ?? null]);
  const is_identified = user.isSuccess && role.isSuccess;
  const runs = useFilteredRuns(filters, scope, request.ok && is_identified);
  // After a refused filter no failure is reported, so an old error cannot hide the reason for the
  // refusal.
  const failed_reads = request.ok ? [user, role, runs.query].filter(({ isError }) => isError) : [];

  // A filter on one process makes the name column redundant; the descriptors then leave it out.
  const entry = filters.process_id ? 'process' : 'record';
  const document_filtered = filters.records !== undefined;
  const descriptors = useMemo(
    () => runs_view_descriptors(RUN_COLUMNS, { admin, entry, document_filtered, translate: t }),
    [admin, entry, document_filtered, t],
  );
  // Ignores the query's data after a refusal, since a cached unfiltered page could otherwise
  // appear under the placeholder filters.
  const run_rows = request.ok ? runs.data?.run_rows : undefined;
  const rows = useMemo(() => (run_rows ?? []).map((run) => run_row(run, admin, locale)), [run_rows, admin, locale]);
  const row_name = useCallback(
    ({ run }: RunRow) => `${process_display_name(run.process_code)} · ${write_date(run.created_at, true)}`,
    [write_date],
  );

  // Receives null when the panel closes, which clears the stored run.
  const open_run = useCallback(
    (row: RunRow | null) => set_state((state) => ({ ...state, run: row?.id ?? null })),
    [set_state],
  );
  const server_filter = useMemo(() => {
    // Changing the filter also closes the open run, which may not belong to the new results.
    const onTreeChange = (next: FilterTree) => set_state((state) => ({ ...state, tree: next, run: null }));
    return { fields, tree, onTreeChange };
  }, [fields, tree, set_state]);
  // Depends on the stored id, not on the loaded rows, so a run that is not on the current page can
  // still be shown.
  const panel = useMemo(
    () => open_id && <RunDetailPanel process_run_id={open_id} permission_scope={scope} admin={admin} />,
    [open_id, scope, admin],
  );
  // Undefined when the open run is not among the loaded rows; the panel then takes a generic
  // title.
  const open_row = rows.find(({ id }) => id === open_id);
  // The older logs exist here for documents alone, so the carried record must belong to that
  // table. It must also still be in the filter: removing the document condition hides them.
  const has_legacy_logs =
    carried !== null &&
    carried.table_id === record_runs_reference(DOCUMENTS_TABLE_ID, carried.row_id)?.table_id &&
    filters.records?.includes(carried.row_id);

  return (
    <section data-slot="process-runs-history" className="flex flex-col gap-2">
      <SettingsDataset resourceKind={resource_kind}>
        {!request.ok && (
          <InlineAlert tone="warning" slot="process-runs-filter">
            {t(FILTER_REFUSAL_KEYS[request.reason])}
          </InlineAlert>
        )}
        <RowPanelHost>
          <ViewWidget
            title={t('core.record_processes.history')}
            headingLevel="h4"
            resourceKind={resource_kind}
            config={VIEW_CONFIG}
            descriptors={descriptors}
            data={rows}
            serverFilter={server_filter}
            serverPagination={table_pagination(runs.pagination, t('core.record_processes.run_order'), () =>
              open_run(null),
            )}
            rowIdentityLabel={row_name}
            activeRowId={open_id}
            onActiveRowChange={open_run}
            rowPanel={panel}
            rowPanelTitle={open_row ? row_name(open_row) : t('core.record_processes.open_run')}
            isLoading={request.ok && failed_reads.length === 0 && (!is_identified || runs.query.isPending)}
            isError={failed_reads.length > 0}
            errorMessage={t('core.record_processes.read_failed')}
            onRetry={() => {
              // Repeats just the reads that failed. The runs query starts by itself once the user
              // and the role are known.
              for (const read of failed_reads) void read.refetch();
            }}
            emptyTitle={t(empty_title_key(request))}
            bodyHeight="fill"
            largeurs_adaptatives
          />
        </RowPanelHost>
      </SettingsDataset>
      {has_legacy_logs && (
        <LegacyPipelineLogs key={carried.row_id} documentId={carried.row_id} permission_scope={scope} />
      )}
    </section>
  );
}

/**
 * Computes a value for each column, including those that the descriptors leave out.
 */
function run_row(run: RecordRun, admin: boolean, locale: string): RunRow {
  const values = RUN_COLUMNS.map((column) => [column.key, run_row_value(column, run, admin, locale)]);
  // `id` and `run` come after the spread so that a column with the same key cannot overwrite them;
  // selection and row names rely on both.
  return { ...Object.fromEntries(values), id: run.id, run };
}

/**
 * Separates three empty tables: a filter that was not applied, a filter without matches, and no
 * visible runs at all.
 */
function empty_title_key(request: RunsFilterResult): TextKey {
  if (!request.ok) return 'core.process_runs_history.filter_not_applied';
  const is_filtered = Object.keys(request.filters).length > 0;
  return is_filtered ? 'core.process_runs_history.no_runs_for_filter' : 'core.record_processes.no_visible_runs';
}
