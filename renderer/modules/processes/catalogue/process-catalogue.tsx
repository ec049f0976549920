/*
 * Turns the process registry into localized catalogue rows, configures the table that lists them,
 * and renders the sheet of one row. Rows are rebuilt from the registry for the translator and
 * module test given, and the sheet reads its fields from such a row. The configuration filters on
 * module labels, not ids, so the labels in the rows and those in the filter have to agree.
 */
import { type ReactNode, useContext } from 'react';
import {
  MODEL_USAGE_LABELS,
  MODULE_LABELS,
  module_labels_for_process,
  NO_MODEL_TEXT_BY_KIND,
  PROCESS_COLUMN_VISIBILITY,
  PROCESS_FIELD_DESCRIPTORS,
  PROCESS_FILTER_KEYS,
  PROCESS_STACKED_KEYS,
} from '#renderer/core/processes/process-fields.ts';
import { process_label, process_short_label } from '#renderer/core/processes/process-labels.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { MetaRow } from '#renderer/core/records/sheet/field-list.tsx';
import { FILTER_ROOT_ID } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterCondition, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { PROCESS_REGISTRY, type ProcessRegistryEntry } from '#renderer/manifest/registries/processes.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { processes_settings_declaration, settings_section_slug } from '#renderer/manifest/settings-lookups.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';

export type ProcessCatalogRow = ReturnType<typeof catalog_row>;
type ModuleTest = (module_id: string) => boolean;

/** A step with several sub-processes is listed through them. `is_active` only restricts the consuming modules. */
export function process_catalog_rows(t: Translate, is_active: ModuleTest = () => true): ProcessCatalogRow[] {
  // A step with no sub-process or just one keeps its own row, and one with two or more is dropped.
  // Other kinds are kept however many sub-processes they have.
  return PROCESS_REGISTRY.filter(({ kind, enfants }) => kind !== 'etape' || enfants.length <= 1).map((process) =>
    catalog_row(process, t, is_active),
  );
}

/**
 * The module test applies to the consuming and launching modules only. The declaring modules are
 * asked for with a test that accepts everything, so an inactive module still appears as the one
 * that declares the process.
 */
function catalog_row(process: ProcessRegistryEntry, t: Translate, is_active: ModuleTest) {
  const { id, kind, modeles_requis } = process;
  // A module that both consumes and launches the process comes out twice here, for instance A, B,
  // A. The Set in consommateurs brings that back to A, B in first-seen order.
  const users = (['consomme', 'lance'] as const).flatMap((relation) =>
    module_labels_for_process(id, relation, (module) => is_active(module.id)),
  );
  // The model field is never empty: a process that requires no model gets the sentence for its
  // kind instead of usage labels. A module without a label is shown by its id.
  return {
    id,
    libelle: process_label(id),
    nature: kind,
    role: localized({ fr: process.description_courte, en: process.description_courte_en }),
    description: localized({ fr: process.description_longue, en: process.texts.en.description }),
    entrees: localized(process.texts).inputs.join('\n'),
    sorties: localized(process.texts).outputs.join('\n'),
    modele_requis:
      modeles_requis.length > 0
        ? modeles_requis.map((usage) => MODEL_USAGE_LABELS[usage])
        : [t(NO_MODEL_TEXT_BY_KIND[kind])],
    dependances: process.depends_on.map(process_short_label),
    modules: process.modules.map((module_id) => MODULE_LABELS[module_id] ?? module_id),
    declarant: module_labels_for_process(id, 'declares', () => true),
    consommateurs: [...new Set(users)],
    capacites: [...process.capacites],
    source_routes: (process.source_routes ?? []).map(({ label_key, status }) => {
      // A source without a route stays in the list, its name wrapped in a sentence that says so,
      // while other statuses show the name alone.
      const source = t(declared_key(label_key));
      return status === 'not_routed' ? t('core.processes.source_without_route', { source }) : source;
    }),
  };
}

/** With a table, the catalogue is narrowed to the processes that the table's module declares or consumes. */
export function process_catalog_config(table_id?: string): ViewConfig {
  // The visibility map is copied so that a change made to one configuration does not reach the
  // shared constant.
  const config: ViewConfig = {
    ...DEFAULT_VIEW_CONFIG,
    template: 'table',
    columnVisibility: { ...PROCESS_COLUMN_VISIBILITY },
  };
  // Without a table id, or with one that the manifest does not list, no module is found and the
  // catalogue stays unfiltered.
  const module_id = MANIFEST_TABLES.find(({ id }) => id === table_id)?.module_id;
  if (!module_id) return config;

  const label = MODULE_LABELS[module_id] ?? module_id;
  // The conditions are joined by 'or' because one relation is enough. With 'and', a process that
  // the module declares but does not consume would disappear.
  const children: FilterCondition[] = [
    { id: 'processus-declares', field: PROCESS_FILTER_KEYS.declaring, operator: 'has_any_of', value: [label] },
    { id: 'processus-consommes', field: PROCESS_FILTER_KEYS.consuming, operator: 'has_any_of', value: [label] },
  ];
  return { ...config, filterTree: { id: FILTER_ROOT_ID, conjunction: 'or', children } };
}

type ProcessRecordPanelProps = {
  row: ProcessCatalogRow;
  orchestrateur: boolean;
  /**
   * Replaces the default note, but is shown only when orchestrateur is true.
   */
  reuse_note?: string;
  /**
   * Undefined leaves the model row out. Null still counts as given and produces the labelled row
   * with nothing in it.
   */
  resolved_models?: ReactNode;
};

export function ProcessRecordPanel({ row, orchestrateur, reuse_note, resolved_models }: ProcessRecordPanelProps) {
  const t = useTranslate();
  const shell = useContext(ShellActionsContext);
  // The settings button needs both this declaration and the shell actions, so the panel can also
  // be rendered outside the shell, without the button.
  const settings = processes_settings_declaration();
  const models_row = resolved_models !== undefined && (
    <MetaRow label={t('settings.process_page.model')} type="text" stacked>
      {resolved_models}
    </MetaRow>
  );
  return (
    <div className="flex min-w-0 flex-col gap-2 pb-2">
      <MetaFieldGroups
        descriptors={PROCESS_FIELD_DESCRIPTORS}
        row={row}
        stackedKeys={PROCESS_STACKED_KEYS}
        extras={models_row ? { technical: { rangees: models_row } } : undefined}
      />
      {orchestrateur && (
        <p role="note" data-slot="processus-reutilisabilite" className="px-2 text-small text-text-secondary">
          {reuse_note ?? t('core.processes.reuse_note')}
        </p>
      )}
      {shell && settings && (
        <button
          type="button"
          data-slot="process-open-settings"
          className="mx-2 cursor-pointer self-start rounded-sm text-start text-accent text-small hover:underline"
          onClick={() => shell.openSettings(settings_section_slug(settings.section))}
        >
          {t('core.processes.open_settings')}
        </button>
      )}
    </div>
  );
}
