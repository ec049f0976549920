import { StartError } from './database/start-error.ts';
import type { Network } from './http/backend.ts';
import { private_hosts } from './http/outgoing-guard.ts';
import type { SmtpSettings } from './mail/smtp.ts';
import type { BackendOptions } from './open-backend.ts';

type Environment = Record<string, string | undefined>;

export type Settings = BackendOptions & { wants_demonstration: boolean };

export const DEFAULT_PORT = 54321;
const SMTP_PORTS: Readonly<Record<string, number>> = { 'smtp:': 587, 'smtps:': 465 };
/** "zelu@cabinet.fr" or "Cabinet <zelu@cabinet.fr>" */
const SENDER = /^(?:[^@\s<>]+@[^@\s<>]+|[^<>\r\n]*<[^@\s<>]+@[^@\s<>]+>)$/;

/** Reads the settings, or throws a `StartError`. No message repeats a URL, since it may hold a password. */
export function read_settings(environment: Environment): Settings {
  const data_folder = environment['ZELU_DATA'];
  if (!data_folder) throw new StartError('Indiquez dans ZELU_DATA le dossier des données.');
  const port = Number(environment['ZELU_PORT'] || DEFAULT_PORT);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new StartError('ZELU_PORT n’est pas un numéro de port.');
  }
  if (!private_hosts(environment).every(is_host)) {
    throw new StartError(
      'ZELU_PRIVATE_HOSTS doit nommer des machines et leur port, séparés par des virgules, sans http:// ni chemin : reranker.cabinet.lan:8080.',
    );
  }
  const database_url = environment['ZELU_DATABASE_URL'] || undefined;
  const network = read_network(environment);
  // On a server the demonstration would take the place of the first firm: it has to be asked for with "0".
  const without_demonstration = environment['ZELU_SANS_DEMONSTRATION'] || (database_url ? '1' : '0');
  return { data_folder, port, database_url, network, wants_demonstration: !network && without_demonstration !== '1' };
}

/** Whether calls could ever go to such a name: it is compared with the host of their address. */
function is_host(name: string): boolean {
  const host = URL.canParse(`https://${name}`) ? new URL(`https://${name}`).host : '';
  return name === host || name === `${host}:443`;
}

function read_network(environment: Environment): Network | undefined {
  const { ZELU_PUBLIC_URL: public_url, ZELU_SMTP_URL: smtp_url, ZELU_MAIL_FROM: from } = environment;
  if (!public_url && !smtp_url) return undefined;
  if (!public_url) {
    throw new StartError('ZELU_SMTP_URL demande ZELU_PUBLIC_URL, l’adresse où mènent les liens des e-mails.');
  }
  const url = URL.canParse(public_url) ? new URL(public_url) : undefined;
  if (url?.protocol !== 'https:' || url.href !== `${url.origin}/`) {
    throw new StartError('ZELU_PUBLIC_URL doit être une adresse https sans chemin, comme https://zelu.cabinet.fr.');
  }
  if (!smtp_url || !from) {
    throw new StartError(
      'Avec ZELU_PUBLIC_URL, les codes et les invitations partent par e-mail : indiquez aussi ZELU_SMTP_URL et ZELU_MAIL_FROM.',
    );
  }
  if (!SENDER.test(from)) throw new StartError('ZELU_MAIL_FROM doit être une adresse e-mail.');
  return { public_origin: url.origin, smtp: { ...read_smtp_server(smtp_url), from } };
}

/** Options in the URL are refused rather than passed on: none of them may switch TLS off. */
function read_smtp_server(address: string): Omit<SmtpSettings, 'from'> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  const default_port = SMTP_PORTS[url?.protocol ?? ''];
  if (!url?.hostname || !default_port || url.pathname.length > 1 || url.search || url.hash) throw bad_smtp_url();
  return {
    host: url.hostname.replace(/^\[|\]$/g, ''),
    port: Number(url.port || default_port),
    secure: url.protocol === 'smtps:',
    auth: url.username ? { user: decoded(url.username), pass: decoded(url.password) } : undefined,
  };
}

function decoded(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    throw bad_smtp_url();
  }
}

const bad_smtp_url = () =>
  new StartError(
    'ZELU_SMTP_URL doit avoir la forme smtp://compte:secret@machine:587 ou smtps://compte:secret@machine:465, les signes spéciaux étant encodés (%2F pour /).',
  );
