/*
 * Turns process, model, run and cell data from the contract and the registries into flat rows, and
 * builds the column descriptors that go with them. Row builders spread the source object first and
 * then overwrite the keys that need a label, a local time or a formatted cost, so a key moved
 * above the spread would fall back to its raw value. The functions keep no state: the translator,
 * the locale and the current version come in as arguments. Codes, countries and costs each go
 * through one shared helper, which keeps their wording the same from table to table.
 */
import { COUNTRY_NAMES_FR } from '#contract/ai/data-residency.ts';
import type { ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import type { ProcessModelLine, ProcessRunSummary, ProvenanceRun } from '#contract/workspace/process-runs.ts';
import type { AttributionRef } from '#contract/workspace/provenance-fields.ts';
import { process_label } from '#renderer/core/processes/process-labels.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import {
  format_run_cost,
  is_provider_quota_exhausted,
  process_run_columns,
} from '#renderer/core/processes/run-columns.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { model_publisher_country } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { ProcessRegistryEntry } from '#renderer/manifest/registries/processes.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { country_options } from '#renderer/ui/country-options.ts';
import { provider_model_text, type RunModel } from '../catalogue/run-models.ts';
import { written_cell_text } from './run-texts.ts';

/**
 * Narrowed to the available state, so the row builders below can read counts, dates and averages
 * without testing the state again. Callers do that test first.
 */
export type AvailableSummary = Extract<ProcessRunSummary, { state: 'available' }>;

/**
 * Both a cell value, from model_countries, and an enum option, from process_country_fields. The
 * two must stay equal for the cell to find its label.
 */
const SELF_HOSTED = 'self_hosted';
/**
 * Significant digits rather than decimals keep very small costs readable: 0.00123456 rounds to
 * 0.001235, where two decimals would give 0.00.
 */
const COST_SIGNIFICANT_DIGITS = 4;
/**
 * Read once and shared by written_cell_fields and written_cell_row, so the columns and the keys of
 * the rows come from the same list.
 */
const CELL_COLUMNS = process_run_columns('cell_provenance_cells');

/**
 * One flat map for the codes of several fields: usage, origin, verdict, reason, run status, cost
 * status and freshness. A code that occurs in two fields therefore has the same label in both. The
 * literal keys type the parameter of value_label, so a contract code that has no entry here fails
 * type checking at the call.
 */
const VALUE_LABEL_KEYS = {
  llm: 'settings.process_page.llm',
  embeddings: 'settings.process_page.embeddings',
  reranker: 'settings.process_page.reranker',
  propre: 'settings.process_page.firm_key',
  plateforme: 'settings.process_page.platform',
  sans_modele: 'settings.process_page.no_model',
  defaut: 'settings.process_page.process_default',
  admis: 'settings.process_page.accepted',
  refuse: 'settings.process_page.refuse',
  sans_effet: 'settings.process_page.no_effect',
  byok: 'settings.process_page.byok',
  sans_cle: 'settings.process_page.no_key',
  choisi: 'settings.process_page.firm_choice',
  aucun: 'settings.process_page.no_model_available',
  resolved: 'settings.process_page.resolved',
  locked: 'settings.process_page.locked',
  provider_not_configured: 'settings.process_page.provider_not_configured',
  not_required: 'settings.process_page.not_required',
  running: 'settings.process_page.running',
  success: 'settings.process_page.success',
  failed: 'settings.process_page.failed',
  complete: 'settings.process_page.complete',
  incomplete: 'settings.process_page.incomplete',
  outdated: 'settings.process_page.old',
  unknown: 'settings.process_page.unknown',
} as const satisfies Record<string, TextKey>;

/**
 * A null value takes the "unknown" label, so callers can pass nullable fields as they are.
 */
function value_label(value: keyof typeof VALUE_LABEL_KEYS | null, t: Translate): string {
  return t(VALUE_LABEL_KEYS[value ?? 'unknown']);
}

