import type { ReactNode } from 'react';
import type {
  DeclaredProcessOutcome,
  ProcessContext,
  ProcessFileSource,
  ProcessRowResult,
  RowScheduler,
  WriterAdapters,
} from '#renderer/core/processes/types.ts';
import type { EnumOption, FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { CloseQuestionTexts } from '#renderer/ui/close-question.tsx';
import type { RelationPresentation, RelationServices } from './relation-targets.ts';

/** The live state of a field: caps, lock and options. */
export type ProcessFieldState = Pick<
  FieldDescriptor,
  'secret_defined' | 'maxSelected' | 'capSoft' | 'capDisplay' | 'lockedReason' | 'dynamicOptions' | 'suggestions'
>;

/** A value that the user may accept into a list field of a row. */
export type RowProposal = { key: string; field: string; label: string; reason: string; value: unknown };

/** How a screen words and arranges the form. */
export type CreationPresentation = {
  title?: string;
  description?: string;
  submit_label?: string;
  pending_label?: string;
  enriching_label?: string;
  disposition?: 'assistant';
  decision_labels?: Record<'column' | 'add' | 'import_distinct' | 'selection' | 'selection_hint' | 'undecided', string>;
  process_labels?: { title: string; files: string; result(label: string): string; reuse_note: string };
  groups?: Readonly<Record<string, { key: string; label: string }>>;
  field_options?: Readonly<Record<string, { date_min?: string; date_max?: string }>>;
  table?: {
    /** A CSS length. */
    width: string;
    name_label: string;
    name_short_label?: string;
    state_label: string;
    ready_label: string;
    refused_label: string;
    /** Holds "{name}". */
    remove_label: string;
  };
  status_labels?: Record<RowDecision['state'], string>;
  announcement?: { id: string | number; text: string };
  preview_title_field?: string;
  processus_table?: string;
  relations?: RelationPresentation;
  browse_label?: string;
  drop_label?: string;
  directory_error?: string;
  /** Holds "{count}" and "{max}". */
  overflow_label?: string;
  note?: string;
  footer?: ReactNode;
  footer_slot?: string;
  help_label?: string;
  help_open?: boolean;
  source_add_label?: string;
  required_fields?: readonly string[];
  /** A draft row is shown before any file is chosen. */
  initial_metadata?: boolean;
  /** The typed text may be sent without adding it as a source first. */
  submit_text?: boolean;
  proposals?: readonly RowProposal[];
  /** Asked before the form is closed with what was entered. */
  close_question?: CloseQuestionTexts;
};

export type ProcessDraftSummary = {
  files: readonly ProcessFileSource[];
  rows: readonly Row[];
  text: string;
  batch: boolean;
  ready_count: number;
  submitted: boolean;
  retryable_failures: boolean;
  in_progress: boolean;
  /** Absent when the length of a source is unknown. */
  characters?: number;
};

export type PreparedSourceRow = {
  source: ProcessFileSource;
  label: string;
  values: Row;
  decision: RowDecision;
  preview_text?: string;
};

export type PreparedSources = { rows: readonly PreparedSourceRow[]; notice?: string };

/** May return fewer, more or other rows than it was given sources. */
export type SourceAdapter = (
  added: readonly ProcessFileSource[],
  current: readonly ProcessFileSource[],
) => Promise<PreparedSources>;

/** By row key. */
export type RowEnrichments = ReadonlyMap<string, { values?: Row; decision?: RowDecision }>;

export type ClientEnrich = (
  sources: readonly ProcessFileSource[],
  keys: readonly string[],
  decisions: readonly RowDecision[],
  signal: AbortSignal,
) => Promise<RowEnrichments>;

export type ApplyScope = 'all' | 'selection';

export type ColumnApplication = {
  key: string;
  scope: ApplyScope;
  source_key: string;
  target_keys: readonly string[];
  value: unknown;
};

export type ProcessusConfirmeDeclareProps = {
  process_id: string;
  open: boolean;
  /** Returning exactly false to a request to close keeps the form open. */
  onOpenChange: (open: boolean) => unknown;
  /** Each change to a value other than 0 closes the form as the user would. */
  close_request?: number;
  context: ProcessContext;
  options?: Readonly<Record<string, readonly EnumOption[]>>;
  field_states?: Readonly<Record<string, ProcessFieldState | undefined>>;
  relation_services?: RelationServices;
  /** Values already taken for the declaration's unique field. */
  existing_values?: readonly string[];
  initial_values?: Row;
  initial_row_values?: Row;
  creation?: CreationPresentation;
  error?: string | MessageDescriptor | null;
  /** For a process without row writers: one result for each row that was sent, in order. */
  result_adapter?: (value: unknown) => readonly ProcessRowResult[];
  result_labels?: Readonly<Partial<Record<ProcessRowResult['state'], string>>>;
  retry_label?: string;
  /** Without it the failed rows cannot be sent again together. */
  relaunch_label?: (count: number) => string;
  onHelp?: (button: HTMLElement) => void;
  /** With it the form can be closed during a run. */
  onCancel?: () => void;
  /** With it a source can be withdrawn during a run. */
  onRemoveSource?: (source: ProcessFileSource) => void;
  source_actions?: readonly { source: ProcessFileSource; key: string; label: string }[];
  onSourceAction?: (source: ProcessFileSource, key: string) => Promise<RowDecision | null | undefined>;
  /** A sentence that follows the reason of a duplicate, for what is entered in its row. */
  duplicate_note?: (source: ProcessFileSource, values: Row) => string | undefined;
  onDraftChange?: (draft: ProcessDraftSummary) => void;
  disabled?: boolean;
  /** Stands beside the closed button of a confirmation. */
  disabled_reason?: string;
  /** The base of every `data-slot` and element id. */
  slot: string;
  /** Also called when a later step or a row failed: check `outcome.ok` before announcing a success. */
  onSuccess: (outcome: DeclaredProcessOutcome) => void;
  onError: (error: Error) => void;
  onPendingChange?: (pending: boolean) => void;
  onAlternate?: () => void;
  process_adapters?: WriterAdapters;
  prepare_rows?: (sources: readonly ProcessFileSource[]) => Promise<readonly RowDecision[]>;
  source_adapters?: Readonly<Record<string, SourceAdapter>>;
  client_enrich?: ClientEnrich;
  row_scheduler?: RowScheduler;
  onSelectionChange?: (keys: readonly string[]) => void;
  row_graph?: (source: ProcessFileSource) => ReactNode;
  onColumnApply?: (application: ColumnApplication) => void;
};
