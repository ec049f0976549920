import type { Backend } from '../http/backend.ts';
import { send_by_smtp } from '../mail/smtp.ts';
import { type NewLetter, send_letter } from './mailbox.ts';

/** "sent": an SMTP server accepted it. "kept": it is in the mail box of this machine. */
export type Delivery = 'sent' | 'kept' | 'failed';

/** Delivers an e-mail. Call it after the transaction that made its code or link valid has committed. */
export async function deliver_letter(backend: Backend, letter: NewLetter): Promise<Delivery> {
  if (!backend.network) {
    send_letter(backend, letter);
    return 'kept';
  }
  const { to, subject, code, link } = letter;
  const text = [letter.text, code, link].filter((part) => part !== undefined).join('\n\n');
  return (await send_by_smtp(backend.network.smtp, { to, subject, text })) ? 'sent' : 'failed';
}
