/*
 * Shows a document's unlinked logs in a folding section, as a table whose cells are chosen from
 * each column's presentation or type. The copy control for run identifiers is exported and keeps
 * its own state, so each one shows the result of its own attempt.
 */
import { type ReactNode, useState } from 'react';
import { process_run_columns, type RunColumn } from '#renderer/core/processes/run-columns.ts';
import { DataView as RowsView } from '#renderer/core/views/templates/data-view.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { ProcessModelsList, RunStatusBadge } from '../catalogue/run-status-badge.tsx';
import { PanelNotice } from '../selection/panel-notice.tsx';
import type { LegacyLogRow } from './legacy-log-rows.ts';
import { CurrentRegistryNote, ProcessNameLink, RunTime } from './run-values.tsx';
import { useLegacyPipelineLogs } from './runs-reads.ts';

const LOG_COLUMNS = process_run_columns('cell_provenance_legacy_logs');
/**
 * Longer identifiers show their first 8 and last 4 characters around an ellipsis: one of 36
 * characters takes 13 on screen. The full value stays in the title and is what gets copied.
 */
const WHOLE_IDENTIFIER_MAX = 16;

/** The logs of a document that are linked to no process run. They are read only while the section is open. */
export function LegacyPipelineLogs({ documentId, permission_scope }: { documentId: string; permission_scope: string }) {
  const t = useTranslate();
  const [open, set_open] = useState(false);
  const logs = useLegacyPipelineLogs(documentId, open, permission_scope);
  const title = t('core.cell_provenance.legacy_logs');
  // The note about the registry appears only when at least one log names a model.
  return (
    <Disclosure title={title} open={open} onOpenChange={set_open}>
      <PanelNotice tone="info" slot="legacy-traces-note">
        {t('core.cell_provenance.legacy_note')}
      </PanelNotice>
      <RowsView<LegacyLogRow>
        descriptors={LOG_COLUMNS}
        data={logs.data}
        getRowId={({ id }) => id}
        consultation={{
          caption: title,
          layout: 'vertical',
          columns: LOG_COLUMNS.map((column) => ({
            key: column.key,
            label: column.label,
            compact: true,
            rowHeader: column.presentation === 'process_name',
            render: (log) => log_cell(column, log),
          })),
        }}
        isLoading={logs.isPending}
        isError={logs.isError}
        errorMessage={t('core.record_processes.read_failed')}
        onRetry={logs.refetch}
        emptyTitle={t('core.record_processes.no_visible_runs')}
      />
      {logs.data?.some(({ models }) => models.length > 0) && <CurrentRegistryNote slot="legacy-registry-note" />}
    </Disclosure>
  );
}

/**
 * The order of the tests matters: a timestamp column is recognised by its type before the
 * remaining presentations are looked at. A column that matches no case gives an empty cell.
 */
function log_cell({ presentation, type }: RunColumn, log: LegacyLogRow): ReactNode {
  if (presentation === 'process_name') return <ProcessNameLink code={log.process_code} />;
  // A log whose date was missing or unreadable has null here, which leaves the cell empty.
  if (type === 'timestamp') return log.created_at && <RunTime value={log.created_at} />;
  if (presentation === 'process_status') return <RunStatusBadge state={log.status} />;
  if (presentation === 'process_models')
    return <ProcessModelsList models={log.models} process_code={log.process_code} />;
  return presentation === 'process_identifier' && log.run_id ? <RunIdentifierCopy value={log.run_id} /> : null;
}

export function RunIdentifierCopy({ value }: { value: string }) {
  const t = useTranslate();
  // Null before the first attempt and while a copy is under way, so no message shows then.
  const [outcome, set_outcome] = useState<'copied' | 'failed' | null>(null);
  const label = t('core.record_processes.copy_identifier');

  async function copy() {
    // Removes the previous message, which would otherwise seem to speak for the new attempt.
    set_outcome(null);
    try {
      // The browser can reject this, for example when permission is denied, and
      // `navigator.clipboard` does not exist outside a secure context. Both end in the catch, so
      // the click handler can ignore the promise.
      await navigator.clipboard.writeText(value);
      set_outcome('copied');
    } catch {
      set_outcome('failed');
    }
  }

  return (
    <span className="inline-flex flex-wrap items-center gap-1">
      <span title={value} className="font-mono text-meta">
        {value.length > WHOLE_IDENTIFIER_MAX ? `${value.slice(0, 8)}…${value.slice(-4)}` : value}
      </span>
      <Button variant="icon" aria-label={label} tooltip={label} onClick={() => void copy()}>
        <Icon.Copy />
      </Button>
      {outcome && (
        <InlineAlert tone={outcome === 'copied' ? 'info' : 'error'} density="inline" slot="legacy-copy-result">
          {t(outcome === 'copied' ? 'core.record_processes.copied' : 'core.record_processes.copy_failed')}
        </InlineAlert>
      )}
    </span>
  );
}
