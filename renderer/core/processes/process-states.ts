/*
 * Turns the latest run of each process on a record into a display state, then into tones, badge
 * markers and read-only table columns. process_state_values writes a state and a reason under two
 * keys per process code, and the columns from process_state_columns read the same two keys back
 * from the row, so the key helpers here tie the two sides together. Texts are translated when they
 * are read, so a change of language shows without rebuilding the columns.
 */
import type { EnumOption, FieldDescriptor, ProcessState, Row } from '#renderer/core/views/model/types.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { leaf_processes_for_table } from '#renderer/manifest/registries/processes.ts';
import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';
import type { DeclaredLayoutItem } from '#renderer/manifest/types/table.ts';
import { failure_reason_key, process_short_label } from './process-labels.ts';

export type RunStatus = 'success' | 'failed' | 'running' | 'degraded' | 'never_run' | 'provider_limit' | 'not_recorded';

/** What is read of the latest run of one process on one record. */
export type LatestProcessEntry = {
  process_code: string;
  latest_status: string;
  degraded?: boolean;
  reason_code?: string | null;
};

/**
 * 'never_run' is left out, so it has no label here and no option in the state columns.
 */
const LABELLED_STATES = ['succeeded', 'running', 'pending', 'partial', 'failed'] as const;

export const PROCESS_STATE_LABELS: Readonly<Record<(typeof LABELLED_STATES)[number], TextKey>> = {
  succeeded: 'core.process_state.succeeded',
  running: 'core.process_state.running',
  pending: 'core.process_state.pending',
  partial: 'core.process_state.partial',
  failed: 'core.process_state.failed',
};

const STATE_TONES: Record<ProcessState, BadgeTone> = {
  pending: 'neutral',
  running: 'info',
  succeeded: 'success',
  partial: 'warning',
  failed: 'error',
  never_run: 'neutral',
};

/**
 * Several run statuses fold into one state: 'provider_limit' shows as failed, and 'not_recorded'
 * as never run. The Record type makes the compiler ask for an entry when a status is added.
 */
const RUN_STATES: Record<RunStatus, ProcessState> = {
  success: 'succeeded',
  degraded: 'partial',
  provider_limit: 'failed',
  failed: 'failed',
  running: 'running',
  never_run: 'never_run',
  not_recorded: 'never_run',
};

export const process_state_key = (process_code: string) => `process_state_${process_code}`;
const process_reason_key = (process_code: string) => `process_reason_${process_code}`;

export function process_state_tone(state: ProcessState): BadgeTone {
  return STATE_TONES[state];
}

/** The marker that a badge draws for the state. */
export function process_state_badge(state: ProcessState | null | undefined) {
  return !state || state === 'succeeded' || state === 'never_run' ? undefined : state;
}

export function run_status_state(status: RunStatus): ProcessState {
  return RUN_STATES[status];
}

/** False when a later run of the same document superseded this one. */
export function is_current_run(run: { is_current_run?: unknown }): boolean {
  // Only an explicit false counts as superseded, so a run without the field, or with null in it,
  // is current.
  return run.is_current_run !== false;
}

export function process_state_reason_text(state: unknown, reason_code: unknown): string | undefined {
  // Only failed and partial states have a reason. A partial state is looked up under 'degraded',
  // the run status that RUN_STATES maps to it.
  if (state !== 'failed' && state !== 'partial') return undefined;
  const code = typeof reason_code === 'string' ? reason_code : '';
  return translate(failure_reason_key(code, state === 'partial' ? 'degraded' : 'failed'));
}

/** Undefined when the process never ran on the record and is not about to. */
export function record_process_state(
  latest: Pick<LatestProcessEntry, 'latest_status' | 'degraded'> | null | undefined,
  document_status: string | null | undefined,
): ProcessState | undefined {
  // The document's status matters only while there is no run. With a latest status of 'success', a
  // document still in 'processing' is already 'succeeded'.
  if (!latest) return is_awaiting_processing(document_status) ? 'pending' : undefined;
  // Tested before the degraded flag, so a failed run that is also degraded stays 'failed'. Any
  // status other than these two counts as finished.
  if (latest.latest_status === 'running' || latest.latest_status === 'failed') return latest.latest_status;
  return latest.degraded ? 'partial' : 'succeeded';
}

