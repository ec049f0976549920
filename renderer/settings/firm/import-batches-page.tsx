import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useCurrentUserId } from '#renderer/app/clients/auth-identity.ts';
import { firm_directory_query } from '#renderer/app/clients/team.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { row_id, useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { visible_fields } from '#renderer/core/views/model/field-descriptor.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { RowButton } from '#renderer/ui/row-button.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { annuler_lot_import, read_all_import_batches, restaurer_lot_import } from './import-batch-calls.ts';
import { type ImportBatchRow, import_batch_fields, import_batch_rows } from './import-batch-rows.ts';

const TABLE = settings_table('settings:lots-import', 'settings.import_batches_settings.view_name', {
  dateDisplay: 'datetime',
  // The last columns only show after scrolling.
  columnOrder: ['libelle', 'etat'],
  sorts: [{ key: 'ouvert_le', desc: true }],
  colorRules: [{ fieldKey: 'etat', op: 'is', value: 'annule', tone: 'neutral', scope: 'row' }],
});
const SHEET_PROJECTION = 'import_batches_settings';
const NOTE_CLASSES = 'max-w-(--reading-width) text-small text-text-secondary';

const batch_name = ({ libelle }: ImportBatchRow) => libelle;

/** The documents that arrived together. A whole batch is moved to the trash, or brought back, at once. */
export function LotsImportSettings() {
  const t = useTranslate();
  const keys = useQueryKeys();
  const batches = useQuery({
    queryKey: keys.lotsImport,
    // An import, or a document moved to the trash, changes the list and the counts that a cancellation announces.
    staleTime: QUERY_FRESHNESS.temps_reel,
    queryFn: ({ signal }) => read_all_import_batches(signal),
  });
  const read_state = useReadState(batches, 'settings.import_batches_settings.read_batches_error');
  const user_id = useCurrentUserId().data ?? null;
  const directory = useQuery(firm_directory_query(keys));
  const members = directory.data?.members;
  const fields = useMemo(() => import_batch_fields(t), [t]);
  const rows = useMemo(() => {
    const emails = new Map(members?.map((member) => [member.user_id, member.email]));
    return import_batch_rows(batches.data ?? [], user_id, emails, t);
  }, [batches.data, user_id, members, t]);

  const cancel = useBatchAction(async (id) => value_or_throw(await annuler_lot_import(id)));
  const restore = useBatchAction(async (id) => value_or_throw(await restaurer_lot_import(id)));
  const { active, selection } = useActiveRow(rows, row_id);
  const panel = useMemo(
    () =>
      active && (
        <MetaLigneHorsGraphe
          module_id={projection_owner(SHEET_PROJECTION)}
          projection_id={SHEET_PROJECTION}
          record_key={active.id}
          champs={visible_fields(fields)}
          row={active}
          presentation="groups"
        />
      ),
    [active, fields],
  );

  const row_action = (row: ImportBatchRow) =>
    row.etat === 'annule' ? (
      <RowButton
        data-slot="lot-restaurer"
        aria-label={t('settings.import_batches_settings.restore_batch_named', { name: row.libelle })}
        tooltip={t('settings.import_batches_settings.restore_batch')}
        disabled={restore.call.isPending}
        onPress={() => restore.choose(row)}
      >
        <Icon.Refresh />
      </RowButton>
    ) : (
      <RowButton
        data-slot="lot-annuler"
        destructive
        aria-label={t('settings.import_batches_settings.cancel_batch_named', { name: row.libelle })}
        tooltip={t('settings.import_batches_settings.cancel_batch')}
        disabled={cancel.call.isPending}
        onPress={() => cancel.choose(row)}
      >
        <Icon.Trash />
      </RowButton>
    );

  const restored = restore.call.data;
  return (
    <section data-slot="lots-import-settings" className="flex flex-col gap-3">
      <SettingsDataset resourceKind={TABLE.resourceKind}>
        <RowPanelHost fitsContent>
          <ViewWidget<ImportBatchRow>
            {...TABLE}
            {...read_state}
            title={
              batches.data
                ? t('settings.import_batches_settings.batches_count', { count: rows.length })
                : t('settings.import_batches_settings.view_name')
            }
            descriptors={fields}
            data={rows}
            rowIdentityLabel={batch_name}
            emptyTitle={t('settings.import_batches_settings.no_batches')}
            emptyDescription={t('settings.import_batches_settings.no_batches_help')}
            rowActions={row_action}
            rowActionsCount={1}
            {...selection}
            rowPanel={panel}
            rowPanelTitle={active?.libelle}
          />
        </RowPanelHost>
      </SettingsDataset>
      <p data-slot="lots-import-aide" className={NOTE_CLASSES}>
        <RichText
          text="settings.import_batches_settings.batches_explanation"
          bold={{
            lot: 'settings.import_batches_settings.batch_phrase',
            together: 'settings.import_batches_settings.together',
            trash: 'settings.import_batches_settings.to_trash',
            column: 'settings.import_batches_settings.batch_column',
          }}
        />
      </p>
      <p data-slot="lots-import-ecart" className={NOTE_CLASSES}>
        {t('settings.import_batches_settings.counts_explanation')}
      </p>
      {directory.error && (
        <InlineAlert tone="error" slot="lots-import-annuaire-illisible">
          {t('settings.import_batches_settings.directory_error', { error: directory.error.message })}
        </InlineAlert>
      )}
      {directory.isSuccess && members?.length === 0 && (
        <p data-slot="lots-import-porteurs-anonymes" className={NOTE_CLASSES}>
          {t('settings.import_batches_settings.directory_admin_only')}
        </p>
      )}
      {!cancel.chosen && cancel.call.error && (
        <div ref={bring_into_view}>
          <CallError slot="lot-annulation-erreur" error={cancel.call.error} />
        </div>
      )}
      {!restore.chosen && restore.call.error && (
        <div ref={bring_into_view}>
          <CallError slot="lot-restauration-erreur" error={restore.call.error} />
        </div>
      )}
      {restored && !restored.cloture && (
        <div ref={bring_into_view}>
          <InlineAlert tone="warning" urgent slot="lot-restauration-partielle">
            {t('settings.import_batches_settings.partial_restore', {
              count: restored.restaures,
              failed: restored.echecs,
            })}
          </InlineAlert>
        </div>
      )}
      <CancelDialog action={cancel} />
      <RestoreDialog action={restore} />
    </section>
  );
}

