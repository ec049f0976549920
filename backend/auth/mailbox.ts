import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Backend } from '../http/backend.ts';

/** A letter that a mail service would carry; on one's own machine it lies in a folder and is read at `/courrier`. */
export type Letter = {
  to: string;
  subject: string;
  text: string;
  /** What the reader came for: a code to type, or a link to open. */
  code?: string;
  link?: string;
  sent_at: string;
};

const LETTERS_KEPT = 100;

/** Writes the letter at once: called inside the transaction that makes its code valid. */
export function send_letter(backend: Backend, letter: Omit<Letter, 'sent_at'>): void {
  const folder = join(backend.path, 'courrier');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const sent_at = new Date().toISOString();
  const name = `${sent_at.replaceAll(':', '-')}-${randomUUID()}.json`;
  writeFileSync(join(folder, name), JSON.stringify({ ...letter, sent_at }, null, 2), { mode: 0o600 });
  for (const old of letter_files(folder).slice(LETTERS_KEPT)) rmSync(join(folder, old), { force: true });
  if (!backend.is_quiet) console.log(`Courrier pour ${letter.to} (${letter.subject}) : ${backend.origin}/courrier`);
}

/** Newest first, without those that a full disk or a power cut left unfinished. */
export function read_letters(data_folder: string): Letter[] {
  const folder = join(data_folder, 'courrier');
  return letter_files(folder).flatMap((name) => {
    try {
      return [JSON.parse(readFileSync(join(folder, name), 'utf8'))];
    } catch {
      return [];
    }
  });
}

function letter_files(folder: string): string[] {
  if (!existsSync(folder)) return [];
  const names = readdirSync(folder).filter((name) => name.endsWith('.json'));
  return names.sort().reverse();
}