/**
 * A projection is declared by a module, so its owner is looked up first and passed along with the
 * projection's id.
 */
const projection_fields = (id: string) => projection_column_descriptors(projection_owner(id), id);

/**
 * The id stays in the row from process_record_row but is not offered as a visible field.
 */
export function process_page_fields(): FieldDescriptor[] {
  return projection_fields('process_page').filter(({ key }) => key !== 'id');
}

/** The columns of one of the page's tables. Every enum among them is a country. */
export function process_country_fields(projection_id: string, t: Translate): FieldDescriptor[] {
  // The country list has no entry for a model that runs on no provider's hosting, so that option
  // is added by hand with a neutral tone.
  const enumValues = [
    ...country_options(Object.keys(COUNTRY_NAMES_FR)),
    { value: SELF_HOSTED, label: t('settings.process_page.self_hosted'), tone: 'neutral' as const },
  ];
  // Enum fields are copied with the new options, and the other fields pass through unchanged; the
  // descriptors from the manifest are not modified.
  return projection_fields(projection_id).map((field) => (field.type === 'enum' ? { ...field, enumValues } : field));
}

/**
 * Builds the single row behind the field sheet. The input list joins the natures, the optional
 * hors_entite value and the table labels; with one nature, no hors_entite and no table, it holds
 * that nature followed by the "no table" text. A null version gives the "unknown version" text,
 * which is what shows until a version has been read.
 */
export function process_record_row(process: ProcessRegistryEntry, version: string | null, t: Translate) {
  const { description, inputs, outputs } = localized(process.texts);
  const { natures, hors_entite } = process.entree;
  const tables = process.input_tables.map((id) => declared_label(MANIFEST_TABLES, id));
  const module_label = (id: string) => declared_label(MODULE_MANIFEST, id);
  return {
    ...process,
    libelle: process_label(process.id),
    description_llm: description,
    entrees: inputs,
    sorties: outputs,
    owner: [module_label(process.module)],
    consumers: process.consumers.map(module_label),
    launchers: process.launchers.map(module_label),
    input: [
      ...natures,
      ...(hors_entite ? [hors_entite] : []),
      ...(tables.length > 0 ? tables : [t('settings.process_page.no_table')]),
    ],
    current_version: version ?? t('settings.process_page.unknown_version'),
  };
}

/**
 * Falls back to the raw id both when no entry has that id and when the entry has no labels, so a
 * reference to something undeclared still shows.
 */
function declared_label(declared: readonly { id: string; labels?: { en: string; fr: string } }[], id: string): string {
  const labels = declared.find((entry) => entry.id === id)?.labels;
  return labels ? localized(labels) : id;
}

/**
 * Null means that the country is not known, which differs from self-hosted. An unknown provider
 * gives null for both its own country and the inference country; a known one with siege "FR" and
 * no hebergement gives "FR" and "self_hosted". A publisher country marked as deduit is left out
 * rather than shown as a fact.
 */
export function model_countries(provider: string | null, model: string | null) {
  const entry = find_provider(provider);
  const publisher = model_publisher_country(model, provider);
  return {
    provider_country: entry?.siege ?? null,
    inference_country: entry ? (entry.hebergement ?? SELF_HOSTED) : null,
    model_country: publisher && !publisher.deduit ? publisher.code : null,
  };
}

/**
 * The choice and the effective model go in separate columns, so a choice that differs from what is
 * really used stays visible. The countries follow the effective model; without one, provider and
 * model are null.
 */
export function model_line_row(line: ProcessModelLine, t: Translate) {
  const { provider = null, model = null } = line.effective ?? {};
  return {
    id: line.usage,
    usage: value_label(line.usage, t),
    origin: value_label(line.origin, t),
    verdict: value_label(line.verdict, t),
    reason: value_label(line.reason, t),
    choice_provider: line.choice?.provider ?? null,
    choice_model: line.choice?.model ?? null,
    provider,
    model,
    locked: line.locked,
    lock_reason: line.lock_reason,
    ...model_countries(provider, model),
  };
}

