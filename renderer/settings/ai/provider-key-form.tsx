/*
 * Draws the popover in which a firm's key is added or replaced, and carries its values through to
 * the save. A single `form` object holds the input; the field components read it and hand partial
 * changes back to `change`. Beside it, `initial` keeps the values that the user started from,
 * which serve both to detect unsaved input and to tell the save what the user had seen. A draft
 * from the parent opens the form already filled. When a save meets a `ValueConflict`, the form
 * stays open until the user picks the stored values or their own.
 */
import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';
import { asks_sign_in } from '#renderer/app/errors/capability-error.ts';
import { ValueConflict, type Values } from '#renderer/app/errors/value-conflict.ts';
import { FormChoice } from '#renderer/core/views/cells/value-choice.tsx';
import { has_changes, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { provider_models, provider_required_fields } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider, provider_primary_usage } from '#renderer/manifest/registries/ai-providers.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useCloseQuestion } from '#renderer/ui/close-question.tsx';
import { CountryBadge } from '#renderer/ui/country-badge.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { PrimaryAction } from '#renderer/ui/primary-action.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { keep_focused_field_visible } from './focused-field.ts';
import type { AlreadyServed } from './key-coverage.ts';
import type { SeenCredential } from './provider-actions.ts';
import { ProviderKeyNotices } from './provider-key-notices.tsx';
import {
  empty_key_form,
  endpoint_refusal,
  is_form_complete,
  type ProviderKeyFormState,
  warns_of_destination,
} from './provider-key-state.ts';
import { PROVIDER_CATALOGUE } from './provider-rows.ts';

/**
 * This and the next constant stand for menu entries that aren't models. `choose` turns both into
 * an empty `model`, so neither value reaches the form.
 */
const OTHER_MODEL_OPTION = '__autre__';
const NO_MODEL_OPTION = '__aucun__';
/**
 * Placeholder text for providers without an `api_base`; it is never sent.
 */
const EXAMPLE_RERANKER_ADDRESS = 'http://10.0.0.12:8080/v2';

export type ProviderKeyPopoverProps = {
  /** Why the user may not save a key: told before a secret is pasted. */
  lock?: string;
  /** A save is running. */
  pending: boolean;
  /** Each new object opens the form with these values. */
  draft: ProviderKeyFormState | null;
  /**
   * Called from an effect once the draft has been copied into the form, so the owner can drop it.
   */
  onDraftConsumed: () => void;
  /** Rejects when the save fails. The caller shows the error, but for a `ValueConflict`. */
  onSubmit: (form: ProviderKeyFormState, seen?: SeenCredential) => Promise<unknown>;
  /**
   * Asked during render for the selected provider, but not when a key is being replaced on
   * purpose.
   */
  dejaServis: (provider: string) => AlreadyServed;
  /**
   * Whether the provider already has a key, in which case adding one replaces it.
   */
  existe: (provider: string) => boolean;
  onOuvrirModeles: () => void;
};

