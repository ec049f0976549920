import type { Connection } from '../engine.ts';
import { read_mark, write_mark } from '../schema-marks.ts';
import { sha256 } from '../sha256.ts';
import { type SeededTable, vocabulary_rows } from './vocabulary-rows.ts';

const MARK = 'seed/vocabulary';
/** No row refers to these tables, so the rows that a new version drops can be deleted. */
const WITHOUT_REFERENCES = ['profils_attributs', 'applicabilite_relations'];

const fingerprint_of = (tables: SeededTable[]) => sha256(JSON.stringify(tables));

/** Changes whenever the platform's vocabulary does. */
export const vocabulary_fingerprint = () => fingerprint_of(vocabulary_rows());

/** Brings the platform's rows up to date; rows of firms are left alone. */
export async function write_vocabulary(connection: Connection): Promise<void> {
  const tables = vocabulary_rows();
  const hash = fingerprint_of(tables);
  if ((await read_mark(connection, MARK)) === hash) return;

  for (const table of tables) await write_table(connection, table);
  // Records may still use them: they stay readable, but are no longer offered.
  await connection.query(
    `update lists_valeurs set actif = false where company_id is null and actif and id <> all ($1)`,
    [ids_of(tables, 'lists_valeurs')],
  );
  for (const name of WITHOUT_REFERENCES) {
    await connection.query(`delete from ${name} where company_id is null and id <> all ($1)`, [ids_of(tables, name)]);
  }
  await write_mark(connection, MARK, hash);
}

async function write_table(connection: Connection, { name, key, rows }: SeededTable) {
  const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))];
  const changed = columns.filter((column) => column !== key);
  await connection.query(
    `insert into ${name} as known (${columns}) select ${columns} from jsonb_populate_recordset(null::${name}, $1)
     on conflict (${key}) do update set ${changed.map((column) => `${column} = excluded.${column}`)}
     where (${changed.map((column) => `known.${column}`)}) is distinct from (${changed.map((column) => `excluded.${column}`)})`,
    [rows],
  );
}

const ids_of = (tables: SeededTable[], name: string) =>
  tables.filter((table) => table.name === name).flatMap(({ rows }) => rows.map(({ id }) => id));
