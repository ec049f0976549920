/*
 * Shows a declared process as a confirmation or as a form, and runs it when the user agrees. One
 * session carries the declaration, the caller's props and the live state, and both layouts derive
 * their texts and disabled flags from it at each render. Edits go back through
 * `session.commit_field`, and both layouts start the work through run_dialog. Titles and button
 * labels are sought first with the caller's presentation, then in the context, and last in the
 * declaration.
 */
import { asks_sign_in, error_user_message } from '#renderer/app/errors/capability-error.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { confirmation_details, context_message, context_text } from './confirmation-texts.tsx';
import { DeclaredRowDialog } from './declared-row-dialog.tsx';
import type { ProcessusConfirmeDeclareProps } from './dialog-props.ts';
import { run_dialog, SECRET_WRITE_FAILED } from './dialog-run.ts';
import type { DialogSession } from './dialog-session.ts';
import {
  type DialogSnapshot,
  holds_input,
  is_enrichment_due,
  is_first_run_blocked,
  is_unique_value_taken,
  relaunch_indices,
} from './dialog-state.ts';
import { declared_text, optional_text, process_field_descriptor, worded_field } from './field-descriptors.ts';
import { form_file_input, form_rows_input } from './form-inputs.ts';
import { useDialogSession } from './use-dialog-session.ts';

type ModeProps = { session: DialogSession; locale: string };

/** Runs a process that the manifest declares, behind a confirmation or a form built from its declaration. */
export function ProcessusConfirmeDeclare(props: ProcessusConfirmeDeclareProps) {
  const session = useDialogSession(props);
  const locale = useLocale();
  // Every mode other than 'confirmation' gets the form. Both candidates are module-level
  // components, so a render with the same mode keeps the mounted one and its local state.
  const Mode = session.process.mode === 'confirmation' ? ProcessConfirmation : ProcessForm;
  return <Mode session={session} locale={locale} />;
}

function ProcessConfirmation({ session }: ModeProps) {
  const { process, props, state } = session;
  const { context, onAlternate, disabled } = props;
  const { presentation = {}, severity } = process;
  // The alternate button needs both this label and an `onAlternate` handler. If either is missing,
  // its place goes to `disabled_reason`, when there is one.
  const alternate_label = context_text(context, presentation.alternate_label_context);
  return (
    <DestructiveConfirmDialog
      open={props.open}
      onOpenChange={(open) => {
        // A request to close during a run is dropped here, so the caller never hears of it. The
        // flag is read through the session when the event occurs, not from the `state` taken at
        // render.
        if (!session.state.running) props.onOpenChange(open);
      }}
      title={dialog_title(session)}
      description={
        context_text(context, presentation.description_context) ??
        context_message({ key: process.description_key, strong_params: process.description_strong_params }, context)
      }
      details={confirmation_details(process, context)}
      confirmLabel={submit_label(session)}
      cancelLabel={declared_text(process.cancel_label_key)}
      confirmVariant={severity}
      confirmIcon={severity === 'primary' ? null : undefined}
      extraAction={
        alternate_label && onAlternate ? (
          <Button
            variant="tertiary"
            size="sm"
            data-slot={presentation.alternate_slot}
            disabled={disabled || state.running || state.preparing}
            onClick={() => onAlternate()}
          >
            {alternate_label}
          </Button>
        ) : (
          props.disabled_reason && <p className="text-small text-text-secondary">{props.disabled_reason}</p>
        )
      }
      pending={state.running}
      blocked={disabled}
      onConfirm={() => void run_dialog(session)}
    />
  );
}

