/*
 * Turns the decision held for each row into what the screen offers: a reason, a set of choices and
 * a handler. A missing handler means that the choice is fixed at the moment, and the bulk actions
 * rely on this to pass such rows over. Bulk actions are derived from the shown decisions
 * themselves, so a selection runs the same handlers as the single rows. The assistant adds choices
 * and wording that the plain dialog lacks.
 */
import { build_draft_verbs } from '#renderer/core/processes/dialog-layout.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import type { SelectionActions } from '#renderer/core/views/table/types.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { format_message } from '#renderer/i18n/translate.ts';
import type { RowChoice, RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { RowsInputDeclaration } from '#renderer/manifest/types/projection.ts';
import type { DialogSession } from './dialog-session.ts';
import { effective_decision, is_assistant, type SourceRow } from './dialog-state.ts';
import { declared_text } from './field-descriptors.ts';
import type { OfferedChoice, ShownDecision } from './form-props.ts';
import { remove_rows } from './process-sources.ts';

type DeclaredDecisions = NonNullable<RowsInputDeclaration['decisions']>;

/** A row's decision with its reason and the choices that it offers. */
export function shown_decision(session: DialogSession, declared: DeclaredDecisions, row: SourceRow): ShownDecision {
  const decision = effective_decision(row);
  const { state, choice } = decision;
  const { running } = session.state;
  const labels = session.props.creation?.decision_labels;
  const assistant = is_assistant(session);
  const reason = decision_reason(decision, declared);
  // A near duplicate ('quasi') gets its own label for import_anyway in the assistant. The value
  // stays the same, so two rows can offer one value under two labels, which selection_actions
  // keeps apart.
  const offer = (value: RowChoice): OfferedChoice => {
    const is_distinct = assistant && value === 'import_anyway' && decision.duplicate_verdict === 'quasi';
    return {
      value,
      label: is_distinct && labels ? labels.import_distinct : declared_text(declared.choice_keys[value]),
    };
  };

  if (state === 'duplicate') {
    // The assistant does not offer republish, so it is filtered out before labels are made.
    const choices = (decision.choices ?? []).filter((value) => !assistant || value !== 'republish').map(offer);
    // 'add' belongs to the offered choices but is not one a duplicate stores. The test also
    // narrows the type, so the value fits the row's choice.
    const onChoice: ShownDecision['onChoice'] = (value) => {
      if (value !== 'add') session.change_row(row.key, (current) => ({ ...current, choice: value }));
    };
    // What is entered does apply to a document that is added beside the existing one.
    const note = choice !== 'import_anyway' && session.props.duplicate_note?.(row.source, row.values);
    // Missing parts are dropped before joining: a reason with no note stands alone without a
    // trailing space, and with neither the text is empty.
    const reason_and_note = [reason, note].filter(Boolean).join(' ');
    // During an assistant run a duplicate keeps its choices on display, but without a handler they
    // cannot be changed.
    return { state, reason: reason_and_note, choices, choice, onChoice: assistant && running ? undefined : onChoice };
  }
  // From here on the row is not a duplicate. Outside the assistant such a row has nothing to
  // choose and shows its reason at most.
  if (!assistant || !labels) return { state, reason };
  // Skip is the single choice and is already taken. No handler is given, so bulk actions leave
  // refused rows alone.
  if (state === 'refused') return { state, reason, choices: [offer('skip')], choice: 'skip' };

  // Before a run the choice just flips is_skipped and can be undone. During a run, skip removes
  // the row from the session and add does nothing.
  const onChoice: ShownDecision['onChoice'] = (value) => {
    if (!running) session.change_row(row.key, (current) => ({ ...current, is_skipped: value === 'skip' }));
    else if (value === 'skip') remove_rows(session, [row.key]);
  };
  // Once a run has started, skipping depends on removal, so the handler is withheld when the
  // screen has no onRemoveSource.
  return {
    state,
    choices: [{ value: 'add', label: labels.add }, offer('skip')],
    choice: choice === 'skip' ? 'skip' : 'add',
    onChoice: running && !session.props.onRemoveSource ? undefined : onChoice,
  };
}

function decision_reason(decision: RowDecision, { reason_keys }: DeclaredDecisions): string | undefined {
  // The code must have an entry in reason_keys for any reason to appear, even when the decision
  // carries its own detail. After that, a detail_message formatted for the locale comes first,
  // then the plain detail, then the declared text.
  const key = own_entry(reason_keys, decision.reason_code ?? '');
  if (decision.state === 'ready' || !key) return undefined;
  if (decision.detail_message) return format_message(decision.detail_message, get_locale());
  return decision.detail ?? declared_text(key);
}

/** One action for each choice that a selected row offers; it applies to the rows that offer that very choice. */
export function selection_actions(
  session: DialogSession,
  decisions: readonly ShownDecision[],
): SelectionActions | undefined {
  const labels = session.props.creation?.decision_labels;
  if (!labels || !is_assistant(session)) return undefined;
  const { rows, selected_keys } = session.state;
  // The label is part of the identity, so import_anyway under its usual label and under the
  // near-duplicate label become two actions, each reaching only the rows that offer that wording.
  const choice_id = ({ value, label }: OfferedChoice) => `${value}:${label}`;
  // Decisions and rows are matched by position, so the list must be in the order of
  // session.state.rows. Rows without a handler are left out.
  const open_decisions = (keys: readonly string[]) =>
    decisions.filter(({ onChoice }, index) => onChoice && keys.includes(rows[index]?.key ?? ''));

  const offered = open_decisions(selected_keys).flatMap(({ choices = [] }) => choices);
  // The map keeps one entry per id, at the place where that id first appeared.
  const distinct = [...new Map(offered.map((choice) => [choice_id(choice), choice]))];
  // Skip goes last and the rest keep their order, since the sort is stable: skip, import_anyway,
  // add becomes import_anyway, add, skip.
  distinct.sort(([, a], [, b]) => Number(a.value === 'skip') - Number(b.value === 'skip'));
  const actions = build_draft_verbs<string>(
    distinct.map(([id, { value, label }]) => ({
      id,
      label,
      run(keys) {
        // The keys arrive when the action runs. A selected row that does not offer this very
        // choice is passed over, so a mixed selection changes only in part.
        for (const { choices, onChoice } of open_decisions(keys)) {
          if (choices?.some((choice) => choice_id(choice) === id)) onChoice?.(value);
        }
      },
    })),
  );
  return { label: labels.selection, hint: labels.selection_hint, actions };
}
