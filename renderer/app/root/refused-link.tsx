import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Toast, ToastCloseButton } from '#renderer/ui/toast.tsx';

/** Why the link that opened the page doesn't work, on the sign-in card. */
export function RefusedLinkAlert({ reason }: { reason: TextKey }) {
  const t = useTranslate();
  return (
    <InlineAlert tone="warning" slot="refused-link">
      {t(reason)}
    </InlineAlert>
  );
}

/** The same for someone who is signed in. */
export function RefusedLinkToast({ reason, onClose }: { reason: TextKey; onClose: () => void }) {
  const t = useTranslate();
  return (
    <Toast.Root
      tone="warning"
      duration={Number.POSITIVE_INFINITY}
      onOpenChange={(open) => !open && onClose()}
      data-slot="refused-link"
    >
      <Toast.Title>{t(reason)}</Toast.Title>
      <ToastCloseButton />
    </Toast.Root>
  );
}
