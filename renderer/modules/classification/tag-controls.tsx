import { type ReactNode, useId } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Toast, type ToastRootProps } from '#renderer/ui/toast.tsx';
import { failure_text } from './tag-merge-texts.ts';

type FailureProps = { message: TextKey; error: Error | null; retry?: () => unknown };

/** Draws nothing without an error. */
export function FailureBlock({ message, error, retry }: FailureProps) {
  const t = useTranslate();
  return error && <ErrorState message={t(message)} detail={failure_text(error)} retry={retry} />;
}

/** A confirmation stays open after a failure and covers the page's error block, so it repeats the failure. */
export function ConfirmationFailure({ message, error }: { message: TextKey; error: Error }) {
  const t = useTranslate();
  return (
    <InlineAlert tone="error" slot="tag-confirmation-error" title={t(message)}>
      {failure_text(error)}
    </InlineAlert>
  );
}

type TagToastProps = Omit<ToastRootProps, 'title'> & { title?: string; description?: string | null };

export function TagToast({ title, description, tone = 'success', ...root }: TagToastProps) {
  const t = useTranslate();
  return (
    <Toast.Root tone={tone} role="status" {...root}>
      <Toast.Title>{title}</Toast.Title>
      {description && <Toast.Description>{description}</Toast.Description>}
      <Toast.Close asChild>
        <Button variant="icon" aria-label={t('core.common.close')}>
          <Icon.X />
        </Button>
      </Toast.Close>
    </Toast.Root>
  );
}

type RowActionProps = { glyph: GlyphComponent; label: string; tooltip: string; disabled?: boolean; onClick(): void };

export function RowAction({ glyph: Glyph, label, ...button }: RowActionProps) {
  return (
    <Button variant="icon" aria-label={label} className={icon_button_classes({ row: true })} {...button}>
      <Glyph />
    </Button>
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
