/*
 * Shows a failed action as an error toast, using the sentence that object_action_error_text picks
 * for the error. When the user's change was rolled back, the title says so and the sentence moves
 * below it; otherwise the sentence is the title.
 */
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { NoticeToastProps } from '#renderer/ui/notices.tsx';
import { Toast, ToastCloseButton } from '#renderer/ui/toast.tsx';
import { object_action_error_text } from './object-action-errors.ts';

export type ObjectActionFailure = {
  error: CapabilityErrorInfo;
  /** The user's change was rolled back. */
  restored: boolean;
};

export type ObjectActionToastProps = ObjectActionFailure & { toast_props: NoticeToastProps; data_slot: string };

export function ObjectActionToast({ error, restored, toast_props, data_slot }: ObjectActionToastProps) {
  const t = useTranslate();
  // error.message isn't drawn directly, since for a generic code it may be a raw technical text.
  const text = object_action_error_text(error);
  return (
    <Toast.Root {...toast_props} type="foreground" tone="error" data-slot={data_slot}>
      <Toast.Title>{restored ? t('core.entity_actions.menu_restored') : text}</Toast.Title>
      {restored && <Toast.Description>{text}</Toast.Description>}
      <ToastCloseButton />
    </Toast.Root>
  );
}
