/*
 * Turns ledger calls and journal entries into the rows and totals that the usage tables display.
 * Calls are grouped by a key, and the token counts and costs of each group go through
 * usage_totals, the one place where a call is priced. Table rows treat a cost as unknown once one
 * call lacks a price, whereas the overall totals keep the partial sum and flag it. Prices come
 * from the list held by model-prices.ts and not from an argument, so results computed before it is
 * loaded have to be computed again.
 */
import { USAGE_SOURCE_STAGES } from '#contract/ai/benchmarks-and-costs.ts';
import { round_eur } from '#renderer/app/clients/euro-amounts.ts';
import { call_cost, is_model_priced } from '#renderer/app/clients/model-prices.ts';
import { process_label, process_short_label } from '#renderer/core/processes/process-labels.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import { format_date } from '#renderer/core/views/model/locale-formats.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { model_publisher_country } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { Consumption, ProcessingJournalEntry, UsageLedgerRow } from './usage-ledger.ts';

const SHORT_ID_LENGTH = 8;

/** In French whatever the language. */
export const USAGE_SOURCE_LABELS: Readonly<Record<string, string>> = {
  converse: 'Chatbot (Conversation IA)',
  converse_condense: 'Chatbot (reformulation de la question)',
  search_expansion: 'Recherche (expansion de requête)',
  ingest_structure: 'Ingestion — structure',
  ingest_veto: 'Ingestion — veto des titres',
  ingest_semantic: 'Ingestion — traitements déclarés',
  ingest_date_par_modele: 'Ingestion — datation par le modèle',
  ingest_classement: 'Ingestion — classement par Catégories et Étiquettes',
  ingest_themes_resume: 'Ingestion — thèmes et résumé',
  document_date_detect: "Redétection de la date d'un document",
  ingest_reconcile: 'Ingestion — réconciliation',
  seo_intention_extract: 'SEO — extraction idée → mots-clés',
  seo_document_fanout: 'SEO — fan-out document → thèmes',
  seo_rin_audit: 'SEO — audit RIN du parc',
  ingest_embeddings: 'Ingestion — vectorisation (embeddings)',
  search_embedding: 'Recherche — embedding de la requête',
};

/** `eur` is the unrounded sum of the priced calls; `unpriced` tells that it leaves out at least one. */
export type UsageTotals = { prompt: number; completion: number; eur: number; unpriced: boolean };

/** `eur` is null as soon as one call has no price. */
type Amounts = { prompt_tokens: number; completion_tokens: number; eur: number | null };

/**
 * `priced` is set on the rows by model only; `source_label` and `model` are empty on the rows that
 * are not grouped by them.
 */
export type UsageBreakdownRow = Amounts & { id: string; source_label: string; model: string; priced?: 'oui' | 'non' };
export type UsageByUserRow = Amounts & { id: string; utilisateur: string; canal: string; appels: number };
export type RecentUsageRow = ReturnType<typeof recent_row>;
export type ProcessingRow = ReturnType<typeof to_processing_row>;

export const usage_source_label = (source: string) => own_entry(USAGE_SOURCE_LABELS, source) ?? source;

/**
 * The stage recorded with the call wins; otherwise it is derived from the source. Null means that
 * the call belongs to no known stage.
 */
export function usage_stage({ stage, source }: UsageLedgerRow): string | null {
  return stage ?? own_entry(USAGE_SOURCE_STAGES, source) ?? null;
}

/**
 * The order of the checks matters. Without linked runs a missing id proves nothing, so the label
 * stays empty. With a run id, '0123456789' gives '01234567'. Without one, a call that has a stage
 * should belong to a run that is unknown, and a call without a stage is outside processing.
 */
export function usage_processing_label(call: UsageLedgerRow, rattachement: boolean, t: Translate): string {
  if (!rattachement) return '';
  if (call.run_id) return call.run_id.slice(0, SHORT_ID_LENGTH);
  return t(usage_stage(call) ? 'settings.ai_usage_settings.unknown' : 'settings.ai_usage_settings.outside_processing');
}

/**
 * The prefixes 'source:' and 'model:' keep the ids distinct when a source and a model have the
 * same name. `recent` follows the order of the calls received.
 */
export function aggregate_usage(calls: readonly UsageLedgerRow[], rattachement: boolean, t: Translate) {
  const by_source = group_calls(calls, ({ source }) => source).map(
    ({ key, group }): UsageBreakdownRow => ({
      id: `source:${key}`,
      source_label: usage_source_label(key),
      model: '',
      ...amounts(group),
    }),
  );
  // Calls to one model through several providers share a row. `priced` is asked for the model name
  // alone, while the amounts price each call with its own provider.
  const by_model = group_calls(calls, ({ model }) => model).map(
    ({ key, group }): UsageBreakdownRow => ({
      id: `model:${key}`,
      source_label: '',
      model: key,
      priced: is_model_priced(key) ? 'oui' : 'non',
      ...amounts(group),
    }),
  );
  const recent = calls.map((call) => recent_row(call, rattachement, t));
  return { recent, by_source, by_model, totals: usage_totals(calls) };
}