export function summary_row(process_id: string, summary: AvailableSummary, t: Translate) {
  // Freshness has only two outcomes here, outdated or unknown: a summary that is not outdated is
  // not reported as up to date. Without a current version there is nothing to compare with, so the
  // result is unknown.
  const is_outdated = summary.current_version !== null && summary.freshness === 'outdated';
  return {
    ...summary,
    id: process_id,
    latest_at: summary.latest_at && local_time(summary.latest_at),
    read_at: local_time(summary.read_at),
    latest_status: value_label(summary.latest_status, t),
    freshness: value_label(is_outdated ? 'outdated' : 'unknown', t),
  };
}

/**
 * The currency serves as row id, which relies on there being one average per currency. The amounts
 * become text here, so any arithmetic must come before this step.
 */
export function average_row(average: NonNullable<AvailableSummary['averages']>[number], locale: string) {
  const { currency, numerator, amount } = average;
  return {
    ...average,
    id: currency,
    numerator: cost_text(numerator, currency, locale),
    amount: cost_text(amount, currency, locale),
  };
}

export function activity_run_row(run: ProvenanceRun, current_version: string | null, t: Translate, locale: string) {
  // An attribution in any state but available shows the "unknown" label instead of an id.
  const reference = (ref: AttributionRef) => (ref.state === 'available' ? ref.id : value_label(null, t));
  // Both versions must be known before they are compared: a run at "1" with current version "2" is
  // outdated, while equal versions or a null on either side give unknown.
  const is_outdated =
    current_version !== null && run.process_version !== null && run.process_version !== current_version;
  // An exhausted provider quota takes the place of the run's own status, as it tells the user more
  // than a plain failure. Missing costs become an empty list.
  return {
    ...run,
    created_at: local_time(run.created_at),
    actor: reference(run.actor),
    credential: reference(run.credential),
    status: is_provider_quota_exhausted(run) ? t('core.record_processes.provider_limit') : value_label(run.status, t),
    cost_status: value_label(run.cost_status, t),
    freshness: value_label(is_outdated ? 'outdated' : 'unknown', t),
    models_text: run.models.map(provider_model_text),
    costs_text: (run.costs ?? []).map(({ amount, currency }) => cost_text(amount, currency, locale)),
  };
}

function cost_text(amount: number, currency: string, locale: string): string {
  return format_run_cost(amount, currency, locale, { maximumSignificantDigits: COST_SIGNIFICANT_DIGITS });
}

/**
 * The position is the id because one run can list the same model twice. The parameters follow the
 * order of Array.map, to which this function is passed directly.
 */
export function process_model_row(model: RunModel, position: number) {
  return { ...model, ...model_countries(model.provider, model.model), id: String(position) };
}

/** References to fields and actors are shown by name, not as the identifiers that they hold. */
export function written_cell_fields(): FieldDescriptor[] {
  // Columns other than timestamps are declared as text because written_cell_row fills them with
  // text; keeping an enum or reference type would make the table interpret a value that is already
  // worded.
  return CELL_COLUMNS.map((column) => ({ ...column, type: column.type === 'timestamp' ? 'timestamp' : 'text' }));
}

/**
 * The serialized target stands in when a cell has no event. Selection in the cells table compares
 * these ids, so rows and lookups must both use this function.
 */
export function written_cell_id({ event_id, target }: ProvenanceCell): string {
  return event_id ?? JSON.stringify(target);
}

/**
 * The two last keys come after the column texts on purpose: written_at must be a local time for
 * its timestamp column, and id must remain the row's identity even if a column has the same key.
 */
export function written_cell_row(cell: ProvenanceCell) {
  return {
    ...Object.fromEntries(CELL_COLUMNS.map((column) => [column.key, written_cell_text(column, cell)])),
    written_at: cell.written_at && local_time(cell.written_at),
    id: written_cell_id(cell),
  };
}
