import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type { ProcessRowResult } from '#renderer/core/processes/types.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { format_message } from '#renderer/i18n/translate.ts';
import type { FileInputDeclaration, RowsInputDeclaration } from '#renderer/manifest/types/projection.ts';
import { run_dialog } from './dialog-run.ts';
import type { DialogSession } from './dialog-session.ts';
import {
  DRAFT_ROW_KEY,
  draft_row,
  is_assistant,
  is_blank,
  retry_indices,
  type SourceRow,
  shows_draft_row,
} from './dialog-state.ts';
import { DROPPED_FILES_MAX } from './dropped-files.ts';
import { declared_text, optional_text, process_field_descriptor } from './field-descriptors.ts';
import type { FormFileInput, FormRowsInput, FormRowsTable, ShownDecision, ShownResult } from './form-props.ts';
import { add_sources, edit_text, remove_rows, source_file, text_file } from './process-sources.ts';
import type { RelationFieldDeclaration } from './relation-targets.ts';
import {
  accept_proposal,
  apply_value,
  commit_row_value,
  reject_proposal,
  rejection_key,
  run_source_action,
} from './row-gestures.ts';
import { selection_actions, shown_decision } from './shown-decisions.ts';

export function form_file_input(session: DialogSession, declared: FileInputDeclaration): FormFileInput {
  const { slot, creation, source_adapters, onRemoveSource } = session.props;
  const { text, previewed_key, rows, preparing, notice } = session.state;
  const { text_input, directory } = declared;
  return {
    label: declared_text(declared.label_key),
    accept: declared.accept,
    max_files: declared.max_files,
    file_limit: DROPPED_FILES_MAX,
    onChange: (files) => void add_sources(session, files),
    drop_label: creation?.drop_label,
    text: text_input && {
      id: `${slot}-text`,
      label: declared_text(text_input.label_key),
      placeholder: declared_text(text_input.placeholder_key),
      value: text,
      required: false,
      onChange: (typed) => edit_text(session, typed),
    },
    add_text: text_input && {
      label: creation?.source_add_label ?? declared_text(text_input.add_label_key),
      disabled: is_blank(text) || previewed_key !== undefined,
      onClick: () => void add_sources(session, [text_file(text, text_input.filename)], { staged_text: text }),
    },
    folder: directory && {
      label: declared_text(directory.label_key),
      onClick:
        source_adapters?.[directory.adapter] &&
        (() => void add_sources(session, [], { adapter_name: directory.adapter })),
    },
    badges: rows.filter(({ is_withdrawn }) => !is_withdrawn).map(({ key, label }) => ({ key, label })),
    onRemoveFile: (key) => remove_rows(session, [key]),
    remove_disabled: onRemoveSource && preparing,
    notice,
  };
}

export function form_rows_input(session: DialogSession, declared: RowsInputDeclaration): FormRowsInput {
  const { process, props, state } = session;
  const { rows, results } = state;
  const { creation, row_graph, source_actions = [] } = props;
  const is_draft = shows_draft_row(session);
  const keys = is_draft ? [DRAFT_ROW_KEY] : rows.map(({ key }) => key);
  const declared_decisions = declared.decisions;
  const decisions = declared_decisions && rows.map((row) => shown_decision(session, declared_decisions, row));
  const retry_label = props.retry_label ?? optional_text(process.row_writers?.retry_label_key);
  return {
    champs: declared.fields
      .filter(({ client_value }) => rows.length > 0 || !client_value)
      .map((field) => process_field_descriptor(field, props)),
    rows: is_draft ? [draft_row(session)] : rows.map((row) => shown_values(row, declared)),
    keys,
    labels: rows.map(({ label }) => label),
    hidden: rows.flatMap(({ is_withdrawn }, index) => (is_withdrawn ? [index] : [])),
    files: rows.map(({ source }) => source_file(source)),
    graphs: row_graph && rows.map(({ source }) => row_graph(source)),
    decisions,
    actions: rows.map((row) =>
      source_actions
        .filter(({ source }) => source === row.source)
        .map(({ key, label }) => ({ key, label, onClick: () => void run_source_action(session, row, key) })),
    ),
    proposals: creation?.proposals,
    rejected_proposals: keys.map((_, index) => state.rejected_proposals[rejection_key(state, index)] ?? []),
    onProposal: (index, field, value) => accept_proposal(session, index, field, value),
    onRejectProposal: (index, key) => reject_proposal(session, index, key),
    relations: relation_declarations(session, declared),
    table: rows_table(session, declared, decisions),
    locked: results?.map((result) => !(retry_label && result.state === 'failed' && result.retryable)),
    retry:
      results && retry_label
        ? { label: retry_label, indices: retry_indices(state), onRetry: (index) => void run_dialog(session, [index]) }
        : undefined,
    results: results?.map((result) => shown_result(session, result)),
    onCommit: (index, key, value) => commit_row_value(session, index, key, value),
  };
}

function shown_values({ values, decision }: SourceRow, { fields }: RowsInputDeclaration) {
  const verdict = fields.find(({ client_value }) => client_value === 'duplicate_verdict');
  if (!verdict || decision.state !== 'duplicate') return values;
  return { ...values, [verdict.key]: decision.duplicate_verdict ?? 'unknown' };
}

function shown_result({ process, props }: DialogSession, { state, error, decision }: ProcessRowResult): ShownResult {
  const label = props.result_labels?.[state] ?? optional_text(process.row_writers?.result_keys[state]) ?? state;
  // The message of a back-end error is only its code: the user is shown the sentence.
  const message = decision ? undefined : error_user_message(error);
  return { state, label, detail: typeof message === 'object' ? format_message(message, get_locale()) : message };
}

function relation_declarations({ props }: DialogSession, { fields }: RowsInputDeclaration) {
  const declarations: Record<string, RelationFieldDeclaration> = {};
  for (const { key, relation, max_items } of fields) {
    if (!relation) continue;
    declarations[key] = {
      nature_source: relation.nature_source,
      services: props.relation_services,
      presentation: props.creation?.relations,
      picker: relation.picker,
      writer_adapters: props.process_adapters,
      max_items,
      loading: declared_text(relation.loading_key),
      unavailable: declared_text(relation.unavailable_key),
      empty: declared_text(relation.empty_key),
    };
  }
  return declarations;
}

function rows_table(
  session: DialogSession,
  { table }: RowsInputDeclaration,
  decisions: readonly ShownDecision[] = [],
): FormRowsTable | undefined {
  const { batch, selected_keys } = session.state;
  if (!table || (session.props.creation && !batch && !is_assistant(session))) return undefined;
  return {
    ...table,
    selection_label: declared_text(table.selection_label_key, { count: selected_keys.length }),
    all_label: declared_text(table.all_label_key),
    selected_keys,
    selection_actions: selection_actions(session, decisions),
    onSelectionChange(keys) {
      if (keys.join() !== session.state.selected_keys.join()) session.set({ selected_keys: keys });
      session.props.onSelectionChange?.(keys);
    },
    onApply: (key, scope, shown) => apply_value(session, key, scope, shown),
  };
}
