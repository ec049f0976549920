import { useEffect, useState } from 'react';
import { read_mailbox_address } from '#renderer/app/backend/auth.ts';
import { MailboxLink } from '#renderer/ui/mailbox-link.tsx';

/** Says where the code is when the back end keeps its e-mails on the machine. Shows nothing when it sends them out. */
export function MailboxNotice() {
  const address = useMailboxAddress();
  if (!address) return null;
  return (
    <p data-slot="verify-code-mailbox" className="text-center text-small text-text-secondary">
      <MailboxLink address={address} />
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
