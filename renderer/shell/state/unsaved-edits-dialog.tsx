/*
 * Guards an action that would lose unsaved input. `leave` runs the action at once when nothing is
 * unsaved; otherwise it holds the action in state, which opens the dialog, and only the discard
 * choice runs it.
 */
import { type ReactNode, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { give_up_input, has_unsaved_work } from '#renderer/ui/unsaved-input.ts';

type UnsavedEditsDialogProps = { open: boolean; onKeep: () => void; onDiscard: () => void };

export function UnsavedEditsDialog({ open, onKeep, onDiscard }: UnsavedEditsDialogProps) {
  const t = useTranslate();
  return (
    <DestructiveConfirmDialog
      open={open}
      onOpenChange={onKeep}
      title={t('core.unsaved_edits.title')}
      description={t('core.unsaved_edits.description')}
      cancelLabel={t('core.unsaved_edits.keep')}
      confirmLabel={t('core.unsaved_edits.discard')}
      confirmIcon={null}
      onConfirm={onDiscard}
    />
  );
}

/** For the buttons that end everything in this window. `leave` asks first if something isn't saved; render `question`. */
export function useLeaveQuestion(): { leave: (action: () => void) => void; question: ReactNode } {
  // Wrapped in an object, because a state setter that is given a bare function calls it as an
  // updater instead of storing it.
  const [held, set_held] = useState<{ action: () => void } | null>(null);
  // `held` still names this render's action after the reset, so it can run last, once the input is
  // given up.
  function discard() {
    set_held(null);
    give_up_input();
    held?.action();
  }
  return {
    leave: (action) => (has_unsaved_work() ? set_held({ action }) : action()),
    question: <UnsavedEditsDialog open={held !== null} onKeep={() => set_held(null)} onDiscard={discard} />,
  };
}
