import { type ReactNode, useId } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { Message } from '#renderer/i18n/message.tsx';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';

/** A confirmation stays open after a failure and covers the page's error block, so it repeats the failure. */
export function ConfirmationFailure({ message, error }: { message: TextKey; error: Error }) {
  const t = useTranslate();
  return (
    <InlineAlert tone="error" slot="tag-confirmation-error" title={t(message)}>
      <Message value={error_user_message(error)} />
    </InlineAlert>
  );
}

type RetainChoiceProps = { checked: boolean; onChange: (checked: boolean) => void; children: ReactNode };

/** Whether a merge keeps the absorbed label as an equivalence. */
export function RetainChoice({ checked, onChange, children }: RetainChoiceProps) {
  const id = useId();
  return (
    <div className="flex items-center gap-2">
      <Checkbox.Root id={id} checked={checked} onCheckedChange={(next) => onChange(next === true)} />
      <Label.Root htmlFor={id} className="min-w-0 wrap-anywhere">
        {children}
      </Label.Root>
    </div>
  );
}
