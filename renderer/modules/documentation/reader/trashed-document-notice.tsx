import { Message } from '#renderer/i18n/message.tsx';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';

/** Above the text of a document that is in the trash. */
export function TrashedDocumentNotice() {
  const t = useTranslate();
  const trash = <strong className="font-semibold">{t('documentation.document_view.trash_word')}</strong>;
  return (
    <InlineAlert tone="warning" slot="trash-notice" className="m-2 shrink-0">
      <Message value={describe_message('documentation.document_view.trash_notice')} parametres={{ trash }} />
    </InlineAlert>
  );
}
