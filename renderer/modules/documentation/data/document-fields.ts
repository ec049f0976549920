/*
 * Builds the column descriptors of the documents table by joining two sources: the fields declared
 * in the manifest and the presentations written here, matched by key. The join runs when the
 * module loads and throws on a mismatch, so a column added on one side must be added on the other.
 * Labels are getters that translate on access, which keeps the shared list valid when the language
 * changes. The last functions derive variants from that list: a single descriptor with overrides,
 * or the list with relation columns in place of the matters.
 */
import { CLASSIFICATION_HARD_CAPS } from '#contract/kit/text-patterns.ts';
import { listed_proposals } from '#renderer/app/clients/value-origin.ts';
import { process_state_badge, process_state_tone } from '#renderer/core/processes/process-states.ts';
import {
  type RelationAddProvider,
  type RelationTableEntry,
  relation_table_descriptors,
} from '#renderer/core/records/relations/relation-descriptors.ts';
import { DATE_PRECISIONS } from '#renderer/core/views/model/date-precision.ts';
import { group_from_legacy_key } from '#renderer/core/views/model/group-paths.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import { declared_key, type TextKey, translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { SqlFieldDeclaration } from '#renderer/manifest/types/table.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import {
  DOCUMENTS_SQL_TABLE,
  DOSSIERS_SQL_TABLE,
  DOSSIERS_TABLE_ID,
  MATTERS_ASSOCIATION_FIELD,
  MATTERS_RELATION_KEY,
  RELATION_TABLES,
} from './document-tables.ts';

export type DocumentStatus = 'pending' | 'processing' | 'processed' | 'failed' | 'degraded';

export const DOCUMENT_STATUS_VALUES: readonly (EnumOption & { value: DocumentStatus })[] = [
  status_value('pending', 'app.document_status.pending', {
    tone: process_state_tone('pending'),
    processState: process_state_badge('pending'),
  }),
  status_value('processing', 'app.document_status.processing', { tone: 'info' }),
  status_value('processed', 'app.document_status.processed', { tone: 'success' }),
  status_value('failed', 'app.document_status.failed', { tone: 'error' }),
  status_value('degraded', 'app.document_status.degraded', { tone: 'warning' }),
];

type Look = Pick<EnumOption, 'tone' | 'processState'>;

/** Its label is read each time, so that it follows the language. */
function named_value<Value extends string>(value: Value, name: () => string, look?: Look) {
  // Spreading this object would read the getter once and keep that text, so pass the option itself
  // wherever the label must follow the language.
  return {
    value,
    get label() {
      return name();
    },
    ...look,
  };
}

function status_value(value: DocumentStatus, label_key: TextKey, look: Look) {
  return named_value(value, () => translate(label_key), look);
}

/**
 * A status outside the list is shown as its raw code, and null or undefined gives an empty string.
 */
export function document_status_label(status: string | null | undefined): string {
  return DOCUMENT_STATUS_VALUES.find(({ value }) => value === status)?.label ?? status ?? '';
}

/** Applies until the firm's own cap has been read. */
export const CATEGORIES_MAX_SELECTED = 3;

/**
 * The two added keys name translations. `describe_field` takes them out and exposes them as the
 * `lockedReason` and `chipTitle` getters.
 */
type FieldOverride = Partial<FieldDescriptor> & { locked_key?: TextKey; chip_title_key?: TextKey };

/**
 * Sets both the lock and its reason. Entries below that give `locked_key` alone supply a reason
 * without setting `editable`.
 */
const locked = (locked_key: TextKey): FieldOverride => ({ editable: false, locked_key });

/**
 * Keyed by the column's source field. A declared column needs an entry even when it has nothing to
 * add, as `metadata` does, because a missing one throws at load.
 */