function ProcessForm({ session, locale }: ModeProps) {
  const { process, props, state } = session;
  const { creation } = props;
  const is_taken = is_unique_value_taken(session, locale);
  // Rows that can be sent again change what submit does. With indices [1, 3], run_dialog receives
  // just those two and the first-run block no longer applies; with none, it receives undefined and
  // makes an ordinary run.
  const relaunched = relaunch_indices(session);
  const has_input = holds_input(session);
  // Every close by the user passes through `request_close`, which can put a question first when
  // something was entered or is being sent. Only an opening is passed straight to the caller.
  const { request_close, question } = useCloseQuestion({
    has_input,
    is_sending: state.running,
    onClose: () => session.close(),
    texts: creation?.close_question,
  });
  // The wording depends on the current values, so it is worked out again at each render.
  const fields = process.fields.map((field) => worded_field(field, state.values));
  // SECRET_WRITE_FAILED is an internal marker, not a sentence for the user, so the general server
  // failure replaces it. On screen a taken name comes before the caller's error, and this one
  // comes last.
  const own_error =
    state.error?.message === SECRET_WRITE_FAILED
      ? describe_message('app.invoke_errors.server_failed')
      : error_user_message(state.error);
  // `cancel_disabled` is false when the caller gives `onCancel` and undefined otherwise. The
  // difference counts: false keeps the cancel button usable during a run, while undefined makes it
  // follow `disabled`. Once results exist, `input_disabled` locks the inputs even though failed
  // rows may still be sent again.
  return (
    <>
      <DeclaredRowDialog
        dialogue_ligne_declaree
        open={props.open}
        onOpenChange={(open) => (open ? props.onOpenChange(true) : request_close())}
        title={dialog_title(session)}
        description={
          creation?.description ??
          context_text(props.context, process.presentation?.description_context) ??
          declared_text(process.description_key)
        }
        submit_label={submit_label(session)}
        cancel_label={declared_text(process.cancel_label_key)}
        champs={fields.map((field) => process_field_descriptor(field, props))}
        file_input={process.file_input && form_file_input(session, process.file_input)}
        rows_input={process.rows_input && form_rows_input(session, process.rows_input)}
        field_options={Object.fromEntries(
          fields.map(({ key, max_length, placeholder_key }) => [
            key,
            { max_length, placeholder: optional_text(placeholder_key) },
          ]),
        )}
        row={state.values}
        secret_reset_key={state.secret_reset_key}
        onCommit={(key, value) => session.commit_field(key, value)}
        onSubmit={() => void run_dialog(session, relaunched.length > 0 ? relaunched : undefined)}
        disabled={props.disabled || state.running || state.preparing || is_enrichment_due(session)}
        cancel_disabled={props.onCancel && false}
        input_disabled={state.results !== undefined}
        submit_disabled={is_taken || (relaunched.length === 0 && is_first_run_blocked(session))}
        error={(is_taken && optional_text(process.duplicate_key)) || props.error || own_error}
        on_sign_in={asks_sign_in(state.error) ? () => session.set({ error: undefined }) : undefined}
        creation={creation && { ...creation, processus_table: creation.processus_table ?? process.table }}
        onHelp={props.onHelp}
        slot={props.slot}
      />
      {question}
    </>
  );
}

/**
 * The fallbacks use `??`, so an empty title from the caller is kept and does not give way to the
 * declared one.
 */
function dialog_title({ process, props }: DialogSnapshot): string {
  return (
    props.creation?.title ??
    context_text(props.context, process.presentation?.title_context) ??
    declared_text(process.title_key)
  );
}

function submit_label(dialog: DialogSnapshot): string {
  const { process, props } = dialog;
  return (
    caller_submit_label(dialog) ??
    context_text(props.context, process.presentation?.confirm_label_context) ??
    declared_text(process.confirm_label_key)
  );
}

/**
 * The first case that applies decides, even when its label is undefined; submit_label then falls
 * back to the context and the declaration. Two failed rows thus give `relaunch_label(2)`, and
 * without that function the declared confirm label, not `creation.submit_label`.
 */
function caller_submit_label(dialog: DialogSnapshot): string | undefined {
  const { creation, disabled, relaunch_label } = dialog.props;
  // Tested before the pending case, so a due enrichment keeps its own label even while the form is
  // disabled.
  if (is_enrichment_due(dialog)) return creation?.enriching_label;
  if (dialog.state.running || disabled) return creation?.pending_label;
  const { length } = relaunch_indices(dialog);
  return length > 0 ? relaunch_label?.(length) : creation?.submit_label;
}