export function is_awaiting_processing(document_status: string | null | undefined): boolean {
  return document_status === 'pending' || document_status === 'processing';
}

/** The values that the columns of `process_state_columns` read from a row. */
export function process_state_values(
  table_id: string,
  document_status: string | null | undefined,
  entries: readonly LatestProcessEntry[] = [],
): Row {
  const values: Record<string, unknown> = {};
  for (const code of leaf_processes_for_table(table_id)) {
    // The first entry with the code wins, so when a process has several, the caller's order
    // decides. Entries for codes that are not leaf processes of the table are ignored.
    const entry = entries.find(({ process_code }) => process_code === code);
    values[process_state_key(code)] = record_process_state(entry, document_status);
    values[process_reason_key(code)] = entry?.reason_code ?? null;
  }
  return values;
}

/** One read-only column for each process of the table, when its layout asks for them. */
export function process_state_columns(table_id: string, layout: readonly DeclaredLayoutItem[] = []): FieldDescriptor[] {
  // The layout alone is not enough: some module must also declare cell provenance for this table,
  // otherwise the list is empty.
  const has_provenance = MODULE_MANIFEST.some((module) =>
    module.cell_provenance?.some(({ table }) => table === table_id),
  );
  const is_asked = layout.some((item) => 'source' in item && item.source === 'declared_processes');
  return has_provenance && is_asked ? leaf_processes_for_table(table_id).map(state_column) : [];
}

function state_column(code: string): FieldDescriptor {
  const key = process_state_key(code);
  // Rows in the same state share one list, so that their cells are not redrawn.
  const row_options = new Map<string, readonly EnumOption[]>();
  return {
    key,
    // A getter, so the label follows the language. Spreading the descriptor would freeze the text
    // of that moment.
    get label() {
      return process_short_label(code);
    },
    type: 'statut',
    group: 'processes',
    editable: false,
    sortable: false,
    filterable: false,
    groupable: false,
    exportable: false,
    get enumValues() {
      return state_options();
    },
    enumValuesFor(row) {
      const reason = row[process_reason_key(code)];
      // The list holds translated titles, so the locale is part of the key, as in
      // ["failed","STRUCTURE_ABSENTE","fr"]. Without it, a change of language would keep showing
      // the old texts.
      const cache_key = JSON.stringify([row[key], reason, get_locale()]);
      const options = row_options.get(cache_key) ?? titled_options(code, reason);
      row_options.set(cache_key, options);
      return options;
    },
  };
}

function state_options(): EnumOption[] {
  return LABELLED_STATES.map((state) => {
    const processState = process_state_badge(state);
    const label = translate(PROCESS_STATE_LABELS[state]);
    // The marker member is present only when there is one: the 'succeeded' option has none, while
    // 'failed' carries 'failed'.
    return { value: state, label, tone: process_state_tone(state), ...(processState && { processState }) };
  });
}

/** A file that was refused or never came: no run can say more than the reason. */
const REFUSED_FILE = /^(?:ENVOI|FICHIER)_/;

function titled_options(code: string, reason_code: unknown): EnumOption[] {
  return state_options().map((option) => {
    // The row's reason is tried on each option, but only 'failed' and 'partial' get a text. The
    // others keep a title of process and state.
    const reason = process_state_reason_text(option.value, reason_code);
    const parts = [process_short_label(code), option.label, reason];
    // For a code such as one starting with FICHIER_, the reason replaces the state's label in the
    // cell. The title still shows the process, the state and the reason.
    const label = reason && REFUSED_FILE.test(String(reason_code)) ? reason : option.label;
    return { ...option, label, title: parts.filter(Boolean).join(' — ') };
  });
}
