import type { ReactNode } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { type NoticeState, useNotice } from './notices.tsx';
import { Toast, ToastCloseButton, type ToastTone } from './toast.tsx';

/** How an action ended. */
export type Outcome = { tone: ToastTone; title: string | MessageDescriptor; description?: string | MessageDescriptor };

export const success = (title: TextKey, description: TextKey | MessageDescriptor): Outcome => ({
  tone: 'success',
  title: describe_message(title),
  description: typeof description === 'string' ? describe_message(description) : description,
});

export const failure = (title: TextKey, error: Error): Outcome => ({
  tone: 'error',
  title: describe_message(title),
  description: error_user_message(error),
});

/** Reports how the latest action of a screen ended. */
export function OutcomeToast({ notice, toastProps, duration }: NoticeState<Outcome> & { duration?: number }) {
  if (!notice) return null;
  const { tone, title, description } = notice.value;
  return (
    <Toast.Root {...toastProps} type="foreground" tone={tone} duration={duration}>
      <Toast.Title>
        <Message value={title} />
      </Toast.Title>
      {description && (
        <Toast.Description className={tone === 'error' ? 'text-(--badge-text-error)' : undefined}>
          <Message value={description} />
        </Toast.Description>
      )}
      <ToastCloseButton />
    </Toast.Root>
  );
}

/** The one toast of a screen: each outcome replaces the last. `report` keeps its identity; render `toast` anywhere. */
export function useOutcomeToast(): { report: (outcome: Outcome | null) => void; toast: ReactNode } {
  const state = useNotice<Outcome>();
  return { report: state.show, toast: <OutcomeToast {...state} /> };
}
