/*
 * Creates, finds and checks the key file in the data folder from which `make_secrets` builds its
 * secrets. `check_master_key` signs a fixed purpose with that key and compares the result with the
 * mark in `schema_files`, so the key itself never enters the database. It needs the table that
 * `create_marks_table` makes.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Connection } from './engine.ts';
import { read_mark, write_mark } from './schema-marks.ts';
import { KEY_BYTES, make_secrets, type Secrets } from './secrets.ts';
import { StartError } from './start-error.ts';
import { sync_folder } from './sync-folder.ts';

/**
 * Names both the file and its mark in the database, so another value would lose sight of existing
 * keys and marks alike.
 */
export const KEY_FILE = 'cle-maitresse';

export function has_master_key(folder: string): boolean {
  const path = join(folder, KEY_FILE);
  // A file of another length, such as a truncated one, counts as absent.
  return existsSync(path) && statSync(path).size === KEY_BYTES;
}

export function create_master_key(folder: string): void {
  const draft = join(folder, `${KEY_FILE}.partiel`);
  // Written and flushed under a draft name first, so a crash can't leave half a key under the
  // final name.
  writeFileSync(draft, randomBytes(KEY_BYTES), { mode: 0o600, flush: true });
  // This replaces a key that is already there: call it only when no data depends on one.
  renameSync(draft, join(folder, KEY_FILE));
  sync_folder(folder);
}

export const read_secrets = (folder: string): Secrets => make_secrets(readFileSync(join(folder, KEY_FILE)));

export const knows_a_key = async (connection: Connection) => (await read_mark(connection, KEY_FILE)) !== undefined;

/**
 * The database remembers a signature made with its key. A process with another key must not start: it could read no
 * encrypted value, and would write values that the right key can't read.
 */
export async function check_master_key(connection: Connection, folder: string): Promise<void> {
  // Stays undefined without a usable file, which is refused below even if the database knows no
  // key yet.
  const signature = has_master_key(folder) ? read_secrets(folder).sign('master-key-check', '') : undefined;
  const known = await read_mark(connection, KEY_FILE);
  if (signature === undefined || (known !== undefined && known !== signature)) {
    throw new StartError(
      `La clé ${join(folder, KEY_FILE)} manque ou n’est pas celle de cette base de données : remettez celle qui a été sauvegardée avec la base.`,
    );
  }
  // The first key that a database meets becomes the one it insists on.
  if (known === undefined) await write_mark(connection, KEY_FILE, signature);
}
