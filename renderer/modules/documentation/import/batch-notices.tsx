import { failure_reason_key } from '#renderer/core/processes/process-labels.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { format_message, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useOpenDocumentTab } from '#renderer/shell/state/document-tabs.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Toast, ToastCloseButton } from '#renderer/ui/toast.tsx';
import { write_ingest_entry } from '../data/document-adapters.ts';
import { useLotImportSnapshot } from './batch-context.ts';
import type { QueueReport } from './batch-snapshot.ts';
import type { LotImportStore } from './batch-store.ts';
import { duplicate_acknowledgement, duplicate_description } from './duplicate-verdicts.ts';
import { file_fault } from './file-faults.ts';
import { has_entries, type ImportRow, is_retryable_failure, row_reason } from './import-rows.ts';
import { import_row_error_text } from './row-error-text.ts';

const UNTIL_CLOSED = Number.POSITIVE_INFINITY;
/** For a list of files to be read. Their reasons stay in the library. */
const LONG_MS = 30_000;
/** Each processed document brings a toast of its own, and those would push these off the top of the window. */
const BELOW_OTHER_TOASTS = 'order-last';

/** The notices of a batch, shown after the wizard has closed. */
export function BatchNotices({ store }: { store: LotImportStore }) {
  const t = useTranslate();
  const { lot, en_cours, fin_de_file, refus_apres_fermeture: refusal, serveur_absent } = useLotImportSnapshot(store);
  const undecided = en_cours ? undefined : lot?.find(({ etat }) => etat === 'a_valider');
  const can_retry = !en_cours && lot?.some(is_retryable_failure);
  return (
    <>
      {serveur_absent && (
        <Toast.Root
          open
          duration={UNTIL_CLOSED}
          type="foreground"
          tone="warning"
          data-slot="lot-serveur-absent"
          className={BELOW_OTHER_TOASTS}
        >
          <Toast.Title>{t('app.session.unreachable_title')}</Toast.Title>
          <Toast.Description>{t('app.session.unreachable')}</Toast.Description>
        </Toast.Root>
      )}
      {refusal && (
        <Toast.Root
          open
          onOpenChange={store.acquitter_refus_apres_fermeture}
          duration={UNTIL_CLOSED}
          type="foreground"
          tone={refusal.annule ? 'neutral' : 'error'}
          data-slot="lot-refus-apres-fermeture"
          className={BELOW_OTHER_TOASTS}
        >
          <Toast.Title>
            {refusal.annule
              ? t('documentation.lot_import_fields.state_cancelled')
              : t('documentation.lot_import_table.files_not_created', { count: refusal.count })}
          </Toast.Title>
          <Toast.Description>{refusal.reason}</Toast.Description>
          <ToastCloseButton />
        </Toast.Root>
      )}
      {fin_de_file && (
        <EndOfQueueNotice
          report={fin_de_file}
          onRetry={can_retry ? store.reprendre_echecs : undefined}
          onClose={store.acquitter_fin_de_file}
        />
      )}
      {undecided && <DuplicateQuestion key={undecided.cle} row={undecided} store={store} />}
    </>
  );
}

type EndOfQueueNoticeProps = { report: QueueReport; onRetry?: () => unknown; onClose: () => void };

/** Only here can all failed files be sent again, so a report that offers it stays until it is closed. */
function EndOfQueueNotice({ report, onRetry, onClose }: EndOfQueueNoticeProps) {
  const t = useTranslate();
  const { openSettings } = useShellActions();
  const { traites, non_crees, deja_presents, echecs, presents, annule } = report;
  const added = traites > 0 && t('documentation.documentation_home.batch_complete_title', { count: traites });
  const not_created = non_crees > 0 && t('documentation.lot_import_table.files_not_created', { count: non_crees });
  const present = deja_presents > 0 && t('documentation.lot_import_table.duplicate', { count: deja_presents });
  const cancelled = annule && t('documentation.lot_import_fields.state_cancelled');
  return (
    <Toast.Root
      open
      onOpenChange={onClose}
      duration={onRetry ? UNTIL_CLOSED : not_created || present ? LONG_MS : undefined}
      type="background"
      tone={not_created || cancelled ? 'warning' : 'neutral'}
      data-slot="lot-fin-de-file"
      className={BELOW_OTHER_TOASTS}
    >
      <Toast.Title>{cancelled || added || not_created || present}</Toast.Title>
      <Toast.Description>
        {added && not_created && <p data-slot="lot-fin-de-file-non-crees">{not_created}</p>}
        {not_created && <FailedFiles rows={echecs} />}
        {(added || not_created) && present && <p data-slot="lot-fin-de-file-deja-presents">{present}</p>}
        {present && <PresentFiles rows={presents} />}
        {added && <p>{t('documentation.documentation_home.batch_complete_description')}</p>}
        <div className="mt-2 flex flex-wrap gap-2">
          {onRetry && (
            <Button size="sm" variant="primary" onClick={() => void onRetry()}>
              {t('ui.error_state.retry')}
            </Button>
          )}
          <Toast.Action asChild altText={t('documentation.documentation_home.open_import_batches')}>
            <Button size="sm" onClick={() => openSettings('lots-import')}>
              {t('documentation.documentation_home.view_batch')}
            </Button>
          </Toast.Action>
        </div>
      </Toast.Description>
      <ToastCloseButton />
    </Toast.Root>
  );
}

