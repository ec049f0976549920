import { useTranslate } from '#renderer/i18n/use-translate.ts';

function DocumentPurgeNotice() {
  const t = useTranslate();
  return (
    <>
      <p>{t('core.document_deletion.purge_indexed')}</p>
      <p>{t('core.document_deletion.purge_answers')}</p>
    </>
  );
}

/** Added to the confirmation of a document's permanent deletion. */
export const DOCUMENT_PURGE_NOTICE = <DocumentPurgeNotice />;
