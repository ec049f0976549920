import type { Transaction } from '#backend/database/transaction.ts';

/** Appears in every text of the other firm: seeing it anywhere is a leak. */
export const SECRET = 'secret des voisins';
/** The id of every row of the other firm, in each of its tables, so that any id in a request points to one. */
export const FOREIGN_ID = '5ec4e7aa-0000-4000-8000-00000000b0b0';

const VALUES: Record<string, unknown> = {
  uuid: FOREIGN_ID,
  text: SECRET,
  integer: 1,
  bigint: 1,
  numeric: 1,
  boolean: false,
  date: '2026-01-01',
  jsonb: { texte: SECRET },
  'text[]': [SECRET],
  'uuid[]': [FOREIGN_ID],
  'integer[]': [1],
  'real[]': Array.from({ length: 1024 }, () => 1 / 32),
};
/** A row classifies either a node or a row of a table, not both. After a minute, a site's token would start a fetch. */
const LEFT_EMPTY = ['classement_categories.ligne_id', 'classement_etiquettes.ligne_id', 'seo_sites.gsc_token_chiffre'];
/** Only an approved name is found. */
const CHOSEN: Record<string, string> = { 'noeuds_noms.status': 'approved' };

type Column = { name: string; type: string; is_nullable: boolean; choice: string | null };

/** One row in every table that belongs to firms, whatever tables there are. Returns their names. */
export async function fill_firm(tx: Transaction, company_id: string): Promise<string[]> {
  const tables = await fill_tables(tx, company_id, `having bool_or(attname = 'company_id')`);
  // No trigger has run, and the word search finds only terms that are counted.
  await tx.run('select compter_termes($1, array_agg(recherche), 1) from documents_chunks where company_id = $1', [
    company_id,
  ]);
  return tables;
}

/** One row in every table, or in those that `having` chooses. Where there is one already, it stays alone. */
export async function fill_tables(tx: Transaction, company_id: string, having = ''): Promise<string[]> {
  const tables = await tx.rows<{ name: string; columns: Column[] }>(
    `select attrelid::regclass::text as name, jsonb_agg(jsonb_build_object(
       'name', attname, 'type', format_type(atttypid, atttypmod), 'is_nullable', not attnotnull, 'choice', (
         select substring(pg_get_constraintdef(oid) from $$'([^']+)'$$) from pg_constraint
         where contype = 'c' and conrelid = attrelid and conkey = array[attnum]
       ))) as columns
     from pg_attribute join pg_class on pg_class.oid = attrelid
     where relnamespace::regnamespace::text in ('public', 'auth') and relname <> 'schema_files' and relkind = 'r'
       and attnum > 0 and not attisdropped and attgenerated = '' and attname not in ('created_at', 'updated_at')
     group by attrelid ${having}`,
  );
  await tx.run('set local session_replication_role = replica'); // References to rows that don't exist are fine here.
  for (const { name, columns } of tables) {
    const places = columns.map((_, index) => `$${index + 1}`);
    await tx.run(
      `insert into ${name} (${columns.map((column) => column.name)}) values (${places}) on conflict do nothing`,
      columns.map((column) => value_of(name, column, company_id)),
    );
  }
  return tables.map(({ name }) => name);
}

function value_of(table: string, { name, type, is_nullable, choice }: Column, company_id: string): unknown {
  if (name === 'company_id') return company_id;
  if (choice !== null) return CHOSEN[`${table}.${name}`] ?? choice;
  // After a minute, an upload last heard of in the future is corrected, and one forgotten long ago is closed.
  if (name === 'vu_le') return new Date().toISOString();
  if (type.startsWith('timestamp')) return is_nullable ? null : '2099-01-01T00:00:00Z';
  return LEFT_EMPTY.includes(`${table}.${name}`) ? null : VALUES[type];
}
