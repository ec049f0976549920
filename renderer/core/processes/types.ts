import type { Row } from '#renderer/core/views/model/types.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { ConfirmedProcessDeclaration } from '#renderer/manifest/types/projection.ts';

export type ConfirmedProcess = ConfirmedProcessDeclaration;

/** The caller's values: `role`, the target's id, and whatever the steps read from "context". */
export type ProcessContext = Row;

/**
 * Receives the bound inputs. A field writer also receives the key of the edited field, and the record as the person has
 * seen it; a form's writer the key under which it creates. May return a promise.
 */
export type WriterAdapter = (inputs: Row, field_key?: string, seen?: Row, creation_key?: string) => unknown;

/** The functions that a screen supplies for the sources that a declaration names. */
export type WriterAdapters = Readonly<Record<string, WriterAdapter>>;

/** A file, a file under another display name, or a path inside a folder that the user chose on the desktop. */
export type ProcessFileSource =
  File | { kind: 'file'; file: File; nom?: string } | { kind: 'chemin'; chemin: string; nom: string; taille: number };

export type RowOperation = 'create' | 'republish';

/** One writer that ran for a row. `error` is null when it succeeded. */
export type ProcessWrite = { writer_id?: string; action_code?: string; value?: unknown; error: Error | null };

export type ProcessRowResult = {
  index: number;
  operation?: RowOperation;
  /** "partial": the record was written, but a later writer failed. */
  state: 'success' | 'partial' | 'failed' | 'skipped';
  /** What the create or republish writer returned. */
  value?: unknown;
  writes: readonly ProcessWrite[];
  error: Error | null;
  retryable?: boolean;
  /** A decision that the user must take again before the row can be written. */
  decision?: RowDecision;
};

export type RowSchedulePlan = {
  files: readonly ProcessFileSource[];
  /** The rows that this run may process. */
  active_indices: readonly number[];
  previous_results?: readonly ProcessRowResult[];
  rows: readonly (Row & { decision?: RowDecision })[];
};

export type RunRow = (index: number, extra_context?: ProcessContext) => Promise<ProcessRowResult>;

/** Decides when each row runs. Returns one result for each file, in file order. */
export type RowScheduler = (plan: RowSchedulePlan, run_row: RunRow) => Promise<readonly ProcessRowResult[]>;

export type DeclaredProcessOptions = {
  file?: ProcessFileSource | readonly ProcessFileSource[];
  /** One for each file. */
  rows?: readonly Row[];
  decisions?: readonly RowDecision[];
  /** The results of the last run, for a retry. */
  previous_results?: readonly ProcessRowResult[];
  retry_indices?: readonly number[];
  schedule_rows?: RowScheduler;
  /** The same each time that a form is sent. */
  creation_key?: string;
};

/**
 * A run that resolves has not always succeeded: `ok` is false when a later step failed after an earlier one wrote, or
 * when a row failed. Report success only when `ok` is true; `value` still holds what was written.
 */
export type DeclaredProcessOutcome =
  | { ok: true; value: unknown; step_error: null; row_results?: undefined }
  | { ok: false; value: unknown; step_error: Error; row_results?: undefined }
  | { ok: boolean; value: readonly ProcessRowResult[]; step_error: null; row_results: readonly ProcessRowResult[] };

export type DecidedRow = { row: Row; file: ProcessFileSource; decision: RowDecision };

/** Everything that one run was given, once it has passed the checks. */
export type ProcessRun = {
  process: ConfirmedProcess;
  context: ProcessContext;
  values: Row;
  adapters: WriterAdapters;
  options: DeclaredProcessOptions;
  files: readonly ProcessFileSource[];
  rows: readonly Row[];
  active_indices: readonly number[];
  /** The active rows that are to be written. Undefined when the process declares no decisions. */
  decided?: readonly DecidedRow[];
};

/** One link held by a relation field of a row. */
export type RelationValue = {
  type_code: string;
  /** "sortant" when absent. */
  sens?: 'sortant' | 'entrant';
  cible: {
    noeud_id: string;
    nature_code: string;
    designation: string | null;
    statut: string | null;
    ref_id?: string | null;
  };
};
