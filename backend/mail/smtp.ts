import { error_code } from '../database/engine.ts';

export type SmtpSettings = {
  host: string;
  port: number;
  /** True: TLS from the first byte. False: STARTTLS, without which nothing is sent. */
  secure: boolean;
  auth?: { user: string; pass: string };
  from: string;
};

export type Email = { to: string; subject: string; text: string };

/** Somebody is waiting for the response meanwhile. */
const TIMEOUT_MS = 10_000;

/** For the administrator who reads the log, by nodemailer's error codes. */
const FAILURES: Readonly<Record<string, string>> = {
  EAUTH: 'l’identifiant ou le mot de passe est refusé',
  EENVELOPE: 'l’expéditeur ou le destinataire est refusé',
  EMESSAGE: 'le message est refusé',
  ETLS: 'le serveur n’offre pas de connexion chiffrée',
  ESOCKET: 'le serveur est injoignable, ou son certificat n’est pas reconnu',
};

/**
 * Returns true once the SMTP server has accepted the e-mail. A failure is logged without the server's own words, which
 * could repeat the password. Never call it inside a transaction.
 */
export async function send_by_smtp({ from, ...server }: SmtpSettings, { to, subject, text }: Email): Promise<boolean> {
  const { createTransport } = await import('nodemailer');
  const transport = createTransport({
    ...server,
    requireTLS: true,
    dnsTimeout: TIMEOUT_MS,
    connectionTimeout: TIMEOUT_MS,
    greetingTimeout: TIMEOUT_MS,
    socketTimeout: TIMEOUT_MS,
  });
  try {
    // As a string, an address with a comma in it would be read as several recipients.
    await transport.sendMail({ from, to: { name: '', address: to }, subject, text });
    return true;
  } catch (error) {
    const code = error_code(error);
    const reason = FAILURES[code] ?? 'le serveur ne répond pas';
    console.error(`Un e-mail n’a pas pu partir par ${server.host}:${server.port} : ${reason} (${code}).`);
    return false;
  } finally {
    transport.close();
  }
}