/** One row for each author and channel. `directory` gives the e-mail of a user id. */
export function aggregate_usage_by_user(
  calls: readonly UsageLedgerRow[],
  directory: ReadonlyMap<string, string>,
  t: Translate,
): UsageByUserRow[] {
  const channel = ({ canal }: UsageLedgerRow) => canal ?? 'non_declare';
  const name = ({ author_id }: UsageLedgerRow) =>
    author_id === null
      ? t('settings.ai_usage_settings.unassigned')
      : (directory.get(author_id) ??
        t('settings.ai_usage_settings.firm_member', { id: author_id.slice(0, SHORT_ID_LENGTH) }));
  // A null author becomes '-' in the key, and a null channel falls into the same group as
  // 'non_declare'. All calls of a group share author and channel, so the first one can name the
  // row.
  return group_calls(calls, (call) => `${call.author_id ?? '-'}|${channel(call)}`).map(({ key, group }) => ({
    id: key,
    utilisateur: name(group[0]),
    canal: channel(group[0]),
    appels: group.length,
    ...amounts(group),
  }));
}

export function summarize_processing(entry: ProcessingJournalEntry) {
  const { consommation: lines, duree_ms } = entry;
  // A run without consumption lines gets null amounts, not 0, so that it does not look like a free
  // one.
  const used = lines.length > 0 ? amounts(lines) : { prompt_tokens: null, completion_tokens: null, eur: null };
  // The duration is rounded to a tenth of a second: 12,350 ms gives 124 tenths, so 12.4. A null
  // duration stays null.
  return {
    processus_libelles: entry.processus.map(process_short_label),
    duree_s: duree_ms === null ? null : Math.round(duree_ms / 100) / 10,
    modeles: distinct(lines.map(({ model }) => model)),
    fournisseurs: distinct(lines.map(({ provider }) => provider)),
    ...used,
    estimation: estimation(entry, used.eur),
  };
}

export function to_processing_row(entry: ProcessingJournalEntry) {
  const { run_id, document_titre, statut } = entry;
  return { run_id, document_titre, statut, demarre_le: local_time(entry.demarre_le), ...summarize_processing(entry) };
}

export function format_run_start(start: string): string {
  return format_date(start, { day: 'numeric', month: 'short', year: 'numeric', hour: '2-digit', minute: '2-digit' });
}

/**
 * Consumption lines decide first, even if other calls could not be linked. Without lines, unlinked
 * calls come before the end time; a run with neither is 'attente' until it ends, then
 * 'sans_appel'.
 */
function estimation({ consommation, appels_non_rattaches, termine_le }: ProcessingJournalEntry, eur: number | null) {
  if (consommation.length > 0) return eur === null ? 'non_estimable' : 'estime';
  if (appels_non_rattaches > 0) return 'non_rattachable';
  return termine_le === null ? 'attente' : 'sans_appel';
}

function recent_row(call: UsageLedgerRow, rattachement: boolean, t: Translate) {
  const { id, model, provider } = call;
  const stage = usage_stage(call);
  // The publisher's country is shown only when it is not marked as deduced; otherwise the row has
  // null.
  const publisher = model_publisher_country(model, provider);
  return {
    id,
    created_at: local_time(call.created_at),
    traitement: usage_processing_label(call, rattachement, t),
    processus: stage ? process_label(stage) : '',
    source_label: usage_source_label(call.source),
    model,
    provider,
    pays_siege: find_provider(provider)?.siege ?? null,
    pays_editeur: publisher && !publisher.deduit ? publisher.code : null,
    ...amounts([call]),
  };
}

/**
 * An unpriced call still adds its tokens and only its cost is left out: two calls at 3 and one
 * without a price give 6 with `unpriced` true. An empty list gives zeros and false.
 */
function usage_totals(calls: readonly Consumption[]): UsageTotals {
  const totals = { prompt: 0, completion: 0, eur: 0, unpriced: false };
  for (const { model, provider, prompt_tokens, completion_tokens } of calls) {
    totals.prompt += prompt_tokens;
    totals.completion += completion_tokens;
    const cost = call_cost(model, prompt_tokens, completion_tokens, provider);
    // Tests the cost object and not the amount, so a call that costs 0 still counts as priced.
    if (cost) totals.eur += cost.total_eur;
    else totals.unpriced = true;
  }
  return totals;
}

/**
 * Rounds once, on the sum, so that the rounding errors of many tiny calls do not add up.
 */
function amounts(calls: readonly Consumption[]): Amounts {
  const { prompt, completion, eur, unpriced } = usage_totals(calls);
  return { prompt_tokens: prompt, completion_tokens: completion, eur: unpriced ? null : round_eur(eur) };
}

/** In order of first appearance. */
function group_calls(calls: readonly UsageLedgerRow[], key_of: (call: UsageLedgerRow) => string) {
  // The tuple type records that a group has at least one call, which lets callers read `group[0]`
  // without a check. A Map iterates in insertion order, which gives the groups their order.
  const groups = new Map<string, [UsageLedgerRow, ...UsageLedgerRow[]]>();
  for (const call of calls) {
    const key = key_of(call);
    const group = groups.get(key);
    if (group) group.push(call);
    else groups.set(key, [call]);
  }
  return [...groups].map(([key, group]) => ({ key, group }));
}

/**
 * Null and empty names become empty arrays, which flatMap removes; the Set then keeps the first of
 * each name in order.
 */
const distinct = (names: readonly (string | null)[]) => [...new Set(names.flatMap((name) => name || []))];