const DOCUMENT_FIELD_OVERRIDES: Readonly<Record<string, FieldOverride>> = {
  title: { editable: true, creation: 'requis' },
  document_date: {
    ...locked('documentation.document_fields.document_date_locked'),
    creation: 'facultatif',
    // A precision outside DATE_PRECISIONS counts as unknown and gives null, so an unexpected
    // stored value is not passed on.
    datePrecisionFor: ({ document_date_precision: known }) => (is_one_of(DATE_PRECISIONS, known) ? known : null),
  },
  resume_llm: { ...locked('documentation.document_fields.summary_ai_locked'), cell_provenance_code: 'summary' },
  description: locked('documentation.document_fields.description_locked'),
  themes: locked('documentation.document_fields.themes_locked'),
  categories_primary: {
    ...locked('documentation.document_fields.categories_locked'),
    hierarchical: true,
    icon: Icon.Star,
    maxSelected: CATEGORIES_MAX_SELECTED,
    capDisplay: 'hard',
    provenance_valeurs_pour: (row) => listed_proposals(row, 'categories_primary'),
  },
  tags: {
    editable: true,
    icon: Icon.Tag,
    maxSelected: CLASSIFICATION_HARD_CAPS.etiquettes,
    capDisplay: 'soft',
    provenance_valeurs_pour: (row) => listed_proposals(row, 'tags'),
  },
  categories_source: { ...locked('documentation.document_fields.categories_source_locked'), icon: Icon.Origin },
  dossiers: {
    editable: true,
    videsEnDernier: true,
    icon: Icon.Folder,
    chip_title_key: 'documentation.document_fields.matter_chip',
  },
  created_at: { locked_key: 'documentation.document_fields.system_timestamp_locked' },
  processed_at: { locked_key: 'documentation.document_fields.system_timestamp_locked' },
  updated_at: { locked_key: 'documentation.document_fields.updated_at_locked' },
  deleted_at: { locked_key: 'documentation.document_fields.deleted_at_locked' },
  status: { ...locked('documentation.document_fields.status_locked'), enumValues: DOCUMENT_STATUS_VALUES },
  version_pipeline: locked('documentation.document_fields.pipeline_version_locked'),
  versions_etapes: locked('documentation.document_fields.process_versions_locked'),
  last_run_id: locked('documentation.document_fields.pipeline_run_locked'),
  ingestion_origin: {
    ...locked('documentation.document_fields.ingestion_origin_locked'),
    enumValues: [
      named_value('app', () => translate('core.record_processes.app')),
      named_value('mcp', () => translate('core.record_processes.mcp')),
      named_value('site', () => translate('documentation.document_fields.origin_site')),
    ],
  },
  ingestion_actor: locked('documentation.document_fields.ingestion_actor_locked'),
  lot: locked('documentation.document_fields.import_batch_locked'),
  lot_id: locked('documentation.document_fields.import_batch_id_locked'),
  modules: {
    ...locked('documentation.document_fields.modules_locked'),
    enumValues: MODULE_MANIFEST.map(({ id, labels }) => named_value(id, () => localized(labels))),
  },
  deleted_by: locked('documentation.document_fields.deleted_by_locked'),
  format: { ...locked('documentation.document_fields.format_locked'), creation: 'facultatif' },
  locator: locked('documentation.document_fields.locator_locked'),
  content_hash: locked('documentation.document_fields.content_hash_locked'),
  modele_ia: locked('documentation.document_fields.extraction_model_locked'),
  provider_ia: locked('documentation.document_fields.ai_provider_locked'),
  plan_confidence: locked('documentation.document_fields.outline_confidence_locked'),
  dossier_id: { locked_key: 'documentation.document_fields.matter_locked' },
  metadata: {},
  id: { locked_key: 'documentation.document_fields.id_locked' },
};

/** The texts of these descriptors are getters that follow the language; a copy made by spreading freezes them. */
export const DOCUMENT_FIELDS: readonly FieldDescriptor[] = describe_document_fields(DOCUMENTS_SQL_TABLE.champs_sql);

/** Throws when the declared fields and their presentations do not match one to one. */
export function describe_document_fields(declared: readonly SqlFieldDeclaration[]): FieldDescriptor[] {
  // `describe_field` throws on a column without a presentation, so that error comes before the
  // search for a presentation without a column. Both checks are needed: each catches one direction
  // of the mismatch.
  const fields = declared.map(describe_field);
  const orphan = Object.keys(DOCUMENT_FIELD_OVERRIDES).find((key) => !fields.some((field) => field.key === key));
  if (orphan) throw new Error(`Présentation sans colonne Documents : ${orphan}`);
  return fields;
}