/** A colleague may have added the same file: what was entered for it here stands nowhere. */
function PresentFiles({ rows }: { rows: readonly ImportRow[] }) {
  const t = useTranslate();
  const { open } = useOpenDocumentTab();
  return (
    <ul className="wrap-anywhere my-1 flex max-h-40 flex-col gap-2 overflow-y-auto">
      {rows.map((row) => {
        const [document] = row.doublon?.voisins ?? [];
        const [file, title] = [row.nom, document?.titre];
        return (
          <li key={row.cle}>
            {title ? t('documentation.lot_import_table.present_as', { file, title }) : file}
            {has_entries(row) && ` ${t('documentation.lot_import_table.entries_not_applied')}`}
            {document && (
              <Button
                size="sm"
                variant="tertiary"
                onClick={() => open({ id: document.document_id, title: document.titre }, { newTab: true })}
              >
                {t('documentation.documentation_home.open_existing')}
              </Button>
            )}
          </li>
        );
      })}
    </ul>
  );
}

function FailedFiles({ rows }: { rows: readonly ImportRow[] }) {
  const t = useTranslate();
  return (
    <ul
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
      tabIndex={0}
      data-slot="lot-fin-de-file-echecs"
      className="wrap-anywhere my-1 max-h-40 list-disc overflow-y-auto pl-4"
    >
      {rows.map((row) => (
        <li key={row.cle}>{t('core.common.label_detail', { label: row.nom, detail: failure_reason(row) })}</li>
      ))}
    </ul>
  );
}

/** A file that can't be read is told in the words that the library keeps for it. */
function failure_reason(row: ImportRow): string | undefined {
  const fault = file_fault(row);
  if (fault) return translate(failure_reason_key(fault));
  const error = row.motif_error;
  if (!error) return row_reason(row);
  if (error.code === 'network_error')
    return translate('documentation.documentation_home.ingestion_service_interrupted');
  // The texts of a failed call can be technical, and name the function that was called.
  const { text } = import_row_error_text(error);
  return typeof text === 'string' ? text : format_message(text, get_locale());
}

/**
 * A PDF, a Word file or a file of a chosen folder is found to be a near duplicate only when it is sent, after the
 * wizard has closed. This question is the only way to add it.
 */
function DuplicateQuestion({ row, store }: { row: ImportRow; store: LotImportStore }) {
  const t = useTranslate();
  if (!row.doublon) return null;
  const acknowledgement = duplicate_acknowledgement(row.doublon);
  return (
    <Toast.Root
      open
      duration={UNTIL_CLOSED}
      type="background"
      tone="warning"
      data-slot="lot-doublon-a-valider"
      className={BELOW_OTHER_TOASTS}
    >
      <Toast.Title>{row.nom}</Toast.Title>
      <Toast.Description>
        {duplicate_description(row.doublon)}
        <div className="mt-2 flex flex-wrap gap-2">
          {acknowledgement && (
            <Button
              size="sm"
              // A corrected letter is nearly the same text, and must not be lost to a hasty click.
              variant={row.doublon.verdict === 'quasi' ? 'primary' : undefined}
              onClick={() => void store.reprendre_ligne(row, write_ingest_entry, acknowledgement)}
            >
              {t('documentation.duplicate_messages.add_anyway')}
            </Button>
          )}
          <Button size="sm" onClick={() => void store.ecarter_ligne(row.cle)}>
            {t('documentation.ingest_wizard.discard_file')}
          </Button>
        </div>
      </Toast.Description>
    </Toast.Root>
  );
}
