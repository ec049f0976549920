import { useEffect, useState } from 'react';
import { read_mailbox_address } from '#renderer/app/backend/auth.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';

/** Says where the code is when the back end keeps its e-mails on the machine. Shows nothing when it sends them out. */
export function MailboxNotice() {
  const t = useTranslate();
  const address = useMailboxAddress();
  if (!address) return null;
  return (
    <p data-slot="verify-code-mailbox" className="text-center text-small text-text-secondary">
      {t('app.auth.verify_code.mail_stays_here')}{' '}
      <a
        href={address}
        target="_blank"
        rel="noreferrer"
        className="whitespace-nowrap rounded-sm text-accent underline hover:text-accent-hover"
      >
        {t('app.auth.verify_code.open_mailbox')}
      </a>
    </p>
  );
}

/** The sign-in cards render outside the query cache, which belongs to a signed-in user. */
function useMailboxAddress(): string | null {
  const [address, set_address] = useState<string | null>(null);
  useEffect(() => {
    // If the server doesn't answer, the card says so when the code is sent.
    read_mailbox_address().then(set_address, () => set_address(null));
  }, []);
  return address;
}
