import { randomBytes } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { is_full_disk } from './disk-room.ts';
import { lock_folder } from './folder-lock.ts';
import { type Database, type DatabaseOptions, open_database, UnopenedDatabase } from './open.ts';
import { KEY_BYTES, make_secrets, type Secrets } from './secrets.ts';
import { StartError } from './start-error.ts';
import { sync_folder } from './sync-folder.ts';

/** All that one installation keeps: database, deposited files, letters and the key that protects its secrets. */
export type DataFolder = {
  path: string;
  database: Database;
  secrets: Secrets;
  close(): Promise<void>;
};

export async function open_data_folder(path: string, options: DatabaseOptions): Promise<DataFolder> {
  make_folder(path);
  try {
    const unlock = await lock_folder(path);
    return await open_locked(path, options, unlock).catch(async (error: unknown) => {
      await unlock();
      throw error;
    });
  } catch (error) {
    throw explained(error, path);
  }
}

async function open_locked(path: string, options: DatabaseOptions, unlock: () => Promise<void>): Promise<DataFolder> {
  const database = await open_or_create(path, options);
  return {
    path,
    database,
    secrets: make_secrets(readFileSync(join(path, KEY))),
    async close() {
      await database.close();
      await unlock();
    },
  };
}

function make_folder(path: string) {
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    accessSync(path, constants.R_OK | constants.W_OK | constants.X_OK);
  } catch {
    throw forbidden(path);
  }
}

/**
 * A first start that is cut short leaves half a database, and a mark beside it: nothing of it has served yet, so the
 * next start begins again. Without the mark, missing parts mean damage, and nothing is created over what remains.
 */
async function open_or_create(path: string, options: DatabaseOptions): Promise<Database> {
  const base = join(path, 'base');
  const mark = join(path, 'creation-en-cours');
  const key = join(path, KEY);

  const is_new = existsSync(mark) || !holds_data(path);
  if (is_new) {
    writeFileSync(mark, '');
    rmSync(base, { recursive: true, force: true });
    mkdirSync(base, { mode: 0o700 });
    writeFileSync(key, randomBytes(KEY_BYTES), { mode: 0o600, flush: true });
  } else if (!existsSync(join(base, 'PG_VERSION')) || !holds_key(key)) {
    throw damaged(path);
  }

  const database = await open_database(base, options);
  if (is_new) {
    rmSync(mark);
    sync_folder(path); // A mark that came back after a power cut would cost everything written since.
    free_memory();
  }
  return database;
}

/** Making a database leaves hundreds of megabytes behind, which a process without much to do would keep for hours. */
function free_memory() {
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
}

const KEY = 'cle-maitresse';
const holds_key = (key: string) => existsSync(key) && statSync(key).size === KEY_BYTES;
const holds_data = (path: string) => ['base', KEY, 'fichiers'].some((name) => existsSync(join(path, name)));

/** What a person can do about it, where the system or the database says it in its own words. */
function explained(error: unknown, path: string): unknown {
  if (!(error instanceof Error) || error instanceof StartError) return error;
  if (is_full_disk(error.message)) return full(path);
  if (/EACCES|EPERM|EROFS|Permission denied|not permitted|Read-only file system/.test(error.message)) {
    return forbidden(path);
  }
  return error instanceof UnopenedDatabase ? damaged(path) : error;
}

const forbidden = (path: string) =>
  new StartError(
    `zelu ne peut pas écrire dans ${path} : vérifiez les droits de ce dossier, ou choisissez-en un autre avec ZELU_DATA.`,
  );

const full = (path: string) =>
  new StartError(
    `Le disque de ${path} est plein : libérez de la place, puis relancez zelu. Ce qui était enregistré est gardé.`,
  );

const damaged = (path: string) =>
  new StartError(
    `Les données de ${path} sont endommagées ou incomplètes ; rien n’en a été effacé. Remettez une sauvegarde de ce dossier, ou choisissez-en un autre avec ZELU_DATA.`,
  );
