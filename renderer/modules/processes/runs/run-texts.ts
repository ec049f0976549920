/*
 * Turns runs and written cells into the texts and values that the process tables show. For the run
 * history, `runs_view_descriptors` decides which columns exist and their types, while
 * `run_row_value` produces the matching values, so a change of type in one needs the same change
 * in the other. `written_cell_text` does the like for a single written cell, but yields a string
 * in each case.
 */
import type { ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import type { ProvenanceRun } from '#contract/workspace/process-runs.ts';
import {
  process_short_label,
  provenance_field_label,
  record_process_value_label,
  run_actor_label,
} from '#renderer/core/processes/process-labels.ts';
import {
  process_state_badge,
  process_state_tone,
  type RunStatus,
  run_status_state,
} from '#renderer/core/processes/process-states.ts';
import { process_href } from '#renderer/core/processes/process-tabs.ts';
import {
  format_run_costs,
  type RunColumn,
  run_cell_kind,
  run_column_value,
  run_display_status,
} from '#renderer/core/processes/run-columns.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { modelless_texts, provider_model_text } from '../catalogue/run-models.ts';

/**
 * The order of these pairs is the order of the options in the status filter and column.
 */
const RUN_STATUS_LABEL_KEYS: readonly [RunStatus, TextKey][] = [
  ['success', 'core.record_processes.success'],
  ['failed', 'core.record_processes.failed'],
  ['running', 'core.record_processes.running'],
  ['degraded', 'core.record_processes.degraded'],
  ['never_run', 'core.record_processes.never_run'],
  ['provider_limit', 'core.record_processes.provider_limit'],
  ['not_recorded', 'core.record_processes.not_recorded'],
];

function run_status_options(t: Translate): EnumOption[] {
  // The tone and the badge come from the same state, so they cannot disagree for one status.
  return RUN_STATUS_LABEL_KEYS.map(([value, key]) => {
    const state = run_status_state(value);
    return { value, label: t(key), tone: process_state_tone(state), processState: process_state_badge(state) };
  });
}

/**
 * Having an address serves as the test of a known process. A code without one gets a generic text
 * instead of the raw code.
 */
export function process_display_name(code: string): string {
  return process_href(code) ? process_short_label(code) : translate('core.record_processes.name_unavailable');
}

/**
 * When the process has its own texts for working without a model, they replace the run's models
 * altogether. Otherwise the models are listed, without those whose `model` is null, so the result
 * may be an empty array.
 */
function run_models_text({ process_code, models }: ProvenanceRun): string[] {
  return (
    modelless_texts(process_code)?.map((key) => translate(key)) ??
    models.filter(({ model }) => model !== null).map(provider_model_text)
  );
}

/**
 * Without costs the result is undefined, so the remarks never stand alone. An incomplete cost
 * gives three parts joined by dots: the amounts, the incomplete remark and the current price
 * remark.
 */
function run_costs_text({ costs = [], cost_status }: ProvenanceRun, language: string): string | undefined {
  if (costs.length === 0) return undefined;
  return [
    format_run_costs(costs, language),
    ...(cost_status === 'incomplete' ? [translate('core.record_processes.cost_incomplete')] : []),
    translate('core.record_processes.current_price'),
  ].join(' · ');
}

type RunsViewOptions = {
  admin: boolean;
  /** "process": the runs are all of one process. */
  entry: 'process' | 'record';
  /**
   * True when the filter already fixes the document, which makes the record column redundant.
   */
  document_filtered: boolean;
  translate: Translate;
};

/** The columns of the history. A column that the filter fixes to one value is left out. */
export function runs_view_descriptors(columns: readonly RunColumn[], options: RunsViewOptions): FieldDescriptor[] {
  // Returning an empty array makes flatMap drop the column. `presentation` is taken out here, so
  // it does not reach the descriptor.
  return columns.flatMap(({ presentation, ...column }): FieldDescriptor | [] => {
    switch (presentation) {
      case 'process_name':
        return options.entry === 'process' ? [] : { ...column, type: 'text' };
      case 'process_costs':
        return options.admin ? { ...column, type: 'text' } : [];
      case 'process_models':
        return { ...column, type: 'text_array' };
      case 'process_record':
        return options.document_filtered ? [] : { ...column, type: 'record_ref', sortable: false, filterable: false };
      case 'process_status':
        return { ...column, type: 'enum', enumValues: run_status_options(options.translate) };
      default:
        // Columns with another presentation or none, such as the actor and the approval, end up as
        // text unless they are timestamps.
        return { ...column, type: column.type === 'timestamp' ? 'timestamp' : 'text' };
    }
  });
}

/**
 * Gives the raw material for a cell: an array for the models, a status value for the enum column,
 * and text or undefined for most others.
 */
export function run_row_value(column: RunColumn, run: ProvenanceRun, admin: boolean, language: string): unknown {
  const value = run_column_value(column, run);
  switch (column.presentation) {
    case 'process_name':
      return process_display_name(run.process_code);
    case 'process_status':
      // This is the option's value, not its label; the enum options of the descriptor supply the
      // label and tone.
      return run_display_status(run);
    case 'process_models':
      return run_models_text(run);
    case 'process_costs':
      // Checked here as well as in the descriptors, since the history computes a value for each
      // column, even one that it leaves out.
      return admin ? run_costs_text(run, language) : undefined;
    case 'process_actor':
      return run_actor_label(value, run.channel);
    case 'process_approval':
      // A run without an approval keeps an empty cell, whereas the actor case passes even an
      // undefined value on to the label function.
      return value === undefined ? undefined : run_actor_label(value, 'app');
    case 'process_record':
      return value;
    case 'process_state':
      return record_process_value_label(value);
    default:
      return column.type === 'timestamp' ? local_time(run.created_at) : plain_text(value);
  }
}

/**
 * A missing version or scalar becomes the "unknown" text, so the caller does not have to handle
 * undefined.
 */
export function written_cell_text(column: RunColumn, cell: ProvenanceCell): string {
  const value = run_column_value(column, cell);
  const unknown = translate('core.record_processes.unknown');
  switch (run_cell_kind(column)) {
    case 'version_state': {
      const state = cell.current ? 'core.record_processes.current_value' : 'core.record_processes.saved_version';
      return `${cell.version ?? unknown} · ${translate(state)}`;
    }
    case 'target_reference':
      return provenance_field_label(cell.target);
    case 'actor_reference':
      return run_actor_label(cell.actor, cell.channel);
    case 'approval_reference':
      return run_actor_label(cell.approval, 'app');
    case 'origin_state':
    case 'channel_state':
      return record_process_value_label(value);
    case 'scalar':
      return plain_text(value) ?? unknown;
  }
}

/**
 * Null and undefined give undefined, which lets callers choose a fallback. Other falsy values are
 * kept: 0 becomes "0", false becomes "false" and an empty string stays empty. Objects are written
 * as JSON.
 */
function plain_text(value: unknown): string | undefined {
  if (value === null || value === undefined) return undefined;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
