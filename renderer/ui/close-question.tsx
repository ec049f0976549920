import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from './destructive-confirm-dialog.tsx';
import { useUnsavedInput } from './unsaved-input.ts';

export type CloseQuestionTexts = { title: string; description: string; keep: string; discard: string };

type CloseQuestionOptions = {
  /** Closing would lose something that the user has entered. */
  has_input: boolean;
  /** The form is being saved: it cannot be dismissed meanwhile, since the save may fail and would close the next one. */
  busy?: boolean;
  onClose: () => void;
  /** In place of the usual words. */
  texts?: CloseQuestionTexts;
};

/**
 * The forms with input in a screen that can be closed or changed around them. While there is one, the screen does
 * neither: the same press is outside of the form, which then asks.
 */
export const FormsWithInputContext = createContext(new Set<object>());

/**
 * For a dialog or popover that holds a form. Every way to close it goes through `request_close`, which asks first when
 * something would be lost. `question` belongs inside the overlay's content: a press in it is then no press outside.
 */
export function useCloseQuestion({ has_input, busy = false, onClose, texts }: CloseQuestionOptions): {
  request_close: () => void;
  question: ReactNode;
} {
  const t = useTranslate();
  const [asks, set_asks] = useState(false);
  // What it asked about is being saved or gone. Left open, it would come back with the next form.
  if (asks && (busy || !has_input)) set_asks(false);
  const forms = useContext(FormsWithInputContext);
  const holds = has_input || busy;
  useUnsavedInput(holds);
  useEffect(() => {
    if (!holds) return;
    const form = {};
    forms.add(form);
    return () => void forms.delete(form);
  }, [holds, forms]);

  function discard() {
    set_asks(false);
    onClose();
  }
  function request_close() {
    if (busy) return;
    if (has_input) set_asks(true);
    else onClose();
  }
  return {
    request_close,
    question: (
      <DestructiveConfirmDialog
        open={asks}
        onOpenChange={set_asks}
        title={texts?.title ?? t('core.unsaved_input.title')}
        description={texts?.description ?? t('core.unsaved_input.description')}
        cancelLabel={texts?.keep ?? t('core.unsaved_input.keep')}
        confirmLabel={texts?.discard ?? t('core.unsaved_input.discard')}
        confirmVariant="primary"
        confirmIcon={null}
        onConfirm={discard}
      />
    ),
  };
}
