/*
 * Reads the provenance of one run and lays it out as a vertical table, with notices around it and
 * the list of written cells below. A single read feeds everything: its run rows go to the table
 * and the notices, and the whole query result goes to the cell list. The columns are reordered for
 * this layout, and each cell is either a component or the text that the run history also uses.
 */
import type { ReactNode } from 'react';
import type { ProvenanceRun } from '#contract/workspace/process-runs.ts';
import { PROVENANCE_LIMITS } from '#contract/workspace/provenance-fields.ts';
import { process_run_columns, type RunColumn } from '#renderer/core/processes/run-columns.ts';
import { useCellProvenanceHistory } from '#renderer/core/records/sheet/provenance-history.ts';
import type { ConsultationColumn } from '#renderer/core/views/table/types.ts';
import { DataView as RowsView } from '#renderer/core/views/templates/data-view.tsx';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { ProcessModelsList, RunStatusBadge } from '../catalogue/run-status-badge.tsx';
import { WrittenCellsList } from './cell-history.tsx';
import { ProviderQuotaNotice } from './provider-quota-notice.tsx';
import { run_row_value } from './run-texts.ts';
import { CurrentRegistryNote, ProcessNameLink, RunTime } from './run-values.tsx';

const RUN_COLUMNS = process_run_columns('cell_provenance_runs');

type RunDetailPanelProps = { process_run_id: string; permission_scope: string; admin: boolean };

/** What one run did: its models and cost, and the cells that it wrote. */
export function RunDetailPanel({ process_run_id, permission_scope, admin }: RunDetailPanelProps) {
  const t = useTranslate();
  const locale = useLocale();
  // The const assertion keeps `mode` as the literal 'run' instead of widening it to string.
  const request = { mode: 'run', process_run_id, limit: PROVENANCE_LIMITS.history } as const;
  const detail = useCellProvenanceHistory(request, permission_scope);
  // While loading, after a failure or when the resource is not available, this is empty. The table
  // and the registry note then disappear, but the cell list still receives `detail` and can
  // reflect that state.
  const runs: readonly ProvenanceRun[] = detail.data?.resource === 'available' ? detail.data.run_rows : [];
  return (
    <div data-slot="process-run-panel" className="flex min-w-0 flex-col">
      <ProviderQuotaNotice run={runs.find(({ id }) => id === process_run_id)} />
      {runs.length > 0 && (
        <RowsView
          descriptors={RUN_COLUMNS}
          data={runs}
          getRowId={({ id }) => id}
          consultation={{
            caption: t('core.record_processes.open_run'),
            layout: 'vertical',
            columns: run_detail_columns(admin, locale),
          }}
        />
      )}
      {runs.some(({ models }) => models.length > 0) && <CurrentRegistryNote slot="record-processes-registry" />}
      <WrittenCellsList key={process_run_id} detail={detail} permission_scope={permission_scope} history={false} />
    </div>
  );
}

/**
 * Puts the process name first, as the row header, keeps the other columns in their order and drops
 * the record column.
 */
function run_detail_columns(admin: boolean, locale: string): ConsultationColumn<ProvenanceRun>[] {
  const is_name = ({ presentation }: RunColumn) => presentation === 'process_name';
  const others = RUN_COLUMNS.filter((column) => !is_name(column) && column.presentation !== 'process_record');
  return [...RUN_COLUMNS.filter(is_name), ...others].map((column) => ({
    key: column.key,
    label: column.label,
    compact: true,
    rowHeader: is_name(column),
    render: (run) => run_cell(column, run, admin, locale),
  }));
}

/**
 * Values that need a link, a badge or a time element are caught first; the remaining columns fall
 * through to plain text.
 */
function run_cell(column: RunColumn, run: ProvenanceRun, admin: boolean, locale: string): ReactNode {
  if (column.presentation === 'process_name') return <ProcessNameLink code={run.process_code} />;
  if (column.type === 'timestamp') return <RunTime value={run.created_at} />;
  if (column.presentation === 'process_status') return <RunStatusBadge state={run.status} />;
  if (column.presentation === 'process_models') {
    return <ProcessModelsList models={run.models} process_code={run.process_code} />;
  }
  // The value is typed unknown and may be undefined, as costs are for a non-administrator.
  // Anything but a string leaves the cell without content.
  const value = run_row_value(column, run, admin, locale);
  return typeof value === 'string' ? value : undefined;
}
