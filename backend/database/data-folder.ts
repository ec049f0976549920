import { accessSync, constants, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { Declarations } from './declarations.ts';
import { is_full_disk } from './disk-space.ts';
import { error_code, UnopenedDatabase } from './engine.ts';
import { lock_folder } from './folder-lock.ts';
import {
  check_master_key,
  create_master_key,
  has_master_key,
  KEY_FILE,
  knows_a_key,
  read_secrets,
} from './master-key.ts';
import { type Database, open_database } from './open.ts';
import type { Secrets } from './secrets.ts';
import { check_server, explain_server_error, server_name } from './server-checks.ts';
import { open_server_engine } from './server-engine.ts';
import { StartError } from './start-error.ts';
import { sync_folder } from './sync-folder.ts';

export type DataOptions = {
  declarations: Declarations;
  /** A PostgreSQL server that holds the database. Without it the database is embedded, in the folder. */
  database_url?: string;
  /** False lets the embedded database skip `fsync`: faster, for data that no one will miss. */
  durable?: boolean;
};

/** Everything one installation stores: database, uploaded files, e-mails and the key that protects its secrets. */
export type DataFolder = {
  path: string;
  database: Database;
  secrets: Secrets;
  close(): Promise<void>;
};

export async function open_data_folder(path: string, options: DataOptions): Promise<DataFolder> {
  make_folder(path);
  try {
    if (options.database_url) return await open_on_server(path, options.database_url, options.declarations);
    const unlock = await lock_folder(path);
    return await open_locked(path, options, unlock).catch(async (error: unknown) => {
      await unlock();
      throw error;
    });
  } catch (error) {
    throw explained(error, path);
  }
}

/** Several processes may share the folder, so it isn't locked: the first of them creates the key. */
async function open_on_server(path: string, url: string, declarations: Declarations): Promise<DataFolder> {
  const name = server_name(url);
  if (existsSync(join(path, 'base'))) {
    throw new StartError(
      `${path} contient une base de données embarquée : retirez ZELU_DATABASE_URL, ou choisissez un autre dossier avec ZELU_DATA.`,
    );
  }
  const database = await open_database(open_server_engine(url), declarations, async (connection) => {
    await check_server(connection, name);
    if (!(await knows_a_key(connection))) {
      if (existsSync(join(path, 'fichiers'))) {
        throw new StartError(
          `${path} contient des fichiers, mais la base ${name} est vide : restaurez-la, ou corrigez ZELU_DATABASE_URL.`,
        );
      }
      if (!existsSync(join(path, KEY_FILE))) create_master_key(path);
    }
    await check_master_key(connection, path);
  }).catch((error: unknown) => {
    throw explain_server_error(error, name);
  });
  return { path, database, secrets: read_secrets(path), close: database.close };
}

async function open_locked(path: string, options: DataOptions, unlock: () => Promise<void>): Promise<DataFolder> {
  const database = await open_or_create(path, options);
  return {
    path,
    database,
    secrets: read_secrets(path),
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
 * An interrupted first start leaves an incomplete database and a marker file; the next start then begins again. Without
 * the marker, missing parts mean damage, and nothing is overwritten.
 */
async function open_or_create(path: string, options: DataOptions): Promise<Database> {
  const base = join(path, 'base');
  const mark = join(path, 'creation-en-cours');

  const is_new = existsSync(mark) || !holds_data(path);
  if (is_new) {
    writeFileSync(mark, '');
    rmSync(base, { recursive: true, force: true });
    mkdirSync(base, { mode: 0o700 });
    create_master_key(path);
  } else if (!existsSync(base)) {
    throw new StartError(
      `${path} ne contient pas de base de données : indiquez ZELU_DATABASE_URL si elle est sur un serveur, ou remettez une sauvegarde de ce dossier.`,
    );
  } else if (!existsSync(join(base, 'PG_VERSION')) || !has_master_key(path)) {
    throw damaged(path);
  }

  // Loaded on demand: a back end on a server has no use for it.
  const { open_embedded_engine } = await import('./embedded-engine.ts');
  const engine = await open_embedded_engine(base, options.durable ?? true);
  const database = await open_database(engine, options.declarations, (connection) =>
    check_master_key(connection, path),
  );
  if (is_new) {
    rmSync(mark);
    sync_folder(path); // A mark that came back after a power cut would cost everything written since.
    free_memory();
  }
  return database;
}

/** Creating a database leaves hundreds of megabytes of garbage, which an idle process would keep for hours. */
function free_memory() {
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
}

const holds_data = (path: string) => ['base', KEY_FILE, 'fichiers'].some((name) => existsSync(join(path, name)));

/** Turns a system or database error into a message that says what the user can do about it. */
function explained(error: unknown, path: string): unknown {
  if (!(error instanceof Error) || error instanceof StartError) return error;
  // The embedded engine turns read-only (25006) when its disk is nearly full.
  if (is_full_disk(error.message) || error_code(error) === '25006') return full(path);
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
