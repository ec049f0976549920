/*
 * Describes how the process catalogue is shown: its columns, their presentation and visibility,
 * and the labels of modules, models and providers. The columns come from the 'processes'
 * projection of the settings module and are merged with the presentations declared here; the
 * visibility map is then derived from the merged list. The tables built from the manifest are
 * computed once at load, while the usage labels are translated on each read.
 */
import { field_top_group, has_improvised_group } from '#renderer/core/views/model/field-groups.ts';
import type { ColumnVisibility, FieldDescriptor, MetaCategory } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { ProcessKind } from '#renderer/manifest/registries/processes.ts';
import {
  type ColumnPresentations,
  merge_column_presentations,
} from '#renderer/manifest/runtime/declared-projections.ts';
import type { ModuleManifestEntry, ProcessDeclarations } from '#renderer/manifest/types/module-entry.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { declared_enum_options, projection_column_descriptors } from './projection-columns.ts';

const PROCESS_NATURES = declared_enum_options([
  { value: 'orchestrateur', label_key: 'settings.process_fields.orchestrator', tone: 'neutral' },
  { value: 'etape', label_key: 'settings.process_fields.process_step', tone: 'neutral' },
  { value: 'service', label_key: 'settings.process_fields.service', tone: 'neutral' },
  { value: 'sous_processus', label_key: 'settings.process_fields.subprocess', tone: 'neutral' },
]);

/**
 * Returns a function rather than an object, so each call builds a new object. The keys in more are
 * spread last and win over the defaults, so a column can override editable.
 */
const shown = (metaCategory: MetaCategory, more?: Partial<FieldDescriptor>) => () => ({
  editable: false,
  metaCategory,
  ...more,
});
/**
 * Goes through shown, so these columns are not editable by default either. Here too, more comes
 * last and can override defaultHidden.
 */
const hidden = (category: MetaCategory, more?: Partial<FieldDescriptor>) =>
  shown(category, { defaultHidden: true, ...more });

/**
 * The label column carries the row's id as its cell title, and has no title when the id is not a
 * string.
 */
export const PROCESS_FIELD_PRESENTATION: ColumnPresentations<FieldDescriptor> = {
  libelle: shown('general', { cellTitleFor: ({ id }) => (typeof id === 'string' ? id : undefined) }),
  nature: hidden('general', { enumValues: PROCESS_NATURES }),
  id: hidden('technique'),
  role: shown('contenu', { priorite_adaptative: 'secondaire' }),
  description: hidden('contenu'),
  entrees: hidden('contenu'),
  sorties: hidden('contenu'),
  modele_requis: shown('classification', { icon: Icon.Sparkles }),
  dependances: shown('classification', { icon: Icon.Network, priorite_adaptative: 'secondaire' }),
  modules: shown('classification', { icon: Icon.Puzzle }),
  declarant: hidden('technique'),
  consommateurs: hidden('technique'),
  capacites: hidden('technique'),
  source_routes: hidden('technique', { icon: Icon.ListTree }),
};

/** The columns of the process catalogue. */
export const PROCESS_FIELD_DESCRIPTORS: readonly FieldDescriptor[] = merge_column_presentations(
  projection_column_descriptors('settings', 'processes'),
  PROCESS_FIELD_PRESENTATION,
);

/** Shown under their label, not beside it, on the panel of a process. */
export const PROCESS_STACKED_KEYS: readonly string[] = ['role'];

/**
 * This map is stricter than defaultHidden: role, dependances and modules are not hidden by their
 * presentation, yet they are false here. A column added to the projection also starts as false.
 */
export const PROCESS_COLUMN_VISIBILITY: ColumnVisibility = Object.fromEntries(
  PROCESS_FIELD_DESCRIPTORS.map(({ key }) => [key, key === 'libelle' || key === 'modele_requis']),
);

/** The columns by which the catalogue is filtered for one module. */
export const PROCESS_FILTER_KEYS = { declaring: 'declarant', consuming: 'consommateurs' } as const;

export const process_row_id = (row: { id: string }): string => row.id;

/**
 * Should two modules share an id, the label of the later one wins.
 */
export const MODULE_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  MODULE_MANIFEST.map(({ id, label }) => [id, label]),
);

/** The labels of the modules that declare, consume or launch a process. */
export function module_labels_for_process(
  process_id: string,
  relation: keyof ProcessDeclarations,
  is_listed: (module: ModuleManifestEntry) => boolean,
): string[] {
  // The caller's is_listed is tested first, so a module it rejects is left out whatever it
  // declares. Labels keep the order of the manifest, and the list is empty when no module matches.
  return MODULE_MANIFEST.filter((module) => is_listed(module) && module.processus[relation].includes(process_id)).map(
    ({ label }) => label,
  );
}

/** The text shown instead of the required model when a process has none. */
export const NO_MODEL_TEXT_BY_KIND: Readonly<Record<ProcessKind, TextKey>> = {
  orchestrateur: 'settings.process_settings.via_child_processes',
  etape: 'settings.process_settings.no_model',
  service: 'settings.process_settings.no_model',
  sous_processus: 'settings.process_settings.no_model',
};

/**
 * These are getters so that translate runs at each read, not once at load. Copying the object with
 * a spread would read them all and freeze the texts of that moment.
 */
export const PROVIDER_USAGE_LABELS = {
  get llm() {
    return translate('settings.providers_fields.usage_llm');
  },
  get embeddings() {
    return translate('settings.providers_fields.usage_embeddings');
  },
  get reranker() {
    return translate('settings.providers_fields.usage_reranker');
  },
  get object_store() {
    return translate('settings.providers_fields.usage_object_store');
  },
  get seo_data() {
    return translate('settings.providers_fields.usage_seo_data');
  },
};

/**
 * Reads the provider labels instead of repeating their keys, so both sets show the same text. The
 * object store and SEO data usages have no entry here.
 */
export const MODEL_USAGE_LABELS = {
  get llm() {
    return PROVIDER_USAGE_LABELS.llm;
  },
  get embeddings() {
    return PROVIDER_USAGE_LABELS.embeddings;
  },
  get reranker() {
    return PROVIDER_USAGE_LABELS.reranker;
  },
};

/**
 * An improvised group rules a descriptor out at once, even if its top group would be 'technical'.
 */
export function is_technical_descriptor(descriptor: FieldDescriptor): boolean {
  return !has_improvised_group(descriptor) && field_top_group(descriptor) === 'technical';
}