/** The table is long, and the outcome of an action on one of its rows stands below it. */
const bring_into_view = (outcome: HTMLElement | null) => void outcome?.scrollIntoView({ block: 'nearest' });

/** A call on the batch that the user has chosen. Its confirmation stays open until it succeeds. */
function useBatchAction<Result>(mutationFn: (id: string) => Promise<Result>) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const [chosen, choose] = useState<ImportBatchRow | null>(null);
  const call = useMutation({
    mutationFn,
    onSuccess() {
      choose(null);
      const stale = [keys.lotsImport, keys.documents.root, keys.fondsVectorise, keys.operationsRecent, keys.approvals];
      for (const queryKey of stale) void client.invalidateQueries({ queryKey });
    },
  });
  const dialog_props = {
    open: chosen !== null,
    onOpenChange: () => choose(null),
    pending: call.isPending,
    onConfirm: () => chosen && call.mutate(chosen.id),
  };
  // The open dialog covers the page, so it shows the failure of its own batch.
  return { chosen, choose, call, dialog_props, chosen_error: call.variables === chosen?.id ? call.error : null };
}

type DialogProps = { action: Omit<ReturnType<typeof useBatchAction>, 'call'> };

function CancelDialog({ action: { chosen, chosen_error, dialog_props } }: DialogProps) {
  const t = useTranslate();
  return (
    <DestructiveConfirmDialog
      {...dialog_props}
      title={t('settings.import_batches_settings.confirm_cancel_title')}
      description={
        chosen &&
        t('settings.import_batches_settings.confirm_cancel_description', {
          name: chosen.libelle,
          count: chosen.documents_actifs,
        })
      }
      details={
        <>
          <p>
            <RichText
              text="settings.import_batches_settings.cancel_restore_help"
              bold={{ restore: 'settings.import_batches_settings.restore_word' }}
            />
          </p>
          <p>
            <RichText
              text="settings.import_batches_settings.indexed_passages_help"
              bold={{ passages: 'settings.import_batches_settings.indexed_passages' }}
            />
          </p>
          <p>
            <RichText
              text="settings.import_batches_settings.already_trashed_help"
              bold={{ already: 'settings.import_batches_settings.already' }}
            />
          </p>
          <CallError slot="lot-annulation-erreur" error={chosen_error} />
        </>
      }
      confirmLabel={t('settings.import_batches_settings.move_batch_to_trash')}
    />
  );
}

function RestoreDialog({ action: { chosen, chosen_error, dialog_props } }: DialogProps) {
  const t = useTranslate();
  return (
    <DestructiveConfirmDialog
      {...dialog_props}
      title={t('settings.import_batches_settings.confirm_restore_title')}
      description={
        chosen && t('settings.import_batches_settings.confirm_restore_description', { name: chosen.libelle })
      }
      details={
        <>
          <p>
            <RichText
              text="settings.import_batches_settings.reprocessing_help"
              bold={{ processed: 'settings.import_batches_settings.fully_reprocessed' }}
            />
          </p>
          <p>
            <RichText
              text="settings.import_batches_settings.restore_conflict_help"
              bold={{ reported: 'settings.import_batches_settings.counted_and_reported' }}
            />
          </p>
          <CallError slot="lot-restauration-erreur" error={chosen_error} />
        </>
      }
      confirmLabel={t('settings.import_batches_settings.restore_batch')}
      confirmVariant="primary"
      confirmIcon={null}
    />
  );
}

function CallError({ slot, error }: { slot: string; error: Error | null }) {
  return (
    error && (
      <InlineAlert tone="error" slot={slot}>
        {error.message}
      </InlineAlert>
    )
  );
}
