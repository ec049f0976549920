/*
 * Feeds the declared process dialog with what it needs to add documents or to publish a version of
 * one: adapters, field states, presentation, duplicate actions and a row scheduler. `versionOf`
 * decides between the two uses throughout. The dialog reports its draft back, and the presentation
 * and source actions are derived from it. On confirmation the rows go to schedule_ingest_rows,
 * which shares the duplicate verdicts and store keys held here, and reports failures through a
 * notice that is shown as a toast.
 */
import { useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type { ProcessFileSource } from '#renderer/core/processes/types.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_blank_value } from '#renderer/core/views/model/unknown-values.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { confirmed_process_by_id } from '#renderer/manifest/projection-lookups.ts';
import { LocalGraphView } from '#renderer/modules/classification/graph/local-graph-view.tsx';
import { ProcessusConfirmeDeclare } from '#renderer/modules/processes/dialog/declared-process-dialog.tsx';
import type { ProcessDraftSummary, SourceAdapter } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { Toast, ToastCloseButton } from '#renderer/ui/toast.tsx';
import { matter_relation } from '../data/matter-links.ts';
import { useDossiers } from '../data/matters.ts';
import { import_folder_rows } from '../import/import-rows.ts';
import { as_import_source } from '../import/import-sources.ts';
import { DuplicateCheck } from './duplicate-check.ts';
import { IngestPlanPanel } from './ingest-plan-panel.tsx';
import { type FailuresNotice, schedule_ingest_rows } from './row-scheduling.ts';
import { prepare_import, prepare_version, with_file_facts } from './source-preparation.ts';
import { useClassificationFields, useWizardAdapters } from './use-row-fields.ts';
import { version_publisher } from './version-publisher.ts';
import { batch_presentation, version_presentation } from './wizard-presentation.ts';
import type { IngestWizardProps } from './wizard-props.ts';

/**
 * Holds the place of the draft until the dialog reports its first one, so the presentation and the
 * source actions have something to read from the first render.
 */
const EMPTY_DRAFT: ProcessDraftSummary = {
  files: [],
  rows: [],
  text: '',
  batch: false,
  ready_count: 0,
  submitted: false,
  retryable_failures: false,
  in_progress: false,
  characters: 0,
};

/** What a new document receives from its row. One that the firm already has stays as it is. */
const ENTRIES = ['relations', 'tags', 'categories_primary', 'document_date'];

/** Adds documents, or publishes a new version of one. It is mounted for one opening, and forgets everything after. */
export function IngestWizard(props: IngestWizardProps) {
  const { versionOf, matter, pending, onClose } = props;
  const t = useTranslate();
  const process = confirmed_process_by_id(versionOf ? 'document_republish' : 'document_ingest_batch');
  const admin = useQuery(role_query(useQueryKeys())).data === 'admin';
  const are_matters_loading = useDossiers({ enabled: !versionOf }).isLoading;
  const { categories, field_states } = useClassificationFields();
  // Built in a state initializer, so later renders keep the same publisher. A version of another
  // document therefore needs a new mount, which the host forces with its `key`.
  const [publish_version] = useState(() => versionOf && version_publisher(versionOf));
  const adapters = useWizardAdapters(publish_version);

  const [draft, set_draft] = useState(EMPTY_DRAFT);
  const [error, set_error] = useState<string | MessageDescriptor>();
  const [is_help_open, set_help_open] = useState(false);
  // The dialog draws the help button. Its element is kept here for the popover to anchor on.
  const help_button = useRef<HTMLElement>(null);
  const failures = useNotice<FailuresNotice>();
  const announcement = useNotice<string>();
  // One instance for the life of the wizard. The dialog's enrichment, the source actions and the
  // scheduler all work on it, so building a new one on a later render would lose the verdicts
  // already recorded.
  const [duplicates] = useState(() => new DuplicateCheck(announcement.show));
  // Filled by the scheduler once a batch has been reported on, and changed in place, which causes
  // no render. A later pass that finds one of its sources here is a retry; with the map lost, the
  // same files would go out as a new batch.
  const [store_keys] = useState(() => new Map<string, string>());

  // Offers nothing for a source without a known neighbour. Restoring is added for the verdict
  // `exact_en_corbeille` alone.
  function source_actions(source: ProcessFileSource) {
    const record = duplicates.record_of(source);
    if (!record?.voisins.length) return [];
    const open = { source, key: 'open', label: t('documentation.documentation_home.open_existing') };
    const restore = { source, key: 'restore', label: t('documentation.documentation_home.restore_existing') };
    return record.verdict === 'exact_en_corbeille' ? [open, restore] : [open];
  }

  // Acts on the first neighbour, the one that twin_graph also draws. The record is read again at
  // the click, since its verdict may have been dropped after the button was drawn; nothing happens
  // then.
  async function run_source_action(source: ProcessFileSource, action: string) {
    const record = duplicates.record_of(source);
    const twin = record?.voisins[0];
    if (!record || !twin) return undefined;
    const document = { id: twin.document_id, title: twin.titre };
    if (action === 'open') return void props.onOpenExisting(document);
    set_error(undefined);
    // Awaited before the verdict is updated: if restoring fails, the rejection leaves this
    // function and the verdict stays as it was.
    await props.onRestoreExisting(document);
    return duplicates.note_restored(source, record, twin.document_id);
  }

  // Warns that what was entered on the row will not reach a document that already exists. The test
  // is on a prefix, so `exact_en_corbeille` counts as exact too. Without entries, or with another
  // verdict, there is no note.
  function duplicate_note(source: ProcessFileSource, values: Row) {
    const has_entries = ENTRIES.some((key) => !is_blank_value(values[key]));
    const is_exact = duplicates.record_of(source)?.verdict.startsWith('exact');
    return has_entries && is_exact ? t('documentation.duplicate_messages.entries_not_applied') : undefined;
  }

  function twin_graph(source: ProcessFileSource) {
    const twin = duplicates.record_of(source)?.voisins[0];
    return twin && <LocalGraphView documentId={twin.document_id} />;
  }

  const failure = failures.notice?.value;
  const not_created = failure && t('documentation.lot_import_table.files_not_created', { count: failure.count });
  const failure_text = failure?.reason
    ? t('core.common.label_detail', { label: not_created, detail: failure.reason })
    : not_created;
  // A failure is spoken ahead of the duplicate check's announcement. The ids come from two
  // separate notices, and the prefix keeps them apart: an id of 1 from each gives `failures-1` and
  // 1, which are two announcements.
  const spoken = failure_text
    ? { id: `failures-${failures.notice?.id}`, text: failure_text }
    : { id: announcement.notice?.id ?? 0, text: announcement.notice?.value ?? '' };
  const facts = { process, draft, admin, are_matters_loading };

  return (
    <>
      <ProcessusConfirmeDeclare
        open
        slot="ingest-dialog"
        process_id={process.id}
        context={{ detect_date: false, document_id: versionOf?.document_id }}
        initial_row_values={
          versionOf
            ? { title: versionOf.title, tags: versionOf.tags }
            : matter && { relations: [matter_relation(matter)] }
        }
        creation={
          versionOf
            ? { ...version_presentation(t, facts, versionOf.title), help_open: is_help_open }
            : { ...batch_presentation(t, facts), announcement: spoken }
        }
        error={error}
        disabled={pending}
        field_states={field_states}
        process_adapters={adapters}
        source_adapters={versionOf ? { prepare_import: prepare_version } : batch_source_adapters()}
        client_enrich={versionOf ? undefined : duplicates.client_enrich}
        source_actions={draft.files.flatMap(source_actions)}
        onSourceAction={run_source_action}
        duplicate_note={duplicate_note}
        row_graph={twin_graph}
        row_scheduler={(plan, run_row) => {
          // Clears the message of an earlier attempt, so that it does not stay up during the new
          // pass.
          set_error(undefined);
          const context = { ...props, categories, duplicates, store_keys, on_failures: failures.show };
          return schedule_ingest_rows(context, plan, run_row);
        }}
        retry_label={t('ui.error_state.retry')}
        relaunch_label={versionOf ? undefined : (count) => t('documentation.ingest_wizard.add_batch', { count })}
        onOpenChange={(open) => open || onClose()}
        // A batch may wait long for the previous one: it must be possible to give it up.
        onCancel={versionOf ? undefined : () => {}}
        onDraftChange={set_draft}
        onHelp={(button) => {
          // Stored before the state changes, so that the popover has its anchor when it renders.
          help_button.current = button;
          set_help_open(!is_help_open);
        }}
        onRemoveSource={(source) => props.onRemoveBatchSource(as_import_source(source))}
        // The host closes the wizard of a batch, as soon as its files are in the library.
        onSuccess={({ ok }) => versionOf && ok && onClose()}
        onError={(failed) => set_error(error_user_message(failed))}
      />
      {failure && (
        <Toast.Root {...failures.toastProps} type="foreground" tone="error" data-slot="ingest-failures-toast">
          <Toast.Title>{not_created}</Toast.Title>
          {failure.reason && <Toast.Description>{failure.reason}</Toast.Description>}
          <ToastCloseButton />
        </Toast.Root>
      )}
      {versionOf && is_help_open && (
        <Popover.Root open modal onOpenChange={set_help_open} anchorRef={help_button}>
          <Popover.Content
            align="end"
            aria-label={t('documentation.ingest_plan_panel.processes_title')}
            className="max-h-(--radix-popover-content-available-height) w-[30rem] overflow-y-auto"
          >
            <Popover.Header>{t('documentation.ingest_plan_panel.processes_title')}</Popover.Header>
            <IngestPlanPanel version admin={admin} caracteres={draft.characters} />
          </Popover.Content>
        </Popover.Root>
      )}
    </>
  );
}

/** Without the desktop bridge, the dialog falls back on the browser's own folder chooser. */
function batch_source_adapters(): Record<string, SourceAdapter> {
  const bridge = window.importFichiers;
  if (!bridge) return { prepare_import };
  return {
    prepare_import,
    // Rows chosen through the bridge pass through with_file_facts before the dialog receives them.
    // The first argument is not used.
    choose_directory: async (_, listed) => with_file_facts(await import_folder_rows(bridge, listed)),
  };
}
