import { useTranslate } from '#renderer/i18n/use-translate.ts';

export function DocumentTrashNotice() {
  const t = useTranslate();
  return (
    <>
      <p>{t('core.document_deletion.trash_indexed')}</p>
      <p>{t('core.document_deletion.trash_restore')}</p>
    </>
  );
}

/** Added to the confirmation of a move to the trash. */
export const DOCUMENT_TRASH_NOTICE = <DocumentTrashNotice />;
