import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import type { PGlite } from '@electric-sql/pglite';
import { vocabulary_fingerprint } from './seed/write-vocabulary.ts';
import { StartError } from './start-error.ts';

type SqlFile = { name: string; text: string; hash: string };

/** The files of one folder, in the order of their names. */
function read_sql(folder: string): SqlFile[] {
  const url = new URL(`./${folder}/`, import.meta.url);
  const names = readdirSync(url).filter((name) => name.endsWith('.sql'));
  return names.sort().map((name) => {
    const text = readFileSync(new URL(name, url), 'utf8').replaceAll('\r\n', '\n');
    return { name: `${folder}/${name}`, text, hash: createHash('sha256').update(text).digest('hex') };
  });
}

const read_migrations = () => read_sql('migrations');
/** Functions and rights hold no data: they are written anew, all of them, whenever any file has changed. */
const read_definitions = () => [...read_sql('sql-functions'), ...read_sql('policies')];

/** Changes whenever the database would be built differently. */
export function schema_fingerprint(): string {
  const hash = createHash('sha256').update(vocabulary_fingerprint());
  for (const file of [...read_migrations(), ...read_definitions()]) hash.update(`${file.name} ${file.hash}\n`);
  return hash.digest('hex').slice(0, 16);
}

/** Brings the tables up to date, all at once or not at all. */
export async function migrate(database: PGlite): Promise<void> {
  await database.exec(`create table if not exists schema_files (
    name text primary key, hash text not null, applied_at timestamptz not null default now())`);
  const known = await database.query<{ name: string; hash: string }>('select name, hash from schema_files');
  const applied = new Map(known.rows.map(({ name, hash }) => [name, hash]));

  const migrations = read_migrations();
  const definitions = read_definitions();
  refuse_other_history(applied, migrations);

  const pending = migrations.filter(({ name }) => !applied.has(name));
  const is_current = pending.length === 0 && definitions.every(({ name, hash }) => applied.get(name) === hash);
  if (is_current) return;

  await database.transaction(async (tx) => {
    for (const { name, text, hash } of [...pending, ...definitions]) {
      await tx.exec(text).catch((error: unknown) => {
        throw new Error(`${name}: ${error instanceof Error ? error.message : error}`);
      });
      await tx.query(
        'insert into schema_files values ($1, $2) on conflict (name) do update set hash = $2, applied_at = now()',
        [name, hash],
      );
    }
  });
}

/** A migration that has run is never changed: the data of this folder came about with the text that it had. */
function refuse_other_history(applied: Map<string, string>, migrations: SqlFile[]) {
  const ours = new Map(migrations.map(({ name, hash }) => [name, hash]));
  for (const [name, hash] of applied) {
    if (!name.startsWith('migrations/') || ours.get(name) === hash) continue;
    throw new StartError(
      `Ces données viennent d’une autre version de zelu (${name}) : mettez l’application à jour, ou choisissez un autre dossier avec ZELU_DATA.`,
    );
  }
}
