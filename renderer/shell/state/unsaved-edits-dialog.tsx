import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';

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
