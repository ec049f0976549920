/*
 * Holds the latest outcome of a panel's actions and draws it as a toast. The panel calls `report`
 * after an action, the notice state changes, and the next render returns the toast to place in the
 * tree.
 */
import type { ReactNode } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast, type ToastTone } from '#renderer/ui/toast.tsx';

export type Outcome = { tone: ToastTone; title: MessageDescriptor; description?: string | MessageDescriptor };

/** The one toast of a panel; each outcome replaces the last. Render `toast` anywhere. */
export function useOutcomeToast(): { report: (outcome: Outcome | null) => void; toast: ReactNode } {
  const { notice, show, toastProps } = useNotice<Outcome>();
  // Both returns hand out the same `show`, so `report` works whether or not a toast is up; null is
  // accepted too.
  if (!notice) return { report: show, toast: null };
  // `title` and `description` are read only after the null check above.
  const { tone, title, description } = notice.value;
  const toast = (
    <Toast.Root {...toastProps} type="foreground" tone={tone}>
      <Toast.Title>
        <Message value={title} />
      </Toast.Title>
      {description && (
        <Toast.Description className={tone === 'error' ? 'text-(--badge-text-error)' : undefined}>
          <Message value={description} />
        </Toast.Description>
      )}
    </Toast.Root>
  );
  return { report: show, toast };
}
