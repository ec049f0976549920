import { randomBytes } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { lock_folder } from './folder-lock.ts';
import { DamagedDatabase, type Database, type DatabaseOptions, open_database } from './open.ts';
import { make_secrets, type Secrets } from './secrets.ts';
import { StartError } from './start-error.ts';

/** All that one installation keeps: database, deposited files, letters and the key that protects its secrets. */
export type DataFolder = {
  path: string;
  database: Database;
  secrets: Secrets;
  close(): Promise<void>;
};

export async function open_data_folder(path: string, options: DatabaseOptions): Promise<DataFolder> {
  make_folder(path);
  const unlock = await lock_folder(path);
  try {
    const database = await open_or_create(path, options);
    const secrets = make_secrets(readFileSync(join(path, 'cle-maitresse')));
    return {
      path,
      database,
      secrets,
      async close() {
        await database.close();
        await unlock();
      },
    };
  } catch (error) {
    await unlock();
    throw error;
  }
}

function make_folder(path: string) {
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    accessSync(path, constants.R_OK | constants.W_OK | constants.X_OK);
  } catch {
    throw new StartError(
      `zelu ne peut pas écrire dans ${path} : vérifiez les droits de ce dossier, ou choisissez-en un autre avec ZELU_DATA.`,
    );
  }
}

/**
 * A first start that is cut short leaves half a database, and a mark beside it: nothing of it has served yet, so the
 * next start begins again. Without the mark, missing parts mean damage, and nothing is created over what remains.
 */
async function open_or_create(path: string, options: DatabaseOptions): Promise<Database> {
  const base = join(path, 'base');
  const mark = join(path, 'creation-en-cours');
  const key = join(path, 'cle-maitresse');

  const is_new = existsSync(mark) || !holds_data(path);
  if (is_new) {
    writeFileSync(mark, '');
    rmSync(base, { recursive: true, force: true });
    writeFileSync(key, randomBytes(32), { mode: 0o600 });
  } else if (!existsSync(join(base, 'PG_VERSION')) || !existsSync(key)) {
    throw damaged(path);
  }

  const database = await open_database(base, options).catch((error: unknown) => {
    throw error instanceof DamagedDatabase ? damaged(path) : error;
  });
  if (is_new) rmSync(mark);
  return database;
}

const holds_data = (path: string) => ['base', 'cle-maitresse', 'fichiers'].some((name) => existsSync(join(path, name)));

const damaged = (path: string) =>
  new StartError(
    `Les données de ${path} sont endommagées ou incomplètes ; rien n’y a été changé. Remettez une sauvegarde de ce dossier, ou choisissez-en un autre avec ZELU_DATA.`,
  );
