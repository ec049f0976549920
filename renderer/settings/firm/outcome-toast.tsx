/*
 * Turns the result of an action into a toast. `success` and `failure` build an `Outcome` from a
 * title key plus either a message key or an error, and `OutcomeToast` translates it when it
 * renders. The `failed` flag then picks the tone.
 */
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { describe_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import type { NoticeState } from '#renderer/ui/notices.tsx';
import { Toast } from '#renderer/ui/toast.tsx';

export type Outcome = { title: TextKey; description: string | MessageDescriptor; failed: boolean };

export const success = (title: TextKey, description: TextKey): Outcome => ({
  title,
  description: describe_message(description),
  failed: false,
});
export const failure = (title: TextKey, error: Error): Outcome => ({
  title,
  description: error_user_message(error),
  failed: true,
});

/** Reports how the latest action of a page ended. */
export function OutcomeToast({ notice, toastProps }: NoticeState<Outcome>) {
  const t = useTranslate();
  const resolve_message = useResolveMessage();
  // Both hooks run above this return because React needs the same hooks in the same order on every
  // render, with or without a notice.
  if (!notice) return null;
  // The description may be ready text or a descriptor, so it goes through `resolve_message`, while
  // the title is a plain key for `t`.
  const { title, description, failed } = notice.value;
  return (
    <Toast.Root {...toastProps} type="foreground" tone={failed ? 'error' : 'success'}>
      <Toast.Title>{t(title)}</Toast.Title>
      <Toast.Description>{resolve_message(description)}</Toast.Description>
      <Toast.Close asChild>
        <Button variant="icon" aria-label={t('core.common.close')}>
          <Icon.X />
        </Button>
      </Toast.Close>
    </Toast.Root>
  );
}
