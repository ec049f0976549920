import { type RefObject, useEffect, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';

/** Takes what is typed until the editor is there: on a slow line that may be a whole sentence. */
export function EarlyField({ ref }: { ref: RefObject<HTMLTextAreaElement | null> }) {
  const t = useTranslate();
  const [is_empty, set_empty] = useState(true);
  useUnsavedInput(!is_empty);
  useEffect(() => ref.current?.focus({ preventScroll: true }), [ref]);
  return (
    <textarea
      ref={ref}
      data-slot="early-field"
      aria-label={t('core.editor.preparing')}
      onChange={(event) => set_empty(event.target.value === '')}
      onCompositionStart={({ currentTarget }) => currentTarget.setAttribute('data-composing', '')}
      onCompositionEnd={({ currentTarget }) => currentTarget.removeAttribute('data-composing')}
      className={
        is_empty
          ? 'sr-only'
          : 'field-sizing-content w-full resize-none bg-transparent font-serif text-reading leading-reading outline-none'
      }
    />
  );
}
