import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { type Connection, error_code } from './engine.ts';
import { write_mark } from './schema-marks.ts';
import { vocabulary_fingerprint } from './seed/write-vocabulary.ts';
import { sha256 } from './sha256.ts';
import { StartError } from './start-error.ts';

type SqlFile = { name: string; text: string; hash: string };

/** The files of one folder, in the order of their names. */
function read_sql(folder: string): SqlFile[] {
  const url = new URL(`./${folder}/`, import.meta.url);
  const names = readdirSync(url).filter((name) => name.endsWith('.sql'));
  return names.sort().map((name) => {
    const text = readFileSync(new URL(name, url), 'utf8').replaceAll('\r\n', '\n');
    return { name: `${folder}/${name}`, text, hash: sha256(text) };
  });
}

export const read_migrations = () => read_sql('migrations');
/** SQL functions and policies hold no data: all of them are recreated whenever any file has changed. */
export const read_definitions = () => [...read_sql('sql-functions'), ...read_sql('policies')];

/** A hash of the SQL files; changes whenever the schema does. */
export function schema_fingerprint(): string {
  const hash = createHash('sha256').update(vocabulary_fingerprint());
  for (const file of [...read_migrations(), ...read_definitions()]) hash.update(`${file.name} ${file.hash}\n`);
  return hash.digest('hex').slice(0, 16);
}

/** The definitions depend on the installed extensions, to which an administrator may add pgvector at any time. */
const EXTENSIONS_MARK = 'extensions';

async function read_extensions(connection: Connection): Promise<string> {
  const { rows } = await connection.query<{ extname: string }>('select extname from pg_extension order by 1');
  return rows.map(({ extname }) => extname).join(' ');
}

/** Brings the tables up to date, inside the caller's transaction. */
export async function migrate(connection: Connection): Promise<void> {
  const known = await connection.query<{ name: string; hash: string }>('select name, hash from schema_files');
  const applied = new Map(known.rows.map(({ name, hash }) => [name, hash]));

  const migrations = read_migrations();
  const definitions = read_definitions();
  refuse_other_history(applied, migrations);

  const pending = migrations.filter(({ name }) => !applied.has(name));
  const is_current =
    pending.length === 0 &&
    definitions.every(({ name, hash }) => applied.get(name) === hash) &&
    applied.get(EXTENSIONS_MARK) === (await read_extensions(connection));
  if (is_current) return;
  // Without this line the start would seem to hang.
  if (pending.length > 0 && pending.length < migrations.length)
    console.log('zelu met les données à jour. Avec un grand fonds, cela peut durer quelques minutes.');

  for (const file of [...pending, ...definitions]) await run_file(connection, file);
  await write_mark(connection, EXTENSIONS_MARK, await read_extensions(connection));
}

export async function run_file(connection: Connection, { name, text, hash }: SqlFile): Promise<void> {
  await connection.exec(text).catch((error: unknown) => {
    const message = `${name}: ${error instanceof Error ? error.message : error}`;
    throw Object.assign(new Error(message), { code: error_code(error) });
  });
  await write_mark(connection, name, hash);
}

/** Refuses to start when an applied migration has been edited: the stored data was built from its former text. */
function refuse_other_history(applied: Map<string, string>, migrations: SqlFile[]) {
  const ours = new Map(migrations.map(({ name, hash }) => [name, hash]));
  for (const [name, hash] of applied) {
    if (!name.startsWith('migrations/') || ours.get(name) === hash) continue;
    throw new StartError(
      `Ces données viennent d’une autre version de zelu (${name}) : mettez l’application à jour, ou choisissez d’autres données (ZELU_DATA, ZELU_DATABASE_URL).`,
    );
  }
}
