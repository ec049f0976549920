import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { useNotifications } from './notification-provider.tsx';
import type { OperationRow } from './operation-rows.ts';

const ROW_BUTTON_CLASSES = icon_button_classes({ row: true, row_hit: true });

type OpenOperationButtonProps = {
  row: Pick<OperationRow, 'document_id' | 'title' | 'objet'>;
  onBeforeOpen?: () => void;
};

/** The row action of a run; nothing when its document no longer exists. */
export function OpenOperationButton({ row, onBeforeOpen }: OpenOperationButtonProps) {
  const t = useTranslate();
  const { openOperation } = useNotifications();
  if (!row.document_id) return null;
  return (
    <Button
      variant="icon"
      data-slot="open-operation"
      className={ROW_BUTTON_CLASSES}
      aria-label={t('core.notification_center.open_object', { object: row.objet })}
      tooltip={t('core.notification_center.open_document')}
      onClick={() => {
        onBeforeOpen?.();
        openOperation(row.document_id, row.title);
      }}
    >
      <Icon.ExternalLink />
    </Button>
  );
}
