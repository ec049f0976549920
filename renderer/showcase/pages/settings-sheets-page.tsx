/*
 * Lays out sample settings sheets on one grid, with buttons that open two confirmations. Fields
 * and panels come from the manifest or from the settings code, while rows are written inline and a
 * query client seeded at module level supplies cached data. Sheets outside the category pair pass
 * through a shared read-only wrapper, and a panel catalogue set above them decides what a declared
 * panel with a component draws. The dialog named by the page address sits beside the sheets,
 * outside that catalogue.
 */
import { useState } from 'react';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { ProjectionPatchField } from '#renderer/core/records/sheet/projection-controls.tsx';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import type { RecordPanelRenderer } from '#renderer/core/records/slots/record-panel-entry.ts';
import type { RawSlotContext } from '#renderer/core/records/slots/slot-resolution.ts';
import { type WidgetCatalogue, WidgetCatalogueContext } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { visible_fields } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { get_projection, projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { TAG_FIELDS } from '#renderer/modules/classification/assignments/classification-fields.ts';
import { PROVIDER_KEY_FIELDS } from '#renderer/settings/ai/provider-rows.ts';
import { import_batch_fields } from '#renderer/settings/firm/import-batch-rows.ts';
import { Button } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { do_nothing, PAGE_CLASSES } from '../showcase-section.tsx';
import {
  CategoryUsageSheetByRole,
  EmptyRecordPanel,
  SHEET_CARD_CLASSES,
  SHEET_TITLE_CLASSES,
} from './settings-category-sheet.tsx';
import { MergeConfirmation, ModelConfirmation, SettingsDialogFromAddress } from './settings-dialogs.tsx';

/**
 * The seeding below and the FixtureScope must use the same value, or the module flags would be
 * stored under one company's key and looked up under another's.
 */
const COMPANY_ID = 'showcase-fiches-local';
/**
 * Made once when the module loads, so its cache outlives a remount of the page.
 */
const CLIENT = make_seeded_client();
// Runs before the first render, so a reader of the module flags finds an entry in the cache from
// the start. The empty object sets no flag.
CLIENT.setQueryData(make_query_keys(COMPANY_ID).moduleFlags, {});

/**
 * The renderers are module constants, so the catalogue hands out the same object at each call.
 * NoDocument is rendered as an element rather than called, which lets it use the translation hook.
 */
const DOCUMENTS_PANEL: RecordPanelRenderer = { render: () => <NoDocument /> };
const HIDDEN_PANEL: RecordPanelRenderer = { render: () => null };

/** The other panels read the back end. They are hidden rather than unknown, which the slot host would log. */
const PANELS: WidgetCatalogue = {
  version: 0,
  // The gallery supplies no widget, so every id gives null here; panels go through resolve_panel
  // instead.
  resolve: () => null,
  resolve_panel: (id) => (id === 'settings:documents' ? DOCUMENTS_PANEL : HIDDEN_PANEL),
};

/**
 * Finds the owning module itself, so a caller needs only the projection id.
 */
const columns_of = (projection_id: string) =>
  projection_column_descriptors(projection_owner(projection_id), projection_id);

/**
 * The tooltip provider covers both the sheets and the address dialog, while the panel catalogue
 * covers the sheets alone.
 */
export function FichesSettingsShowcase() {
  return (
    <FixtureScope client={CLIENT} company_id={COMPANY_ID}>
      <Tooltip.Provider>
        <WidgetCatalogueContext value={PANELS}>
          <FichesSettingsSheets />
        </WidgetCatalogueContext>
        <SettingsDialogFromAddress />
      </Tooltip.Provider>
    </FixtureScope>
  );
}

function FichesSettingsSheets() {
  const t = useTranslate();
  // One value serves both confirmations, so at most one of them is mounted. Setting it to null is
  // what closes them, since their open prop is fixed at true.
  const [confirmation, set_confirmation] = useState<'model' | 'merge' | null>(null);
  const close = () => set_confirmation(null);
  const tags = t('settings.tags_settings.view_name');
  const batches = t('settings.import_batches_settings.view_name');
  const own_key = t('settings.providers_fields.own_key');
  const fournisseur = t('settings.providers_fields.provider');
  // Leaves out the cle field. The two provider samples below share the remaining fields and differ
  // in etat, propre or sans_cle, and neither row holds a key.
  const key_fields = PROVIDER_KEY_FIELDS.filter(({ key }) => key !== 'cle');

  return (
    <section data-slot="fiches-reglages-showcase" className={`${PAGE_CLASSES} lg:grid lg:grid-cols-2 lg:items-start`}>
      <CategoryUsageSheetByRole viewer="admin" />
      <CategoryUsageSheetByRole viewer="membre" />
      <SettingsRecordSheet
        id="tags"
        heading={tags}
        fields={TAG_FIELDS}
        row={{ id: 'showcase-tag', libelle: tags, doc_count: 0 }}
        panelContext={{ total: 0 }}
        emptyText={t('settings.tags_settings.no_document')}
      />
      <SettingsRecordSheet
        id="import_batches_settings"
        heading={batches}
        fields={visible_fields(import_batch_fields(t))}
        row={{ id: 'showcase-batch', libelle: batches, documents_total: 0, documents_actifs: 0 }}
        emptyText={t('settings.import_batches_settings.no_batches')}
      />
      <FirmNameField />
      <section data-showcase="m28-process-model" className={SHEET_CARD_CLASSES}>
        <h2 className={SHEET_TITLE_CLASSES}>{t('settings.settings_overlay.models')}</h2>
        <ReadOnlySheet
          id="models_used"
          presentation="flat"
          fields={columns_of('models_used').filter(({ key }) => key === 'fournisseur' || key === 'modele')}
          row={{
            id: 'showcase-process-model',
            process_id: 'converse',
            usage: 'llm',
            fournisseur: 'mistral',
            modele: 'mistral-large-latest',
          }}
        />
        <Button data-showcase="m28-model-confirm-open" className="self-start" onClick={() => set_confirmation('model')}>
          {t('settings.benchmarks_settings.revectorize')}
        </Button>
      </section>
      <section data-showcase="m28-manual-tag-merge" className="lg:col-span-2">
        <Button data-showcase="m28-merge-confirm-open" onClick={() => set_confirmation('merge')}>
          {t('settings.tags_merge.confirm_merge')}
        </Button>
      </section>
      {confirmation === 'merge' && <MergeConfirmation onClose={close} />}
      {confirmation === 'model' && <ModelConfirmation onClose={close} />}
      <section data-slot="showcase-secret-present" className={SHEET_CARD_CLASSES}>
        <h2 className={SHEET_TITLE_CLASSES}>{own_key}</h2>
        <ReadOnlySheet
          id="provider_credential_record"
          fields={key_fields}
          row={{ id: 'showcase-provider-present', fournisseur, libelle: own_key, etat: 'propre' }}
        />
      </section>
      <section data-slot="showcase-secret-absent" className={SHEET_CARD_CLASSES}>
        <h2 className={SHEET_TITLE_CLASSES}>{t('settings.providers_fields.no_key')}</h2>
        <ReadOnlySheet
          id="provider_keys"
          fields={key_fields}
          row={{ id: 'showcase-provider-absent', fournisseur, etat: 'sans_cle' }}
        />
      </section>
      <section data-slot="showcase-secret-error" className="lg:col-span-2">
        <ErrorState message={t('settings.providers_settings.key_rejected')} />
      </section>
    </section>
  );
}

/**
 * Shared by the bare read-only sheet and the titled one, which adds its own heading and empty
 * text.
 */
type SheetProps = {
  /** The projection. */
  id: string;
  fields: readonly FieldDescriptor[];
  /**
   * The id is required because it becomes the sheet's record key.
   */
  row: Row & { id: string };
  presentation?: 'flat' | 'groups';
  /**
   * Reaches the sheet as panel_context. The tag sample passes a total of 0, in line with the
   * doc_count of 0 in its row.
   */
  panelContext?: RawSlotContext;
};

/**
 * Adds a title and panel placeholders to a read-only sheet. heading and emptyText are taken off
 * first and the rest is passed on whole, so an omitted presentation still gets the default there.
 */
export function SettingsRecordSheet({
  heading,
  emptyText,
  ...sheet
}: SheetProps & { heading: string; emptyText: string }) {
  // A panel without a component gets a placeholder below, and one with a component is left to the
  // inner sheet. With one of each, a single placeholder shows. With no panel declared at all, one
  // general empty message takes their place.
  const { record_panels = [] } = get_projection(projection_owner(sheet.id), sheet.id);
  return (
    <section data-slot={`showcase-fiche-${sheet.id}`} className={SHEET_CARD_CLASSES}>
      <h2 className={SHEET_TITLE_CLASSES}>{heading}</h2>
      <ReadOnlySheet {...sheet} />
      {record_panels
        .filter(({ component }) => component === undefined)
        .map((panel) => (
          <EmptyRecordPanel key={panel.id} panel={panel} slot={`showcase-panneau-${panel.id}`} text={emptyText} />
        ))}
      {record_panels.length === 0 && <EmptyState title={emptyText} headingLevel="h3" density="band" />}
    </section>
  );
}

/**
 * Passes no writer adapter and no callback, so the row stays as the caller gave it. The record key
 * is the row's id, so two sheets of the same projection need rows with different ids.
 */
function ReadOnlySheet({ id, fields, row, presentation = 'groups', panelContext }: SheetProps) {
  const module_id = projection_owner(id);
  // The list falls back to empty, for which every() below gives true, the same result as when no
  // panel names a component. A single panel with a component is enough to make it false.
  const { record_panels = [] } = get_projection(module_id, id);
  return (
    <MetaLigneHorsGraphe
      module_id={module_id}
      projection_id={id}
      record_key={row.id}
      champs={fields}
      row={row}
      presentation={presentation}
      panel_context={panelContext}
      // A panel without a component is a table view, for which the gallery has no source.
      panels_in_inspector={record_panels.every(({ component }) => component === undefined)}
    />
  );
}

/**
 * Shows one firm profile field outside any sheet. It is disabled and its patch callback does
 * nothing. The value shown is the translated section title, so the sample needs no firm name.
 */
function FirmNameField() {
  const t = useTranslate();
  // Taken from the projection's columns, so the label and the kind of field follow the manifest.
  const descriptor = columns_of('firm_profile').find(({ key }) => key === 'denomination');
  // If the column is renamed or removed, the page stops with this message instead of quietly
  // losing the sample.
  if (!descriptor) throw new Error('Champ de profil absent de la vitrine');
  const heading = t('settings.settings_overlay.firm_profile');
  return (
    <section data-showcase="m28-firm-profile" className={SHEET_CARD_CLASSES}>
      <h2 className={SHEET_TITLE_CLASSES}>{heading}</h2>
      <Label.Root htmlFor="showcase-firm-name">{descriptor.label}</Label.Root>
      <ProjectionPatchField
        module_id={projection_owner('firm_profile')}
        projection_id="firm_profile"
        field_key="denomination"
        id="showcase-firm-name"
        value={heading}
        descriptor={descriptor}
        disabled
        on_patch={do_nothing}
      />
    </section>
  );
}

/**
 * Content of the settings:documents panel, and the same message that the tag sheet uses for its
 * placeholders.
 */
function NoDocument() {
  const t = useTranslate();
  return <EmptyState title={t('settings.tags_settings.no_document')} headingLevel="h3" density="band" />;
}
