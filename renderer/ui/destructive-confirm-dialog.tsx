import { type ComponentProps, memo, type ReactNode, useId, useRef, useState } from 'react';
import { as_typed } from '#contract/kit/letter-forms.ts';
import { is_visible } from '#contract/kit/text-limits.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from './button.tsx';
import { Dialog } from './dialog.tsx';
import { Icon } from './icons/icon.tsx';
import { has_renderable_content } from './renderable-content.ts';

const PHRASE_FIELD_ID = 'destructive-confirm-phrase';

export type DestructiveConfirmDialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: ReactNode;
  description: ReactNode;
  /** A further block under the description: what is affected, a warning. */
  details?: ReactNode;
  confirmLabel: ReactNode;
  /** "Annuler" unless given. */
  cancelLabel?: ReactNode;
  /** The phrase that the user must type; "SUPPRIMER" if it is empty, or nobody could see it. */
  confirmPhrase?: string | null;
  /** The action is running. */
  pending?: boolean;
  /** The action cannot run now. */
  blocked?: boolean;
  /** A further control at the start of the footer. */
  extraAction?: ReactNode;
  /** Defaults to a bin; null for no icon. */
  confirmIcon?: ReactNode;
  confirmVariant?: ComponentProps<typeof Button>['variant'];
  /** The dialog stays open: the caller closes it when the action is done. */
  onConfirm: () => void;
};

const as_seen = (text: string) => as_typed(text.replace(/\p{Default_Ignorable_Code_Point}/gu, ''));

/** A title may hold spaces and signs that don't show, and others that no key gives. */
const is_phrase_typed = (typed: string, phrase: string) =>
  typed === phrase || as_seen(typed) === as_seen(phrase).trim();

/** Asks before an action that is irreversible or heavy. */
export function DestructiveConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  details,
  confirmLabel,
  cancelLabel,
  confirmPhrase,
  pending = false,
  blocked = false,
  extraAction,
  confirmIcon = <Icon.Trash className="size-4" />,
  confirmVariant = 'destructive',
  onConfirm,
}: DestructiveConfirmDialogProps) {
  const t = useTranslate();
  const description_id = useId();
  const details_id = useId();
  const phrase_field = useRef<HTMLInputElement>(null);
  const cancel_button = useRef<HTMLButtonElement>(null);

  const [typed, set_typed] = useState('');
  const [was_open, set_was_open] = useState(open);
  if (open !== was_open) {
    set_was_open(open);
    if (!open) set_typed('');
  }

  const asked_phrase = confirmPhrase ?? undefined;
  const phrase =
    asked_phrase === undefined || is_visible(asked_phrase)
      ? asked_phrase
      : t('core.destructive_confirm.fallback_phrase');
  const confirmable = (phrase === undefined || is_phrase_typed(typed, phrase)) && !pending && !blocked;
  const has_details = has_renderable_content(details);

  function focus_safe_place(event: Event) {
    const place = phrase_field.current ?? cancel_button.current;
    if (!place || place.matches(':disabled')) return;
    event.preventDefault();
    place.focus();
  }

  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Content
        data-slot="destructive-confirm"
        aria-describedby={has_details ? `${description_id} ${details_id}` : description_id}
        onOpenAutoFocus={focus_safe_place}
      >
        <StillWhileClosing open={open}>
          <Dialog.Title>{title}</Dialog.Title>
          <Dialog.Description id={description_id} className={has_details ? 'mb-3' : 'mb-4'}>
            {description}
          </Dialog.Description>
          {has_details && (
            <div
              id={details_id}
              data-slot="destructive-confirm-details"
              className="mb-4 flex flex-col gap-2 text-small text-text-secondary"
            >
              {details}
            </div>
          )}
          {phrase !== undefined && (
            <div className="mb-4 flex flex-col gap-2">
              <label htmlFor={PHRASE_FIELD_ID} className="text-small text-text-secondary">
                <Message
                  value={describe_message('core.destructive_confirm.type_to_confirm')}
                  parametres={{ phrase: <span className="font-semibold text-text-primary">{phrase}</span> }}
                />
              </label>
              <input
                ref={phrase_field}
                id={PHRASE_FIELD_ID}
                type="text"
                autoComplete="off"
                spellCheck={false}
                value={typed}
                onChange={(event) => set_typed(event.target.value)}
                className="w-full rounded-sm border border-border-strong bg-surface-raised px-3 py-2 text-body text-text-primary focus:outline-none focus:ring-2 focus:ring-error/40"
              />
            </div>
          )}
          <div className="flex flex-wrap items-center justify-end gap-2">
            {extraAction && (
              <div data-slot="destructive-confirm-extra" className="me-auto min-w-0">
                {extraAction}
              </div>
            )}
            <Dialog.Close asChild>
              <Button ref={cancel_button} variant="secondary" size="sm" disabled={pending}>
                {cancelLabel ?? t('core.common.cancel')}
              </Button>
            </Dialog.Close>
            <Button
              data-slot="destructive-confirm-action"
              variant={confirmVariant}
              size="sm"
              disabled={!confirmable}
              onClick={onConfirm}
            >
              {confirmIcon}
              {pending ? '…' : confirmLabel}
            </Button>
          </div>
        </StillWhileClosing>
      </Dialog.Content>
    </Dialog.Root>
  );
}

/** Callers clear their texts on close, so keep the last content until the dialog has faded out. */
const StillWhileClosing = memo(
  function StillWhileClosing({ children }: { open: boolean; children: ReactNode }) {
    return children;
  },
  (_, next) => !next.open,
);
