import { appendFile, mkdir, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { UpdateLogLevel } from '../host/types.ts';

export const TAILLE_MAX_JOURNAL_OCTETS = 1024 * 1024;
const MESSAGE_MAX = 2000;

/** Appends a line to the log. Never rejects. Only messages known to be long pass their own length limit. */
export type Journaliser = (niveau: UpdateLogLevel, message: unknown, longueur_max?: number) => Promise<void>;

/** The update log of a folder, rotated with one older file. */
export function open_journal(folder: string): Journaliser {
  const file = join(folder, 'mises-a-jour.log');
  let last_write = Promise.resolve();
  return (niveau, message, longueur_max) => {
    const maintenant = new Date();
    // Writes are serialised: two concurrent rotations would lose the older file.
    last_write = last_write
      .then(async () => {
        const ligne = ligne_journal(niveau, message, maintenant, longueur_max);
        await mkdir(folder, { recursive: true });
        await rotate(file).catch(() => {});
        await appendFile(file, ligne);
      })
      // A logging failure must not stop an update, and there is nowhere to report it.
      .catch(() => {});
    return last_write;
  };
}

async function rotate(file: string): Promise<void> {
  const { size } = await stat(file);
  if (size > TAILLE_MAX_JOURNAL_OCTETS) await rename(file, `${file}.1`);
}

export function ligne_journal(
  niveau: UpdateLogLevel,
  message: unknown,
  maintenant: Date,
  longueur_max = MESSAGE_MAX,
): string {
  const text = text_of(message).replace(/\s+/g, ' ').trim().slice(0, longueur_max);
  return `${maintenant.toISOString()} [${niveau}] ${text}\n`;
}

function text_of(message: unknown): string {
  if (typeof message === 'string') return message;
  if (message instanceof Error) return `${message.name}: ${message.message}`;
  return json_of(message) ?? String(message);
}

function json_of(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}
