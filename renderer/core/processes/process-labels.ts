/*
 * Turns the codes found in process runs into text for the reader: process names, failure reasons,
 * run values, actors and the fields that a provenance reference points to. Codes are looked up in
 * tables of translation keys, and one without an entry gets a general text. Process names come
 * from the registry instead. The summary of a run's issues combines both kinds of lookup. The
 * tables hold keys rather than texts, so translation takes place when a label is asked for.
 */
import { is_list, is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { get_locale, normalise_locale } from '#renderer/i18n/locale.ts';
import { declared_key, type TextKey, translate } from '#renderer/i18n/translate.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { PROCESS_REGISTRY, type ProcessRegistryEntry } from '#renderer/manifest/registries/processes.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';

/**
 * Counts valid issues only. Those after the tenth are dropped, and the summary does not say so.
 */
const PROCESS_ISSUES_MAX = 10;

/**
 * The keys are the part of a reason code before its colon, and must match it exactly. A code
 * without an entry is not an error: failure_reason_key then picks a general text by status.
 */
export const FAILURE_REASON_KEYS: Readonly<Record<string, TextKey>> = {
  STRUCTURE_ABSENTE: 'core.operation_failures.reason_no_headings',
  STRUCTURE_INDISPONIBLE: 'core.operation_failures.reason_outline_unavailable',
  CLASSEMENT_ABSTENTION: 'core.operation_failures.reason_no_classification_proposal',
  CLASSEMENT_QUOTA_ATTEINT_ETIQUETTES: 'core.operation_failures.reason_tag_limit_reached',
  THEMES_RESUME_ABSTENTION: 'core.operation_failures.reason_no_themes_summary',
  DATE_SORTIE_INVALIDE: 'core.operation_failures.reason_unusable_date',
  DATE_SANS_APPUI: 'core.operation_failures.reason_unsupported_date',
  CLASSEMENT_SORTIE_INVALIDE: 'core.operation_failures.reason_unusable_classification',
  THEMES_RESUME_SORTIE_INVALIDE: 'core.operation_failures.reason_unusable_model_output',
  RESUME_SANS_APPUI: 'core.operation_failures.reason_unsupported_summary',
  TEXTE_ADRESSE_AU_LOGICIEL: 'core.operation_failures.reason_text_gives_orders',
  TEXTE_INVISIBLE: 'core.operation_failures.reason_invisible_text',
  SEUIL_SCAN_VECTEUR: 'core.operation_failures.reason_short_text_for_search',
  WORKER_INTERROMPU_PASSAGE_PERIME: 'core.operation_failures.reason_processing_interrupted',
  WORKER_ARRETS_REPETES: 'core.operation_failures.reason_repeated_crashes',
  TEXTE_TROP_LOURD: 'core.operation_failures.reason_text_too_heavy',
  ERREUR_NON_CLASSEE: 'core.operation_failures.reason_unknown',
  MODELE_ABSENT: 'core.operation_failures.reason_no_model',
  PROVIDER_ERROR: 'core.operation_failures.reason_provider_unavailable',
  PROVIDER_QUOTA_EXHAUSTED: 'core.operation_failures.reason_provider_limit_reached',
  PROVIDER_KEY_REFUSED: 'core.operation_failures.reason_key_refused',
  PROVIDER_REQUEST_REFUSED: 'core.operation_failures.reason_request_refused',
  PROCESS_OUTPUT_NOT_APPLIED: 'core.operation_failures.reason_output_not_applied',
  PROVENANCE_OUTPUT_FAILED: 'core.operation_failures.reason_provenance_not_saved',
  EXTRACTION_PARTIELLE: 'core.operation_failures.reason_unread_pages',
  STRUCTURE_PARTIELLE: 'core.operation_failures.reason_partial_outline',
  CLASSEMENT_SORTIE_REJETEE: 'core.operation_failures.reason_classification_proposals_rejected',
  WORKER_OCR_TROP_LONG: 'core.operation_failures.reason_ocr_too_long',
  ENVOI_RESEAU: 'core.operation_failures.reason_upload_network',
  ENVOI_DELAI: 'core.operation_failures.reason_upload_expired',
  ENVOI_REPONSE_ILLISIBLE: 'core.operation_failures.reason_upload_unreadable_response',
  ENVOI_REFUSE_TAILLE: 'core.operation_failures.reason_upload_too_large',
  ENVOI_REFUSE_FORMAT: 'core.operation_failures.reason_upload_format',
  ENVOI_NON_ABOUTI: 'core.operation_failures.reason_upload_abandoned',
  ENVOI_EXTRACTION: 'core.operation_failures.reason_upload_extraction',
  ENVOI_SERVICE: 'core.operation_failures.reason_upload_service',
  ENVOI_CLASSIFICATION: 'core.operation_failures.reason_upload_classification',
  ENVOI_LOT_ANNULE: 'core.operation_failures.reason_upload_batch_cancelled',
  ENVOI_ECARTE: 'core.operation_failures.reason_upload_discarded',
  FICHIER_PROTEGE: 'core.operation_failures.reason_file_locked',
  FICHIER_IMAGES: 'core.operation_failures.reason_file_scanned',
  FICHIER_ENDOMMAGE: 'core.operation_failures.reason_file_damaged',
  FICHIER_VIDE: 'core.operation_failures.reason_file_empty',
  FICHIER_TROP_ANCIEN: 'core.operation_failures.reason_file_too_old',
  FICHIER_IMBRIQUE: 'core.operation_failures.reason_file_embedded',
  FICHIER_AUTRE_TYPE: 'core.operation_failures.reason_file_mislabelled',
  FICHIER_TROP_LONG: 'core.operation_failures.reason_file_too_long',
  FICHIER_ENCODAGE: 'core.operation_failures.reason_file_encoding',
  FICHIER_NOM_COURT: 'core.operation_failures.reason_file_short_name',
  DISQUE_PLEIN: 'core.operation_failures.reason_disk_full',
  STOCKAGE_EN_ECHEC: 'core.operation_failures.reason_store_failed',
  SERVEUR_OCCUPE: 'core.operation_failures.reason_server_busy',
  DOUBLON_A_CONFIRMER: 'core.operation_failures.reason_duplicate_to_confirm',
};

/** The status, channel, completeness and origin of a run. */
const RUN_VALUE_KEYS: Readonly<Record<string, TextKey>> = {
  never_run: 'core.record_processes.never_run',
  running: 'core.record_processes.running',
  success: 'core.record_processes.success',
  failed: 'core.record_processes.failed',
  degraded: 'core.record_processes.degraded',
  app: 'core.record_processes.app',
  api: 'core.record_processes.api',
  mcp: 'core.record_processes.mcp',
  system: 'core.record_processes.system',
  complete: 'core.record_processes.complete',
  partial: 'core.record_processes.partial',
  known: 'core.record_processes.known',
  unknown_legacy: 'core.record_processes.unknown_legacy',
  missing: 'core.record_processes.missing',
  not_applicable: 'core.record_processes.not_applicable',
};

/**
 * Keyed by the channel of the run, not by the actor: app and api both stand for a person, mcp for
 * an agent.
 */
const ACTOR_KEYS: Readonly<Record<string, TextKey>> = {
  app: 'core.record_processes.person',
  api: 'core.record_processes.person',
  mcp: 'core.record_processes.agent',
  system: 'core.record_processes.system',
};

/** Values that processes write although they are no column of their table. */
const WRITTEN_FIELD_KEYS: Readonly<Record<string, TextKey>> = {
  content_markdown: 'core.record_processes.field_content_markdown',
  outline: 'core.record_processes.field_outline',
  document_date_precision: 'core.record_processes.field_document_date_precision',
  date_source: 'core.record_processes.field_date_source',
  summary: 'core.record_processes.field_summary',
  notice_collection: 'core.record_processes.field_notice_collection',
  notice_reference: 'core.record_processes.field_notice_reference',
  notice_dates: 'core.record_processes.field_notice_dates',
  notice_relations: 'core.record_processes.field_notice_relations',
  content: 'core.record_processes.field_content',
  heading_path: 'core.record_processes.field_heading_path',
  rank: 'core.record_processes.field_rank',
  tokens: 'core.record_processes.field_tokens',
  vector: 'core.record_processes.field_vector',
  vector_version: 'core.record_processes.field_vector_version',
  themes: 'core.record_processes.field_themes',
  document_date: 'core.record_processes.field_document_date',
};

/**
 * Gives the first entry with this id, or undefined. A caller may pass another registry, but the
 * label functions below use the default one.
 */
export function process_declaration(
  process_id: string,
  registry: readonly ProcessRegistryEntry[] = PROCESS_REGISTRY,
): ProcessRegistryEntry | undefined {
  return registry.find(({ id }) => id === process_id);
}

/** An id that the registry does not know is returned as it is. */
export function process_label(process_id: string): string {
  const process = process_declaration(process_id);
  if (!process) return process_id;
  const label = localized(process.labels);
  // A label that ends with its own id in brackets loses that part. For the id 'resume' the suffix
  // ' (resume)' has nine characters, so 'Résumé (resume)' becomes 'Résumé'. Brackets with any
  // other text stay.
  const suffix = ` (${process_id})`;
  return label.endsWith(suffix) ? label.slice(0, -suffix.length) : label;
}

export function process_short_label(process_id: string): string {
  const process = process_declaration(process_id);
  if (!process) return process_id;
  const label = localized(process.short_labels);
  // Only the first character changes, by the rules of the current locale: 'étape' becomes 'Étape'.
  // An empty label stays empty, because charAt then returns an empty string.
  return label.charAt(0).toLocaleUpperCase(normalise_locale(get_locale())) + label.slice(1);
}

/** A reason code may carry a detail after a colon. */
export function failure_reason_key(reason_code: string, status: 'failed' | 'degraded' = 'failed'): TextKey {
  // 'PROVIDER_ERROR:timeout' is looked up as 'PROVIDER_ERROR'. A code without a colon is used
  // whole.
  const code = reason_code.split(':')[0] ?? '';
  // A scan is found to be one after it was added. Any other file was never stored.
  if (code === 'DOUBLON_A_CONFIRMER' && status === 'failed')
    return 'core.operation_failures.reason_duplicate_not_added';
  // The duplicate case has to come before this lookup, because the table has an entry for that
  // code too; a degraded run gets that one.
  const known = own_entry(FAILURE_REASON_KEYS, code);
  if (known) return known;
  // For a code without an entry the status decides, so a degraded process is called incomplete
  // rather than failed.
  return status === 'degraded' ? 'core.operation_failures.reason_incomplete' : 'core.operation_failures.reason_failed';
}

/**
 * The shape that is_process_issue establishes for an entry, since process_issues itself arrives as
 * unknown.
 */
type ProcessIssue = { process_id: string; status: 'failed' | 'degraded'; reason_code: string };

/** Which processes of a run failed or degraded, and why, on one line. */
export function process_issues_summary(
  { process_issues }: { process_issues?: unknown },
  t: (key: TextKey) => string = translate,
): string {
  // Anything but a list counts as no issues and gives an empty string. The filter runs before the
  // slice, so malformed entries do not use up any of the ten places.
  return (is_list(process_issues) ? process_issues : [])
    .filter(is_process_issue)
    .slice(0, PROCESS_ISSUES_MAX)
    .map(({ process_id, status, reason_code }) => {
      // For an unknown process, process_label would return the raw id. This test puts a general
      // name in its place.
      const is_known = process_declaration(process_id) !== undefined;
      const label = is_known ? process_label(process_id) : t('core.operation_failures.unknown_process');
      // The caller's t translates the reason and the general name. The name of a known process
      // comes from process_label, so a replaced t does not affect it.
      return `${label} : ${t(failure_reason_key(reason_code, status))}`;
    })
    .join(' · ');
}

function is_process_issue(issue: unknown): issue is ProcessIssue {
  if (!is_record(issue) || typeof issue.process_id !== 'string' || typeof issue.reason_code !== 'string') return false;
  // An entry with another status, such as 'success', drops out of the summary.
  return issue.status === 'failed' || issue.status === 'degraded';
}

/**
 * String lets null and undefined be looked up as well: null becomes 'null', which has no entry and
 * gives the unknown label.
 */
export function record_process_value_label(value: unknown): string {
  return translate(own_entry(RUN_VALUE_KEYS, String(value)) ?? 'core.record_processes.unknown');
}

/** What kind of actor started a run. It never names the person. */
export function run_actor_label(actor: unknown, channel: unknown): string {
  // This is decided before the channel is looked at, so a missing actor gives the unavailable text
  // even on a known channel.
  if (!is_record(actor) || actor.state !== 'available') return translate('core.record_processes.reference_unavailable');
  return translate(own_entry(ACTOR_KEYS, String(channel)) ?? 'core.record_processes.unknown');
}

/** The label of the field that a cell-provenance reference points to. */
export function provenance_field_label({ table_id, field_id }: { table_id: string; field_id: string }): string {
  // The reference is resolved in steps: table_id finds a provenance declaration in any module,
  // field_id finds a field in it, and the declaration's table gives the columns to search.
  // Optional chaining lets a miss at one step run on to the last line instead of throwing.
  const declarations = MODULE_MANIFEST.flatMap(({ cell_provenance = [] }) => cell_provenance);
  const declaration = declarations.find(({ id }) => id === table_id);
  const field = declaration?.fields.find(({ id }) => id === field_id);
  const table = MANIFEST_TABLES.find(({ id }) => id === declaration?.table);
  // The source_field takes precedence, and code is used only when source_field is null or
  // undefined.
  const code = field?.source_field ?? field?.code ?? '';
  // The champs_sql entries come first, so their label is used when a key is in both lists.
  const column = [...(table?.champs_sql ?? []), ...(table?.champs_carte ?? [])].find(({ key }) => key === code);
  if (column) return translate(declared_key(column.label_key));
  // Reached when no column has this code. 'outline', for instance, can still be named from the
  // list of written values; a code found in neither place gives the unavailable text.
  return translate(own_entry(WRITTEN_FIELD_KEYS, code) ?? 'core.record_processes.reference_unavailable');
}
