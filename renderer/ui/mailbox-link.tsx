import { useTranslate } from '#renderer/i18n/use-translate.ts';

/** The sentence that leads to the mail box of a back end that keeps its e-mails on the machine. */
export function MailboxLink({ address }: { address: string }) {
  const t = useTranslate();
  return (
    <>
      {t('app.auth.verify_code.mail_stays_here')}{' '}
      <a
        href={address}
        target="_blank"
        rel="noreferrer"
        className="whitespace-nowrap rounded-sm text-accent underline hover:text-accent-hover"
      >
        {t('app.auth.verify_code.open_mailbox')}
      </a>
    </>
  );
}
