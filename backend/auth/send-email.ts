import type { Backend } from '../http/backend.ts';
import { send_by_smtp } from '../mail/smtp.ts';
import { type NewEmail, store_email } from './mailbox.ts';

/** "sent": an SMTP server accepted it. "kept": it is in the mail box of this machine. */
export type Delivery = 'sent' | 'kept' | 'failed';

/** Delivers an e-mail. Call it after the transaction that made its code or link valid has committed. */
export async function send_email(backend: Backend, email: NewEmail): Promise<Delivery> {
  if (!backend.network) {
    store_email(backend, email);
    return 'kept';
  }
  const { to, subject, code, link } = email;
  const text = [email.text, code, link].filter((part) => part !== undefined).join('\n\n');
  return (await send_by_smtp(backend.network.smtp, { to, subject, text })) ? 'sent' : 'failed';
}
