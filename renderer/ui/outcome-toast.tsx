/*
 * Turns the end of an action into a toast. `success` and `failure` build an outcome, `report`
 * stores it as the current notice, and the toast is drawn from that notice until it is closed or
 * replaced. An outcome that asks for a new sign-in carries a flag, which adds a button and lifts
 * the time limit.
 */
import type { ReactNode } from 'react';
import { asks_sign_in, error_user_message } from '#renderer/app/errors/capability-error.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { type NoticeState, useNotice } from './notices.tsx';
import { SignInAgainButton } from './sign-in-again.tsx';
import { Toast, ToastCloseButton, type ToastTone } from './toast.tsx';

/** How an action ended. */
export type Outcome = {
  tone: ToastTone;
  title: string | MessageDescriptor;
  /**
   * The sign-in button is drawn inside the description, so `asks_sign_in` needs one to show it.
   */
  description?: string | MessageDescriptor;
  /** A new sign-in lifts the refusal: the toast offers it, and stays. */
  asks_sign_in?: true;
};

export const success = (title: TextKey, description: TextKey | MessageDescriptor): Outcome => ({
  tone: 'success',
  title: describe_message(title),
  description: typeof description === 'string' ? describe_message(description) : description,
});

/**
 * Spreading false adds nothing, so the flag is either true or absent.
 */
export const failure = (title: TextKey, error: Error): Outcome => ({
  tone: 'error',
  title: describe_message(title),
  description: error_user_message(error),
  ...(asks_sign_in(error) && { asks_sign_in: true }),
});

/** Reports how the latest action of a screen ended. */
export function OutcomeToast({ notice, toastProps, duration }: NoticeState<Outcome> & { duration?: number }) {
  const t = useTranslate();
  if (!notice) return null;
  // Here `asks_sign_in` is the outcome's flag and hides the imported function of that name.
  const { tone, title, description, asks_sign_in } = notice.value;
  // The flag overrides the caller's duration, so that the offer does not time out.
  const shown_for = asks_sign_in ? Number.POSITIVE_INFINITY : duration;
  return (
    <Toast.Root {...toastProps} type="foreground" tone={tone} duration={shown_for}>
      <Toast.Title>
        <Message value={title} />
      </Toast.Title>
      {description && (
        <Toast.Description className={tone === 'error' ? 'text-(--badge-text-error)' : undefined}>
          <Message value={description} />
          {asks_sign_in && (
            <Toast.Action asChild altText={t('app.auth.login.submit')}>
              <SignInAgainButton size="sm" className="mt-2 flex" />
            </Toast.Action>
          )}
        </Toast.Description>
      )}
      <ToastCloseButton />
    </Toast.Root>
  );
}

/** The one toast of a screen: each outcome replaces the last. `report` keeps its identity; render `toast` anywhere. */
export function useOutcomeToast(): { report: (outcome: Outcome | null) => void; toast: ReactNode } {
  // `show` is memoised without dependencies, so `report` can stand in an effect's dependency list;
  // passing null removes the toast.
  const state = useNotice<Outcome>();
  return { report: state.show, toast: <OutcomeToast {...state} /> };
}
