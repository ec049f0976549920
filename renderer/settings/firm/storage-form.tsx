/*
 * Adds or replaces the S3 store in a popover form. It opens blank from its trigger, or filled with
 * the current place when the caller passes a new `editNonce`. Submitting hands over the values
 * together with the place that was on screen, so that a change made by somebody else can come back
 * as a `ValueConflict`. The form then offers both places: keeping one's own sends again against
 * the stored place, and keeping the stored one copies it into the fields. Closing clears the
 * fields, the keys included.
 */
import { type FormEvent, useState } from 'react';
import { S3_STORAGE_FIELDS } from '#contract/ai/storage-backends.ts';
import type { StorageBackendState } from '#renderer/app/clients/storage-backends.ts';
import { asks_sign_in } from '#renderer/app/errors/capability-error.ts';
import { ValueConflict, type Values } from '#renderer/app/errors/value-conflict.ts';
import { FormChoice } from '#renderer/core/views/cells/value-choice.tsx';
import type { Row } from '#renderer/core/views/model/types.ts';
import { has_changes, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { PrimaryAction } from '#renderer/ui/primary-action.tsx';

/**
 * Used for a fresh form and again to empty the two key fields after a failed save.
 */
const NO_KEYS = { access_key_id: '', secret_access_key: '' };

/** The keys are always empty: they are never read back. */
export function s3_form_values(state: StorageBackendState | null) {
  // Missing parts become empty strings, because the inputs are controlled and their text is
  // trimmed when the form is checked.
  return {
    endpoint_url: state?.endpoint_url ?? '',
    bucket: state?.bucket ?? '',
    region: state?.region ?? '',
    ...NO_KEYS,
  };
}
export type S3FormValues = ReturnType<typeof s3_form_values>;

type Props = {
  /**
   * True while the caller is saving. It blocks a second submit and is passed to the close question
   * as `busy`.
   */
  pending: boolean;
  state: StorageBackendState | null;
  /** A new number opens the form, filled from `state`. */
  editNonce: number;
  /**
   * `seen` holds the store's place as the person has seen it. Resolves to the failure, which the
   * caller shows, and rejects with a `ValueConflict` only.
   */
  onSubmit: (values: S3FormValues, seen: Row) => Promise<Error | null>;
};

export function S3BackendPopover({ pending, state, editNonce, onSubmit }: Props) {
  const t = useTranslate();
  const [open, set_open] = useState(false);
  const [values, set_values] = useState(s3_form_values(null));
  // The baseline for unsaved input: the form counts as changed when `values` differ from it, so
  // both are set together whenever the form is filled or cleared.
  const [initial, set_initial] = useState(values);
  /** The store that was on screen when the form was opened, even if the form began empty. */
  const [seen, set_seen] = useState<Row>(values);
  const [conflict, set_conflict] = useState<ValueConflict | null>(null);
  // Starts at the current number, so mounting doesn't open the form; a later, different number
  // does.
  const [seen_nonce, set_seen_nonce] = useState(editNonce);
  // Runs during render, so the form opens with the right values at once. Storing the new number
  // makes the condition false on the next pass, which ends the repetition.
  if (editNonce !== seen_nonce) {
    set_seen_nonce(editNonce);
    set_values(s3_form_values(state));
    set_initial(s3_form_values(state));
    set_seen(s3_form_values(state));
    set_open(true);
  }
  // A required secret may stay blank when the store already has one. With a stored secret, a blank
  // secret field passes; without one, the same blank field disables the button. Spaces alone don't
  // count as a value.
  const is_valid = S3_STORAGE_FIELDS.every(
    ({ key, required, secret }) => !required || (secret && state?.has_secret) || values[key].trim() !== '',
  );
  const label = t(state ? 'settings.storage_backend_settings.edit_s3' : 'settings.storage_backend_settings.add_s3');
  const verb = state ? 'settings.storage_backend_settings.replace' : 'settings.storage_backend_settings.add';

  // Opening by the trigger and every close come through here, and both drop an open conflict. A
  // close also empties `values` and `initial`, so typed keys don't stay in memory for the next
  // opening.
  function change_open(next: boolean) {
    set_open(next);
    set_conflict(null);
    // The fields stay blank, but the store behind the popover is noted as seen, since saving will
    // replace it.
    if (next) return set_seen(s3_form_values(state));
    set_values(s3_form_values(null));
    set_initial(s3_form_values(null));
  }
  // Dismissing the popover goes through `request_close`, which knows whether there is input to
  // lose. A successful save calls `change_open` directly, as its input has been stored.
  const { request_close, question } = useCloseQuestion({
    has_input: has_changes(values, initial),
    busy: pending,
    onClose: () => change_open(false),
  });
  // `replaced` is the place that the person agrees to overwrite: the one seen at opening for a
  // normal submit, or the conflicting one after choosing to keep their own.
  async function send(replaced: Row) {
    set_conflict(null);
    try {
      const error = await onSubmit(values, replaced);
      // No error means saved, and the form closes. After a failure the place stays in the fields
      // and the keys are emptied, unless the error asks for a new sign-in; then the keys stay, so
      // the same form can be sent again.
      if (!error) change_open(false);
      else if (!asks_sign_in(error)) set_values((current) => ({ ...current, ...NO_KEYS }));
    } catch (error) {
      // The values are left as typed, keys included, because the person still has to choose
      // between the two places.
      if (!(error instanceof ValueConflict)) throw error;
      set_conflict(error);
    }
  }
  // Enter in a field submits the form even when the button can't be clicked, so the conditions of
  // the button are checked here again.
  function submit(event: FormEvent) {
    event.preventDefault();
    // A key press in a field doesn't decide between two values.
    if (is_valid && !pending && !conflict) void send(seen);
  }
  // Continues from the stored place after a conflict. The form stays open, and the keys typed so
  // far are kept.
  function go_on_from(stored: Values) {
    const place = {
      endpoint_url: value_text(stored.endpoint_url),
      bucket: value_text(stored.bucket),
      region: value_text(stored.region),
    };
    // The place goes into the baseline as well as the fields, so what still counts as unsaved
    // input is the typed keys.
    set_initial((former) => ({ ...former, ...place }));
    // The next submit names this place as the one being replaced; with the old one it would run
    // into the same conflict.
    set_seen(place);
    set_values((current) => ({ ...current, ...place }));
    set_conflict(null);
  }

  return (
    <Popover.Root open={open} onOpenChange={(next) => (next ? change_open(true) : request_close())}>
      <Popover.Trigger asChild>
        <PrimaryAction data-slot="storage-backend-add" aria-label={label} title={label}>
          <Icon.Plus />
        </PrimaryAction>
      </Popover.Trigger>
      <Popover.Content align="end" aria-label={label} className="w-[24rem]">
        <Popover.Header>{label}</Popover.Header>
        <form data-slot="storage-backend-panel" onSubmit={submit} className="flex flex-col gap-2">
          {S3_STORAGE_FIELDS.map(({ key, label, required, secret, placeholder, help }) => (
            <div key={key} className="flex flex-col gap-1">
              <Label.Root htmlFor={`storage-backend-${key}`} required={required}>
                {label}
              </Label.Root>
              <Input
                id={`storage-backend-${key}`}
                type={secret ? 'password' : 'text'}
                autoComplete={secret ? 'new-password' : 'off'}
                placeholder={placeholder}
                value={values[key]}
                onChange={(event) => set_values({ ...values, [key]: event.target.value })}
              />
              {help && <p className="text-small text-text-secondary">{help}</p>}
            </div>
          ))}
          <FormChoice
            conflict={conflict}
            mine={values}
            labels={Object.fromEntries(S3_STORAGE_FIELDS.map(({ key, label }) => [key, label]))}
            disabled={pending}
            onKeepStored={go_on_from}
            onKeepMine={({ endpoint_url, bucket, region }) => void send({ endpoint_url, bucket, region })}
          />
          <Button
            type="submit"
            variant="primary"
            disabled={!is_valid || pending || conflict !== null}
            className="self-end"
          >
            {t(pending ? 'settings.storage_backend_settings.saving' : verb)}
          </Button>
        </form>
        {question}
      </Popover.Content>
    </Popover.Root>
  );
}
