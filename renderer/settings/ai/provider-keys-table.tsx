/*
 * Shows the provider keys as an editable table, with a side panel for the active row and a popover
 * to add or replace a key. Stored credentials, the platform switch and the served list go through
 * `provider_rows` to become rows. Cell edits and the popover save through `writes.save`, while the
 * panel is only given `writes.reports` to tell how its writes ended. The pencil button of a row
 * fills `draft`, which is handed to the popover and set back to null once used. Deletion isn't
 * carried out here: the button passes the row to `onDelete`.
 */
import type { UseQueryResult } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import type { ProviderCredential } from '#renderer/app/clients/ai-providers.ts';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import { row_id, useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import { apply_row_locks } from '#renderer/core/views/model/field-descriptor.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { RowButton } from '#renderer/ui/row-button.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { already_served, key_exists } from './key-coverage.ts';
import { CREDENTIAL_PROJECTION, editable_credential, edited_key_form, key_name } from './provider-actions.ts';
import { ProviderKeyPopover } from './provider-key-form.tsx';
import { key_form_from_credential, type ProviderKeyFormState } from './provider-key-state.ts';
import { PROVIDER_KEY_FIELDS, type ProviderKeyRow, provider_rows } from './provider-rows.ts';
import type { KeyReports, useKeyWrites } from './use-key-writes.ts';

/**
 * Both columns start hidden. `cle` holds only a mask or a short text, never a real key.
 */
const PROVIDER_KEYS_SYSTEM_VIEW = settings_table(
  'settings:fournisseurs-cles',
  'settings.providers_settings.firm_keys',
  { columnVisibility: { cle: false, created_at: false } },
  'defaut-v3',
);

type ProviderKeysTableProps = {
  /** Why the user may not save a key. */
  lock?: string;
  /**
   * The whole query rather than its data, since the read state and the load error come from it
   * too.
   */
  credentials: UseQueryResult<ProviderCredential[]>;
  /** Null when the switch could not be read. */
  platformKeyActive: boolean | null;
  /** The providers that the server offers; null while they are not read. */
  served: readonly string[] | null;
  /**
   * Created by the parent, so that the table and the deletion dialog follow the same pending
   * state.
   */
  writes: ReturnType<typeof useKeyWrites>;
  /**
   * Only asks for the deletion; the parent has it confirmed first.
   */
  onDelete: (row: ProviderKeyRow) => void;
  onOpenModels: () => void;
};

export function ProviderKeysTable(props: ProviderKeysTableProps) {
  const { credentials, platformKeyActive, served, writes, onDelete } = props;
  const { save, reports } = writes;
  // One deletion under way disables the delete button of every row, so a second can't be started
  // meanwhile.
  const is_deleting = writes.deletion.isPending;
  const t = useTranslate();
  const locale = useLocale();
  const read_state = useReadState(credentials, 'settings.providers_settings.keys_load_error');
  // The form to open for a replacement, or null when none is asked for. The popover reports that
  // it has taken the draft, and the reset keeps it from being taken twice.
  const [draft, set_draft] = useState<ProviderKeyFormState | null>(null);

  // Memoised for the fallback: a new `[]` at each render would make `rows` and what depends on it
  // be computed again each time.
  const stored = useMemo(() => credentials.data ?? [], [credentials.data]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows hold texts of the current language
  const rows = useMemo(
    () => provider_rows(stored, platformKeyActive, served).map(with_local_times),
    [stored, platformKeyActive, served, locale],
  );
  const { active: selected, selection } = useActiveRow(rows, row_id);
  // `selected` is looked up in the current `rows`, so a refetch that rebuilds the rows also renews
  // the open panel.
  const panel = useMemo(() => selected && <ProviderKeySheet row={selected} reports={reports} />, [selected, reports]);

  const commit_provider_key_cell = useCallback(
    (row: ProviderKeyRow, key: string, value: unknown) => {
      // Null means that there is nothing to write: a locked row, a column that can't be edited, or
      // a text that is the same once trimmed. Typing ' Prod ' over 'Prod' saves nothing.
      const form = edited_key_form(row, key, value);
      // The save reports its own failure; its rejection makes the cell keep what was typed.
      return form ? save(form, row) : undefined;
    },
    [save],
  );
  const provider_key_row_actions = useCallback(
    (row: ProviderKeyRow) => {
      // Platform rows have no stored credential, so there is nothing to replace or delete.
      if (!row.state) return null;
      // Without an editable credential only the pencil is left out; the key can still be deleted.
      // The form must not be opened for a provider that the registry doesn't know, because
      // `key_form_from_credential` would fall back to `mistral`.
      const credential = editable_credential(row);
      const nom = key_name(row);
      return (
        <>
          {credential && (
            <RowButton
              detached
              data-slot="provider-key-edit"
              aria-label={t('settings.providers_settings.replace_key_named', { nom })}
              title={t('settings.providers_settings.replace')}
              onPress={() => set_draft(key_form_from_credential(credential))}
            >
              <Icon.Pencil />
            </RowButton>
          )}
          <RowButton
            detached
            destructive
            data-slot="provider-key-delete"
            aria-label={t('settings.providers_settings.delete_key_named', { nom })}
            title={t('settings.providers_settings.delete')}
            disabled={is_deleting}
            onPress={() => onDelete(row)}
          >
            <Icon.Trash />
          </RowButton>
        </>
      );
    },
    [t, is_deleting, onDelete],
  );

  return (
    <SettingsDataset resourceKind={PROVIDER_KEYS_SYSTEM_VIEW.resourceKind}>
      <RowPanelHost fitsContent>
        <ViewWidget
          {...PROVIDER_KEYS_SYSTEM_VIEW}
          {...read_state}
          title={
            credentials.data
              ? t('settings.providers_settings.keys_count', { count: rows.length })
              : t('settings.providers_settings.firm_keys')
          }
          descriptors={PROVIDER_KEY_FIELDS}
          data={rows}
          emptyTitle={t('settings.providers_settings.no_key')}
          emptyDescription={t('settings.providers_settings.add_key_hint')}
          primaryAction={
            <ProviderKeyPopover
              lock={props.lock}
              pending={writes.is_saving}
              draft={draft}
              onDraftConsumed={() => set_draft(null)}
              onSubmit={save}
              dejaServis={(provider) => already_served(stored, provider)}
              existe={(provider) => key_exists(stored, provider)}
              onOuvrirModeles={props.onOpenModels}
            />
          }
          onCommitCell={commit_provider_key_cell}
          rowActions={provider_key_row_actions}
          rowActionsCount={2}
          {...selection}
          rowPanel={panel}
          rowPanelTitle={selected?.fournisseur}
          bodyHeight={selected ? 'fill' : 'auto'}
        />
      </RowPanelHost>
    </SettingsDataset>
  );
}

/**
 * Replaces the timestamps by display texts in a copy of the row. `row.state` keeps the raw ones,
 * so anything that compares or sends dates must read them there. A missing date stays null.
 */
const with_local_times = (row: ProviderKeyRow): ProviderKeyRow => ({
  ...row,
  created_at: row.created_at ? local_time(row.created_at) : null,
  updated_at: row.updated_at ? local_time(row.updated_at) : null,
});

/**
 * Shows one row in the side panel. When the row has no editable credential, `writing` is empty and
 * its spread adds neither a writer context nor callbacks.
 */
function ProviderKeySheet({ row, reports }: { row: ProviderKeyRow; reports: KeyReports }) {
  const credential = editable_credential(row);
  // The context carries all the texts of the row, not just the edited one, because an edit saves
  // the whole row. Null texts become '', and the empty `api_key` keeps the stored key.
  const writing = credential && {
    writer_context: {
      provider: credential.provider,
      modele: row.modele ?? '',
      endpoint_url: row.endpoint_url ?? '',
      libelle: row.libelle ?? '',
      api_key: '',
    },
    writer_adapters: {},
    valider_saisie: check_text,
    on_refus: reports.refused,
    on_ecriture: () => reports.saved(false),
    on_erreur: reports.failed,
    on_conflit: reports.changed,
    // The table shows nothing of its own while the panel is writing.
    on_en_cours: () => {},
  };
  // A stored key is addressed by its credential's id in the credential projection. A platform row
  // has no such record and goes by its row id, for example `plateforme:eurouter`, in
  // `provider_keys`. The two ids must not be mixed: a firm row's own id has the prefix `propre:`,
  // which the credential's id doesn't get.
  return (
    <MetaLigneHorsGraphe
      module_id={projection_owner('provider_keys')}
      projection_id={row.state ? CREDENTIAL_PROJECTION : 'provider_keys'}
      record_key={row.state?.id ?? row.id}
      champs={apply_row_locks(PROVIDER_KEY_FIELDS, row)}
      row={row}
      presentation="groups"
      {...writing}
    />
  );
}

/** A field that was emptied commits null. */
function check_text(_key: string, value: unknown): ProjectionInputCheck {
  // The accepted value is always a trimmed string: ' Prod ' gives 'Prod' and null gives ''. Any
  // other type, such as a number, is refused with a reason.
  if (typeof value === 'string' || value === null) return { ok: true, valeur: value?.trim() ?? '' };
  return { ok: false, motif: translate('settings.providers_settings.key_rejected') };
}
