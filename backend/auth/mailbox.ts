import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Backend } from '../http/backend.ts';
import { LIFETIMES } from './lifetimes.ts';

/** An e-mail. Without an SMTP server it is stored in a folder and shown at `/courrier`. */
export type Email = {
  to: string;
  subject: string;
  text: string;
  /** The confirmation code or the invitation link that the e-mail carries. */
  code?: string;
  link?: string;
  sent_at: string;
};

export type NewEmail = Omit<Email, 'sent_at'>;

const CODES_KEPT = 100;

/** Where people read the e-mails that this back end keeps on the machine; null if it sends them out. */
export const mailbox_address = (backend: Backend): string | null =>
  backend.network ? null : `${backend.origin}/courrier`;

/** Stores an e-mail in the local mail box. */
export function store_email(backend: Backend, email: NewEmail): void {
  const folder = join(backend.path, 'courrier');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const sent_at = new Date().toISOString();
  const name = `${file_time(sent_at)}-${randomUUID()}${email.link ? LINK_FILE_END : '.json'}`;
  writeFileSync(join(folder, name), JSON.stringify({ ...email, sent_at }, null, 2), { mode: 0o600 });
  remove_old_emails(folder);
  if (!backend.is_quiet) console.log(`Courrier pour ${email.to} (${email.subject}) : ${backend.origin}/courrier`);
}

const LINK_FILE_END = '.link.json';
const file_time = (time: string) => time.replaceAll(':', '-');

/** Anybody can have codes sent, so only the latest are kept. An invitation is kept for as long as its link works. */
function remove_old_emails(folder: string): void {
  const names = email_files(folder);
  const oldest_link = file_time(new Date(Date.now() - LIFETIMES.invitation_days * 86_400_000).toISOString());
  const old_codes = names.filter((name) => !name.endsWith(LINK_FILE_END)).slice(CODES_KEPT);
  const old_links = names.filter((name) => name.endsWith(LINK_FILE_END) && name < oldest_link);
  for (const name of [...old_codes, ...old_links]) rmSync(join(folder, name), { force: true });
}

/** Newest first. Skips files left incomplete by a full disk or a power cut. */
export function read_emails(data_folder: string): Email[] {
  const folder = join(data_folder, 'courrier');
  return email_files(folder).flatMap((name) => {
    try {
      return [JSON.parse(readFileSync(join(folder, name), 'utf8'))];
    } catch {
      return [];
    }
  });
}

function email_files(folder: string): string[] {
  if (!existsSync(folder)) return [];
  const names = readdirSync(folder).filter((name) => name.endsWith('.json'));
  return names.sort().reverse();
}
