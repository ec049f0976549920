import { useQuery, useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useContext, useMemo, useState } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { failure_reason_key } from '#renderer/core/processes/process-labels.ts';
import { is_awaiting_processing } from '#renderer/core/processes/process-states.ts';
import { record_runs_reference } from '#renderer/core/processes/run-columns.ts';
import type { RecordPanelHost } from '#renderer/core/records/slots/record-panel-entry.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { PanelNotice } from '#renderer/modules/processes/selection/panel-notice.tsx';
import { ProcessSelectionPanel } from '#renderer/modules/processes/selection/selection-panel.tsx';
import type { SelectionDocument } from '#renderer/modules/processes/selection/selection-rules.ts';
import { useOpenProcessRunsSettings } from '#renderer/shell/state/open-settings.ts';
import { Button } from '#renderer/ui/button.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { metadata_text } from '../data/document-metadata.ts';
import { document_view_query } from '../data/document-queries.ts';
import { DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { UPLOAD_INTERRUPTION_CODES } from '../data/upload-codes.ts';
import { useDocumentStatus } from '../data/use-document-status.ts';
import { LotImportContext, useLotImportSnapshot } from '../import/batch-context.ts';

/** The locator of a document whose file has not arrived. */
const UPLOAD_LOCATOR_PREFIX = 'envoi://';

type DocumentActionsPanelProps = { documentId: string; host: RecordPanelHost };

/** The "actions" panel of a document: relaunch or interrupt its processes, or send its file again. */
export function DocumentActionsPanel({ documentId, host }: DocumentActionsPanelProps) {
  return <DocumentActions key={documentId} documentId={documentId} host={host} />;
}

function DocumentActions({ documentId: id, host }: DocumentActionsPanelProps) {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const store = useContext(LotImportContext);
  const batch = useLotImportSnapshot(store);
  const view = useQuery(document_view_query(keys, id));
  const role = useQuery(role_query(keys));
  const title = useQuery({
    queryKey: keys.documentTitle(id),
    queryFn: () => read_title(id),
    staleTime: QUERY_FRESHNESS.referentiel,
  });
  const status = useDocumentStatus(id, view.data);

  // The view is refreshed when the document is renamed; the title read is not.
  const known_title = view.data?.title || title.data;
  const shown_title =
    known_title ||
    t(title.isPending ? 'core.record_processes.document_loading' : 'core.record_processes.document_untitled');
  const documents = useMemo(() => [{ id, title: shown_title, status }], [id, shown_title, status]);

  // Until both are read nothing can be started either, but not for want of a right.
  const missing_right = view.isSuccess && role.isSuccess ? host.edit_permission?.locked_reason : null;

  const record = record_runs_reference(DOCUMENTS_TABLE_ID, id);
  if (!record) return <PanelNotice tone="info">{t('core.record_processes.unsupported')}</PanelNotice>;

  const has_failed = status === 'failed';
  const code = metadata_text(view.data?.metadata, 'pipeline_interruption_code') ?? '';
  const never_received = has_failed && view.data?.locator?.startsWith(UPLOAD_LOCATOR_PREFIX) === true;
  const can_resend = never_received && UPLOAD_INTERRUPTION_CODES.includes(code);
  const upload_retry: UploadRetry = {
    available: batch.lot !== null && store?.envoi_reserve_disponible(id) === true,
    pending: batch.en_cours || view.isFetching,
    reason: failure_reason_key(code),
    run: async () => {
      if (!(await store?.reprendre_envoi_document(id))) return false;
      for (const queryKey of [keys.documentView(id), keys.documentStatus(id)])
        void client.invalidateQueries({ queryKey });
      return true;
    },
  };
  return (
    <>
      {has_failed && view.isError && (
        <ErrorState className="m-2" message={t('core.record_processes.error_read')} retry={view.refetch} />
      )}
      <RecordProcessesPanel
        record={record}
        table={DOCUMENTS_TABLE_ID}
        selection_documents={documents}
        selection_admin={role.data === 'admin'}
        writable={host.edit_permission?.writable}
        locked_reason={view.data?.deleted_at ? t('core.document_deletion.restore_first') : missing_right}
        busy={status === undefined || is_awaiting_processing(status) || (has_failed && !view.isSuccess)}
        upload_retry={can_resend ? upload_retry : undefined}
        upload_failure_reason={never_received ? upload_retry.reason : undefined}
      />
    </>
  );
}

async function read_title(document_id: string): Promise<string | null> {
  const value = (await read_document_record(document_id, 'title'))?.title;
  return typeof value === 'string' ? value : null;
}

type UploadRetry = {
  available: boolean;
  pending: boolean;
  reason?: TextKey;
  /** Returns true when the file was queued again. */
  run: () => Promise<boolean>;
};

type RecordProcessesPanelProps = {
  /** As `record_runs_reference` gives it. */
  record: { table_id: string; row_id: string };
  table: string;
  selection_documents: readonly SelectionDocument[];
  selection_admin?: boolean;
  writable?: boolean;
  /** Turns relaunching off, but not interrupting. */
  busy?: boolean;
  /** Null while it isn't known. */
  locked_reason?: string | null;
  upload_retry?: UploadRetry;
  upload_failure_reason?: TextKey;
};

export function RecordProcessesPanel(props: RecordProcessesPanelProps) {
  const { record, selection_documents: documents, upload_retry, upload_failure_reason } = props;
  const { writable = false, busy = false, selection_admin = false } = props;
  const t = useTranslate();
  const open_history = useOpenProcessRunsSettings();

  function actions(): ReactNode {
    if (upload_retry) return <UploadRetryBlock retry={upload_retry} disabled={!writable || busy} />;
    if (upload_failure_reason) return <PanelNotice tone="error">{t(upload_failure_reason)}</PanelNotice>;
    return (
      <ProcessSelectionPanel
        table={props.table}
        documents={documents}
        writable={writable && !busy}
        interrupt_writable={writable}
        admin={selection_admin}
        scope={`record:${record.row_id}`}
      />
    );
  }

  const record_label = documents.length === 1 ? documents[0]?.title : undefined;
  return (
    <div data-slot="record-processes-panel" className="flex min-w-0 flex-col pb-2">
      {actions()}
      {!writable && props.locked_reason !== null && (
        <PanelNotice tone="info">{props.locked_reason ?? t('core.record_processes.write_refused')}</PanelNotice>
      )}
      {open_history && (
        <Button
          variant="tertiary"
          size="sm"
          className="mt-1 self-start text-accent"
          onClick={() => open_history({ record, record_label })}
        >
          {t('core.record_processes.history')}
        </Button>
      )}
    </div>
  );
}

function UploadRetryBlock({ retry, disabled }: { retry: UploadRetry; disabled: boolean }) {
  const t = useTranslate();
  const [error, set_error] = useState<TextKey | null>(null);

  async function resend() {
    set_error(null);
    try {
      if (!(await retry.run())) set_error('core.record_processes.error_queue_busy');
    } catch {
      set_error('core.record_processes.error_generic');
    }
  }

  return (
    <>
      <Button
        size="sm"
        className="mx-2 mt-2 self-start"
        disabled={disabled || retry.pending || !retry.available}
        onClick={() => void resend()}
      >
        {t('core.record_processes.retry_upload')}
      </Button>
      {retry.reason && <PanelNotice tone="error">{t(retry.reason)}</PanelNotice>}
      {!retry.available && !retry.pending && (
        <PanelNotice tone="info">{t('core.record_processes.refusal_upload_required')}</PanelNotice>
      )}
      {error && <PanelNotice tone="error">{t(error)}</PanelNotice>}
    </>
  );
}
