import type { Database } from '../database/open.ts';

/** What may be read over REST: the columns with their types, and the tables that a row refers to. */
export type ReadableTable = {
  columns: Map<string, string>;
  /** By the name of the other table, the column that leads to it. */
  references: Map<string, string>;
};

type ColumnRow = { table_name: string; name: string; type: string; refers_to: string | null };

/** Derived from the database's grants, so that there is no second list to maintain. */
export async function read_readable_tables(database: Database): Promise<Map<string, ReadableTable>> {
  const rows = await database.as_owner((tx) =>
    tx.rows<ColumnRow>(
      `select relname as table_name, attname as name, format_type(atttypid, null) as type, (
         select confrelid::regclass::text from pg_constraint
         where contype = 'f' and conrelid = attrelid and conkey = array[attnum] and attname <> 'company_id'
       ) as refers_to
       from pg_attribute join pg_class on pg_class.oid = attrelid
       where relnamespace = 'public'::regnamespace and attnum > 0 and not attisdropped
         and has_column_privilege('authenticated', attrelid, attnum, 'select')
       order by attrelid, attnum`,
    ),
  );
  const tables = new Map<string, ReadableTable>();
  for (const { table_name, name, type, refers_to } of rows) {
    const table = tables.get(table_name) ?? { columns: new Map(), references: new Map() };
    table.columns.set(name, type);
    if (refers_to !== null) table.references.set(refers_to, name);
    tables.set(table_name, table);
  }
  return tables;
}