/** The button and the form that add a key of the firm, or replace one. */
export function ProviderKeyPopover(props: ProviderKeyPopoverProps) {
  const { lock, pending, draft, onDraftConsumed } = props;
  const t = useTranslate();
  const [open, set_open] = useState(false);
  const [form, set_form] = useState(empty_key_form);
  // The baseline for unsaved changes. `go_on_from` moves it forward when the user accepts newer
  // stored values.
  const [initial, set_initial] = useState(form);
  // Remembers the choice of "other model". An empty `model` alone would bring the list back before
  // anything could be typed.
  const [free_entry, set_free_entry] = useState(false);
  const [conflict, set_conflict] = useState<ValueConflict | null>(null);
  // The last draft copied in, compared by identity: a new object with equal values opens the form
  // again, while the same object doesn't.
  const [taken_draft, set_taken_draft] = useState<ProviderKeyFormState | null>(null);

  // Resets all the form's state together, so no conflict or free entry survives from one use to
  // the next. Closing passes an empty form, which also removes a typed key from the state.
  function restart(values: ProviderKeyFormState, is_open: boolean) {
    set_form(values);
    set_initial(values);
    set_free_entry(false);
    set_conflict(null);
    set_open(is_open);
  }
  // Sets state during render, which React allows for a component's own state, so the form never
  // appears with the former values. Recording the draft makes the condition false on the next
  // pass; without it the render would loop.
  if (draft && draft !== taken_draft) {
    set_taken_draft(draft);
    restart(draft, true);
  }
  // The parent is told after the commit, because a component must not update another one while
  // rendering.
  useEffect(() => {
    if (draft && draft === taken_draft) onDraftConsumed();
  }, [draft, taken_draft, onDraftConsumed]);

  // Closing with unsaved input goes through a question. A successful save calls `restart` directly
  // and so skips it.
  const { request_close, question } = useCloseQuestion({
    has_input: has_changes(form, initial),
    busy: pending,
    onClose: () => restart(empty_key_form(), false),
  });

  const { provider, modification } = form;
  // Merges into the latest state and not into the `form` of this render. A late change, such as
  // clearing the key after a failed save, therefore keeps what was typed meanwhile in the other
  // fields.
  const change = (changes: Partial<ProviderKeyFormState>) => set_form((current) => ({ ...current, ...changes }));
  // Stays false during a requested replacement, where the notice about an existing key would tell
  // the user nothing new.
  const exists = !modification && props.existe(provider);
  const can_submit = is_form_complete(form) && !pending;
  const add_key = t('settings.providers_settings.add_key');
  const action = modification || exists ? 'settings.providers_settings.replace' : 'settings.providers_settings.add';

  function choose_provider(id: string) {
    if (!find_provider(id)) return;
    // A model belongs to its provider, so both the model and the free entry are dropped, and the
    // field starts again from the new provider's list.
    set_free_entry(false);
    change({ provider: id, model: '' });
  }

  /** Whoever adds a key of a provider that has one was told that it is replaced. */
  const shown = exists
    ? undefined
    : { modele: initial.model, endpoint_url: initial.endpoint_url, libelle: initial.libelle };
  // `seen` holds the stored values that the user decided on. A normal submit passes those from the
  // start of the form; "keep mine" passes those of the conflict. If the form opened with model A
  // and the conflict reports B, the second save sends the user's model with B as seen.
  function send(seen: SeenCredential | undefined) {
    // Tested here as well as on the button, since "keep mine" calls this function without going
    // through a submit.
    if (!can_submit) return;
    set_conflict(null);
    props.onSubmit(form, seen).then(
      () => restart(empty_key_form(), false),
      (error: unknown) => {
        // A conflict keeps the typed key, because either answer may still lead to a save. A
        // failure that asks for a sign-in keeps it too, so the user can try again afterwards.
        // Other failures clear the key and leave the remaining fields as they are.
        if (error instanceof ValueConflict) set_conflict(error);
        else if (!asks_sign_in(error)) change({ api_key: '' });
      },
    );
  }
  function submit(event: { preventDefault(): void }) {
    // Has to run before the conflict test; otherwise the browser would submit the form itself and
    // reload the page.
    event.preventDefault();
    // A key press in a field doesn't decide between two values.
    if (!conflict) send(shown);
  }
  // Accepts the stored values without saving. With a label that was "Old", typed as "Mine" and
  // stored as "New", both `initial` and `form` end with "New", so the next submit reports "New" as
  // seen. The typed key isn't touched and still counts as unsaved input.
  function go_on_from({ model, endpoint_url, libelle }: Values) {
    const stored = { model: value_text(model), endpoint_url: value_text(endpoint_url), libelle: value_text(libelle) };
    set_initial((former) => ({ ...former, ...stored }));
    change(stored);
    set_conflict(null);
  }

  // The trigger opens an empty form, whereas a draft opens through `restart` during render. A
  // request to close leaves `open` unchanged until `request_close` leads to `onClose`.
  return (
    <Popover.Root open={open} onOpenChange={(is_open) => (is_open ? restart(empty_key_form(), true) : request_close())}>
      <Popover.Trigger asChild>
        <PrimaryAction data-slot="provider-key-add" aria-label={add_key} title={add_key}>
          <Icon.Plus />
        </PrimaryAction>
      </Popover.Trigger>
      <Popover.Content
        align="end"
        aria-label={modification ? t('settings.providers_settings.replace_a_key') : add_key}
        aria-labelledby={undefined}
        className="flex w-[24rem] max-w-(--radix-popover-content-available-width) flex-col overflow-hidden pb-0"
      >
        <Popover.Header>{modification ? t('settings.providers_settings.replace_key') : add_key}</Popover.Header>
        <div
          data-slot="provider-key-scroll"
          className="-mx-3 min-h-0 overflow-y-auto px-3 pb-3"
          onFocusCapture={keep_focused_field_visible}
        >
          <form data-slot="provider-key-panel" className="flex flex-col gap-3" onSubmit={submit}>
            {lock && (
              <InlineAlert tone="warning" slot="provider-key-lock">
                {lock}
              </InlineAlert>
            )}
            <fieldset disabled={lock !== undefined} className="contents">
              <div className="flex flex-col gap-2">
                <SelectField
                  id="cle-fournisseur"
                  label={t('settings.providers_settings.provider')}
                  value={provider}
                  onValueChange={choose_provider}
                  disabled={modification}
                >
                  {PROVIDER_CATALOGUE.map(({ id, label, siege }) => (
                    <CountryItem key={id} value={id} label={label} country={siege} />
                  ))}
                </SelectField>
                <ProviderKeyNotices
                  provider={provider}
                  exists={exists}
                  served={modification ? null : props.dejaServis(provider)}
                  onOpenModels={props.onOuvrirModeles}
                />
              </div>
              <KeyField form={form} onChange={change} />
              <EndpointField form={form} onChange={change} />
              <TextField
                id="cle-libelle"
                label={t('settings.providers_settings.label_optional')}
                placeholder={t('settings.providers_settings.key_example')}
                value={form.libelle}
                onText={(libelle) => change({ libelle })}
              />
              <ModelField
                form={form}
                onChange={change}
                freeEntry={free_entry}
                onFreeEntry={() => set_free_entry(true)}
              />
              <FormChoice
                conflict={conflict}
                mine={form}
                labels={{
                  endpoint_url: t('settings.providers_settings.endpoint'),
                  libelle: t('settings.providers_settings.label_optional'),
                  model: t('settings.providers_settings.default_model_optional'),
                }}
                disabled={pending}
                onKeepStored={go_on_from}
                onKeepMine={({ model: modele, endpoint_url, libelle }) => send({ modele, endpoint_url, libelle })}
              />
              <Button
                type="submit"
                variant="primary"
                size="field"
                className="self-end"
                disabled={!can_submit || conflict !== null}
              >
                {t(pending ? 'settings.providers_settings.saving' : action)}
              </Button>
            </fieldset>
          </form>
        </div>
        {question}
      </Popover.Content>
    </Popover.Root>
  );
}

