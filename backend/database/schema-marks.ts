import type { Connection } from './engine.ts';

/** `schema_files` records what a database was built from: a hash for each SQL file, the vocabulary and the key. */
export async function create_marks_table(connection: Connection): Promise<void> {
  await connection.exec(`do $$ begin
    if to_regclass('schema_files') is null then
      create table schema_files (
        name text primary key, hash text not null, applied_at timestamptz not null default now());
    end if;
  end $$`);
}

export async function read_mark(connection: Connection, name: string): Promise<string | undefined> {
  const { rows } = await connection.query<{ hash: string }>('select hash from schema_files where name = $1', [name]);
  return rows[0]?.hash;
}

export async function write_mark(connection: Connection, name: string, hash: string): Promise<void> {
  await connection.query(
    'insert into schema_files values ($1, $2) on conflict (name) do update set hash = $2, applied_at = now()',
    [name, hash],
  );
}
