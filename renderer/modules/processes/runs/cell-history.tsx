/*
 * Lists the cells that a run wrote and, on request, the versions of one of them. The same list
 * component serves both uses: for a run it offers a button that opens the history panel, which
 * makes its own read and renders the list again with `history` set. The button is absent there, so
 * the nesting stops after one level. The list reads nothing itself: its parent passes the result
 * in `detail`, and the permission scope is handed down for the nested read.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import { process_run_columns, type RunColumn, run_cell_kind } from '#renderer/core/processes/run-columns.ts';
import { useCellProvenanceHistory } from '#renderer/core/records/sheet/provenance-history.ts';
import { DataView as RowsView } from '#renderer/core/views/templates/data-view.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { PanelNotice } from '../selection/panel-notice.tsx';
import { table_pagination } from './cursor-paging.ts';
import { written_cell_text } from './run-texts.ts';
import { RunTime } from './run-values.tsx';

const CELL_COLUMNS = process_run_columns('cell_provenance_cells');
const VERSIONS_PAGE_SIZE = 20;

type WrittenCellsListProps = {
  detail: ReturnType<typeof useCellProvenanceHistory>;
  permission_scope: string;
  /** The list holds the versions of one cell rather than the cells of a run. */
  history: boolean;
};

export function WrittenCellsList({ detail, permission_scope, history }: WrittenCellsListProps) {
  const { query, data, pagination } = detail;
  const t = useTranslate();
  // The cell whose versions are shown under the table. The panel is keyed by the cell's target, so
  // choosing another cell mounts a new panel instead of reusing the state of the previous one.
  const [selected, set_selected] = useState<ProvenanceCell | null>(null);
  // No data yet is not the same as unavailable. Only an answer that says so is shown as an error,
  // with a message of its own.
  const is_unavailable = data !== undefined && data.resource !== 'available';
  // The index closes the key so that two entries with the same target, event and version still get
  // distinct rows.
  const rows = (data?.cells ?? []).map((cell, index) => ({
    ...cell,
    row_key: JSON.stringify([cell.target, cell.event_id, cell.version, index]),
  }));

  function render(column: RunColumn, cell: ProvenanceCell): ReactNode {
    // A timestamp column whose cell has no date falls through to the plain text below.
    if (column.type === 'timestamp' && cell.written_at) return <RunTime value={cell.written_at} />;
    const text = written_cell_text(column, cell);
    // Only the column that names the written cell gets the bold text and the history button.
    if (run_cell_kind(column) !== 'target_reference') return text;
    return (
      <div className="flex flex-wrap items-center gap-x-1">
        <span className="font-semibold">{text}</span>
        {!history && (
          <Button variant="tertiary" size="sm" className="-ms-2 text-accent" onClick={() => set_selected(cell)}>
            {t('core.record_processes.cell_history')}
          </Button>
        )}
      </div>
    );
  }

  // The notice depends on the use: a history warns about old values, a run about cells that are
  // not visible. The history panel also disappears whenever the current answer is not available,
  // even if a cell is still selected.
  return (
    <div data-slot="process-run-detail" className="flex min-w-0 flex-col gap-2">
      <PanelNotice tone="info">
        {t(history ? 'core.record_processes.old_value_not_saved' : 'core.record_processes.visible_cells_only')}
      </PanelNotice>
      <RowsView<(typeof rows)[number]>
        descriptors={CELL_COLUMNS}
        data={rows}
        getRowId={({ row_key }) => row_key}
        consultation={{
          caption: t('core.record_processes.cells'),
          layout: 'vertical',
          columns: CELL_COLUMNS.map((column) => ({
            key: column.key,
            label: column.label,
            render: (cell) => render(column, cell),
          })),
        }}
        serverPagination={table_pagination(pagination, t('core.record_processes.cell_order'))}
        isLoading={query.isPending}
        isError={query.isError || is_unavailable}
        errorMessage={t(
          is_unavailable ? 'core.record_processes.reference_unavailable' : 'core.record_processes.read_failed',
        )}
        onRetry={() => void query.refetch()}
        emptyTitle={t('core.record_processes.no_visible_cells')}
      />
      {selected && data?.resource === 'available' && (
        <CellHistoryPanel key={JSON.stringify(selected.target)} cell={selected} permission_scope={permission_scope} />
      )}
    </div>
  );
}

export function CellHistoryPanel({ cell, permission_scope }: { cell: ProvenanceCell; permission_scope: string }) {
  const request = { mode: 'history', target: cell.target, limit: VERSIONS_PAGE_SIZE } as const;
  const detail = useCellProvenanceHistory(request, permission_scope);
  const panel = useRef<HTMLDivElement>(null);

  // It opens under all the cells of the run, often out of sight.
  const is_read = !detail.query.isPending;
  // Waits for the read to end, because the panel reaches its real height only with its rows. With
  // `nearest`, a panel already in full view does not move.
  useEffect(() => {
    if (is_read) panel.current?.scrollIntoView({ block: 'nearest' });
  }, [is_read]);
  return (
    <div ref={panel}>
      <WrittenCellsList detail={detail} permission_scope={permission_scope} history />
    </div>
  );
}