type FieldProps = { form: ProviderKeyFormState; onChange: (changes: Partial<ProviderKeyFormState>) => void };

/**
 * Leaving this field empty keeps a stored key, so `has_secret` lifts the required mark and changes
 * the placeholder. The `new-password` hint asks the browser not to fill in a saved password.
 */
function KeyField({ form: { provider, api_key, has_secret }, onChange }: FieldProps) {
  const t = useTranslate();
  const is_required = provider_required_fields(provider).api_key;
  return (
    <TextField
      id="cle-api-key"
      type="password"
      autoComplete="new-password"
      label={t(is_required ? 'settings.providers_settings.key' : 'settings.providers_settings.key_optional_private')}
      markRequired={is_required && !has_secret}
      placeholder={t(
        has_secret ? 'settings.providers_settings.keep_existing_key' : 'settings.providers_settings.paste_key',
      )}
      value={api_key}
      onText={(text) => onChange({ api_key: text })}
    />
  );
}

function EndpointField({ form, onChange }: FieldProps) {
  const t = useTranslate();
  const is_required = provider_required_fields(form.provider).endpoint_url;
  const refusal = endpoint_refusal(form);
  // Serves both as the condition for the warning and as its element id. When there is a refusal
  // too, both texts are shown, but `aria-describedby` points to the refusal.
  const warning_id = warns_of_destination(form) ? 'cle-endpoint-responsabilite' : undefined;
  return (
    <TextField
      id="cle-endpoint"
      label={t(is_required ? 'settings.providers_settings.endpoint' : 'settings.providers_settings.endpoint_optional')}
      markRequired={is_required}
      placeholder={find_provider(form.provider)?.api_base ?? EXAMPLE_RERANKER_ADDRESS}
      aria-invalid={refusal !== null}
      aria-describedby={refusal ? 'cle-endpoint-refus' : warning_id}
      value={form.endpoint_url}
      onText={(endpoint_url) => onChange({ endpoint_url })}
    >
      {refusal && (
        <InlineAlert tone="error" slot="provider-endpoint-refus" messageId="cle-endpoint-refus">
          {refusal}
        </InlineAlert>
      )}
      {warning_id && (
        <p id={warning_id} data-slot="provider-endpoint-responsabilite" className="text-small text-text-secondary">
          {t('settings.providers_settings.destination_warning')}
        </p>
      )}
    </TextField>
  );
}

