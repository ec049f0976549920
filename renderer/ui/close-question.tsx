import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from './destructive-confirm-dialog.tsx';
import { is_creation_unanswered_since, read_lists_again } from './unanswered-creations.ts';
import { useUnsavedInput } from './unsaved-input.ts';

export type CloseQuestionTexts = { title: string; description: string; keep: string; discard: string };

const UNSAVED = {
  title: 'core.unsaved_input.title',
  description: 'core.unsaved_input.description',
  discard: 'core.unsaved_input.discard',
} as const;
/** What was sent may have been created. */
const UNANSWERED = {
  title: 'core.unsaved_input.unanswered_title',
  description: 'core.unsaved_input.unanswered_description',
  discard: 'core.unsaved_input.unanswered_discard',
} as const;

type CloseQuestionOptions = {
  /** Closing would lose something that the user has entered. */
  has_input: boolean;
  /** The form is being saved: it cannot be dismissed meanwhile, since the save may fail and would close the next one. */
  busy?: boolean;
  /** The form is being saved, and can be dismissed all the same. */
  is_sending?: boolean;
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
export function useCloseQuestion({ has_input, busy = false, is_sending, onClose, texts }: CloseQuestionOptions): {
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

  const is_blank = !holds && !is_sending;
  const filled_since = useRef(performance.now());
  useEffect(() => {
    if (is_blank) filled_since.current = performance.now();
  }, [is_blank]);
  const is_unanswered = asks && is_creation_unanswered_since(filled_since.current);

  function discard() {
    set_asks(false);
    onClose();
    // The back end may have finished only since the lists were last read.
    if (is_unanswered) read_lists_again();
  }
  function request_close() {
    if (busy) return;
    if (has_input) set_asks(true);
    else onClose();
  }
  const words = is_unanswered ? UNANSWERED : UNSAVED;
  return {
    request_close,
    question: (
      <DestructiveConfirmDialog
        open={asks}
        onOpenChange={set_asks}
        title={texts?.title ?? t(words.title)}
        description={texts?.description ?? t(words.description)}
        cancelLabel={texts?.keep ?? t('core.unsaved_input.keep')}
        confirmLabel={texts?.discard ?? t(words.discard)}
        confirmVariant="primary"
        confirmIcon={null}
        onConfirm={discard}
      />
    ),
  };
}
