import { Label as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { merge_classes } from './merge-classes.ts';

export type LabelProps = ComponentProps<typeof Primitive.Root> & {
  /** Adds the mark of a required field. */
  required?: boolean;
  /** Kept for assistive technology only. */
  visuallyHidden?: boolean;
};

/** Names the form control whose id is `htmlFor`. */
export const Label = { Root };

function Root({ required = false, visuallyHidden = false, className, children, ...attributes }: LabelProps) {
  const t = useTranslate();
  return (
    <Primitive.Root
      data-slot="label"
      className={merge_classes('font-medium text-small text-text-primary', visuallyHidden && 'sr-only', className)}
      {...attributes}
    >
      {children}
      {required && (
        <span data-slot="required" className="font-normal text-text-secondary">
          {' '}
          {t('ui.label.required')}
        </span>
      )}
    </Primitive.Root>
  );
}
