/*
 * Reads the ledger of AI calls and the journal of processing runs from the backend and turns their
 * loosely typed rows into strict types. The two query factories give react-query the key, the
 * freshness and the read function of each list. Text and counts that cannot be read become an
 * empty string or 0, while fields whose absence has a meaning stay null for usage-rows.ts to
 * interpret.
 */
import { LEDGER_CALLS_MAX } from '#contract/ai/ai-metrics.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_documentation_lists } from '#renderer/app/clients/documents-read.ts';
import { read_metrics } from '#renderer/app/clients/model-prices.ts';
import { error_text } from '#renderer/app/errors/capability-error.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, parse_finite_number, text_or_null } from '#renderer/core/views/model/unknown-values.ts';

/**
 * read_usage_ledger passes no limit of its own; the page quotes this number in the texts under its
 * totals.
 */
export const USAGE_CALLS_SHOWN = LEDGER_CALLS_MAX;
export const PROCESSING_JOURNAL_LIMIT = 50;

/**
 * PostgREST answers PGRST202 when it finds no matching function, and PostgreSQL uses 42883 for an
 * undefined function. Typed as unknown so that `includes` accepts an unchecked code.
 */
const MISSING_FUNCTION_CODES: readonly unknown[] = ['PGRST202', '42883'];
const MISSING_JOURNAL_MESSAGE = 'Le journal des traitements n’est pas disponible sur ce serveur.';

/** The tokens of one call, or of several calls to one model. */
export type Consumption = { model: string; provider: string | null; prompt_tokens: number; completion_tokens: number };

export type UsageLedgerRow = Consumption & {
  id: string;
  created_at: string;
  source: string;
  stage: string | null;
  /** Null for the server's background work. */
  author_id: string | null;
  /**
   * Null when no channel was recorded; the table by user counts such calls under 'non_declare'.
   */
  canal: string | null;
  run_id: string | null;
};

export type UsageLedger = {
  rows: UsageLedgerRow[];
  /** Calls are linked to their runs. */
  rattachement: boolean;
  /** The channel of a call can be read. */
  attribution: boolean;
};

export type ProcessingJournalEntry = {
  run_id: string;
  document_id: string | null;
  document_titre: string | null;
  demarre_le: string;
  /**
   * Null keeps a run without any call at 'attente'; once set, the same run becomes 'sans_appel'.
   */
  termine_le: string | null;
  duree_ms: number | null;
  statut: string;
  processus: string[];
  /** Always empty in a member's answer. */
  consommation: Consumption[];
  /**
   * Read only when `consommation` is empty: above 0, the run's estimation is then
   * 'non_rattachable'.
   */
  appels_non_rattaches: number;
};

/** Administrators only. */
export const usage_ledger_query = (keys: QueryKeys) => ({
  queryKey: keys.aiUsageLog,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: read_usage_ledger,
});

export const processing_journal_query = (keys: QueryKeys) => ({
  queryKey: keys.journalTraitementsIa,
  staleTime: QUERY_FRESHNESS.liste,
  // The arrow function matters: react-query passes its context as first argument, which would
  // otherwise be taken for `limit`.
  queryFn: () => read_processing_journal(),
});

export async function read_usage_ledger(): Promise<UsageLedger> {
  const answer = await read_metrics({ projection: 'ledger' });
  // A bare array carries neither flag, so it gives an empty ledger with both flags true.
  if (Array.isArray(answer)) return { rows: [], rattachement: true, attribution: true };
  return { ...answer, rows: answer.rows.map(parse_call) };
}

export async function read_processing_journal(limit = PROCESSING_JOURNAL_LIMIT): Promise<ProcessingJournalEntry[]> {
  try {
    return (await read_documentation_lists({ projection: 'journal', limit })).map(parse_entry);
  } catch (cause) {
    // A cause that is not a record has no code to read; it keeps its own message and leaves
    // `pg_code` undefined.
    const pg_code = is_record(cause) ? cause.code : undefined;
    const own_message = error_text(cause);
    const message = MISSING_FUNCTION_CODES.includes(pg_code) ? MISSING_JOURNAL_MESSAGE : own_message;
    // The new error keeps the original as `cause` and exposes its code, so callers can tell
    // failures apart without parsing the message.
    throw Object.assign(new Error(message, { cause }), { pg_code });
  }
}

const text = (value: unknown) => text_or_null(value) ?? '';
/**
 * An unreadable count becomes 0, which keeps the sums in usage-rows.ts from turning into NaN.
 */
const count = (value: unknown) => parse_finite_number(value) ?? 0;
const list = (value: unknown) => (is_list(value) ? value : []);

function parse_consumption(line: Row): Consumption {
  return {
    model: text(line.model),
    provider: text_or_null(line.provider),
    prompt_tokens: count(line.prompt_tokens),
    completion_tokens: count(line.completion_tokens),
  };
}

function parse_call(call: Row): UsageLedgerRow {
  return {
    ...parse_consumption(call),
    id: String(call.id),
    created_at: text(call.created_at),
    source: text(call.source),
    stage: text_or_null(call.stage),
    author_id: text_or_null(call.author_id),
    canal: text_or_null(call.canal),
    run_id: text_or_null(call.run_id),
  };
}

/**
 * `duree_ms` skips the fallback to 0, so an unknown duration stays distinct from an instant run.
 * Consumption lines that are not records are dropped before parsing.
 */
function parse_entry(entry: Row): ProcessingJournalEntry {
  return {
    run_id: text(entry.run_id),
    document_id: text_or_null(entry.document_id),
    document_titre: text_or_null(entry.document_titre),
    demarre_le: text(entry.demarre_le),
    termine_le: text_or_null(entry.termine_le),
    duree_ms: parse_finite_number(entry.duree_ms),
    statut: text(entry.statut),
    processus: list(entry.processus).map(text),
    consommation: list(entry.consommation).filter(is_record).map(parse_consumption),
    appels_non_rattaches: count(entry.appels_non_rattaches),
  };
}