type ModelFieldProps = FieldProps & { freeEntry: boolean; onFreeEntry: () => void };

function ModelField({ form: { provider, model }, onChange, freeEntry, onFreeEntry }: ModelFieldProps) {
  const t = useTranslate();
  const models = provider_models(provider, provider_primary_usage(provider) ?? 'llm');
  const [first] = models;

  // A text field replaces the list in three cases: the provider has no known models, the user
  // asked for free entry, or the current model isn't listed. With models m1 and m2, a stored m3 is
  // shown as text, since the list has no entry for it, while an empty model shows the list.
  if (!first || freeEntry || (model !== '' && !models.some(({ id }) => id === model))) {
    const is_required = provider_required_fields(provider).model;
    return (
      <TextField
        id="cle-modele-libre"
        label={t(
          is_required
            ? 'settings.providers_settings.default_model_required'
            : 'settings.providers_settings.default_model_free_optional',
        )}
        markRequired={is_required}
        // This field has just replaced the select that had the focus.
        autoFocus={freeEntry}
        placeholder={t('settings.providers_settings.model_example')}
        value={model}
        onText={(text) => onChange({ model: text })}
      />
    );
  }

  // "Other" also clears the model, so the text field opens empty. An empty model is shown again as
  // the "none" entry through `model || NO_MODEL_OPTION`.
  function choose(value: string) {
    if (value === OTHER_MODEL_OPTION) onFreeEntry();
    onChange({ model: value === OTHER_MODEL_OPTION || value === NO_MODEL_OPTION ? '' : value });
  }
  return (
    <SelectField
      id="cle-modele"
      label={t('settings.providers_settings.default_model_optional')}
      value={model || NO_MODEL_OPTION}
      onValueChange={choose}
    >
      <Select.Item value={NO_MODEL_OPTION}>
        {provider === 'mistral'
          ? t('settings.providers_settings.no_model_platform')
          : t('settings.providers_settings.no_model_first', { modele: first.id })}
      </Select.Item>
      {models.map(({ id, editeur }) => (
        <CountryItem key={id} value={id} label={id} country={editeur} />
      ))}
      <Select.Item value={OTHER_MODEL_OPTION}>{t('settings.providers_settings.other_model')}</Select.Item>
    </SelectField>
  );
}

type TextFieldProps = ComponentProps<'input'> & {
  label: string;
  markRequired?: boolean;
  onText: (text: string) => void;
};

/** `children` are shown under the input. */
function TextField({ label, markRequired, onText, children, ...input }: TextFieldProps) {
  // The order of the props matters: `autoComplete` and `spellCheck` come before the spread, so a
  // caller can override them, as the key field does, while `onChange` comes after it, so that
  // `onText` is what receives the typing. The label finds its input through `id`, which a caller
  // has to pass.
  return (
    <div className="flex flex-col gap-1">
      <Label.Root htmlFor={input.id} required={markRequired}>
        {label}
      </Label.Root>
      <Input autoComplete="off" spellCheck={false} {...input} onChange={(event) => onText(event.target.value)} />
      {children}
    </div>
  );
}

type SelectFieldProps = ComponentProps<typeof Select.Root> & { id: string; label: string; children: ReactNode };

/**
 * `id` goes to the trigger, the element that takes the focus, and the label gets an id derived
 * from it: "cle-modele" gives "cle-modele-label". The other props go to the select's root.
 */
function SelectField({ id, label, children, ...select }: SelectFieldProps) {
  return (
    <div className="flex flex-col gap-1">
      <Label.Root id={`${id}-label`} htmlFor={id}>
        {label}
      </Label.Root>
      <Select.Root {...select}>
        <Select.Trigger id={id} aria-labelledby={`${id}-label`} className="w-full">
          <Select.Value />
          <Icon.ChevronDown className="size-3.5 text-text-secondary" />
        </Select.Trigger>
        <Select.Content>{children}</Select.Content>
      </Select.Root>
    </div>
  );
}

/**
 * `textValue` gives the item its plain label, leaving the country badge out of the text.
 */
function CountryItem({ value, label, country }: { value: string; label: string; country: string }) {
  return (
    <Select.Item value={value} textValue={label}>
      <span className="inline-flex items-center gap-2">
        {label} <CountryBadge code={country} />
      </span>
    </Select.Item>
  );
}