function describe_field(field: SqlFieldDeclaration): FieldDescriptor {
  // The source field wins over the declared key, and it becomes the descriptor's key too.
  // Overrides and lookups must therefore use the source name.
  const key = field.source_field ?? field.key;
  const override = DOCUMENT_FIELD_OVERRIDES[key];
  if (!override) throw new Error(`Présentation absente pour la colonne Documents : ${key}`);
  // Taken out here so that raw translation keys do not end up in the descriptor through the spread
  // below.
  const { locked_key, chip_title_key, ...presentation } = override;
  // The order matters: `presentation` is spread last, so an override replaces a declared value of
  // the same name. The conditional spreads add no key at all when their flag is unset.
  return {
    key,
    get label() {
      return translate(declared_key(field.label_key));
    },
    get lockedReason() {
      // Without a `locked_key` the result is undefined, and no text is looked up.
      return locked_key && translate(locked_key);
    },
    get chipTitle() {
      return chip_title_key && translate(chip_title_key);
    },
    type: field.type,
    sortable: field.sortable,
    filterable: field.filterable,
    ...(field.hidden && { hidden: true }),
    ...(field.default_hidden && { defaultHidden: true }),
    ...(field.group_key && { group: group_from_legacy_key(field.group_key) }),
    ...presentation,
  };
}

/** The ids of a row's matters, on which the view of one matter filters. */
export const DOSSIER_IDS_FIELD: FieldDescriptor = {
  key: 'dossier_ids',
  label: DOSSIERS_SQL_TABLE.label ?? DOSSIERS_TABLE_ID,
  type: 'text_array',
  hidden: true,
  sortable: false,
  groupable: false,
  exportable: false,
};

/** A copy of one descriptor, with its texts in the current language. */
export function document_field(key: string, overrides: Partial<FieldDescriptor> = {}): FieldDescriptor {
  // Searches by source name and throws for an unknown key, so a misspelt key fails at once and
  // does not give an empty column.
  const field = DOCUMENT_FIELDS.find((candidate) => candidate.key === key);
  if (!field) throw new Error(`Champ hors registre : ${key}`);
  // The spread runs the getters now, so the copy keeps the texts of this moment. Call again after
  // a change of language. `overrides` come last and win.
  return { ...field, ...overrides };
}

/** What sets the matters column apart from the other relation columns: its values are in the row, and editable. */
export function matters_column_traits(): Partial<FieldDescriptor> {
  // The keys set to undefined are deliberate: spread over a relation column, they erase its lock
  // reason, its option source and its chip limit. Leaving them out would let the column's own
  // values through.
  return {
    editable: true,
    sortable: true,
    filterable: true,
    groupable: true,
    exportable: true,
    videsEnDernier: true,
    lockedReason: undefined,
    dynamicOptionsFor: undefined,
    chipsLimiteFor: undefined,
    chipTitle: translate('documentation.document_fields.matter_document_chip'),
  };
}

/** The documents' fields, with one column per related table in place of the matters field. */
export function document_fields_with_relations(
  related: readonly Pick<RelationTableEntry, 'id' | 'types_relations'>[],
  provider?: RelationAddProvider,
): FieldDescriptor[] {
  // The index must be checked before use: with -1, `toSpliced` would count from the end and
  // replace the last column.
  const place = DOCUMENT_FIELDS.findIndex(({ key }) => key === MATTERS_ASSOCIATION_FIELD.source_field);
  if (place === -1) throw new Error('Le registre Documents doit déclarer le champ dossiers.');

  // The order follows RELATION_TABLES, not `related`, and a related id missing from
  // RELATION_TABLES is ignored. The matters table is kept even when `related` does not list it,
  // with undefined relation types, so the matters column does not vanish. With an empty `related`
  // it is the one table left.
  const tables = RELATION_TABLES.flatMap((table) => {
    const listed = related.find(({ id }) => id === table.id);
    return listed || table.id === DOSSIERS_TABLE_ID ? [{ ...table, types_relations: listed?.types_relations }] : [];
  });
  // The matters column alone is copied with other traits; the remaining relation columns pass
  // through as they are.
  const columns = relation_table_descriptors(tables, provider).map((column) =>
    column.key === MATTERS_RELATION_KEY ? { ...column, ...matters_column_traits() } : column,
  );
  // `toSpliced` returns a new array, so the shared list stays intact and its descriptors keep
  // their live getters. With the matters at index 5 and three relation columns, these take indexes
  // 5 to 7 and the later fields move by two.
  return DOCUMENT_FIELDS.toSpliced(place, 1, ...columns);
}
