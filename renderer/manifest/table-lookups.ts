import { MANIFEST_TABLES, type ManifestTable } from './module-lookups.ts';
import type { SqlTableDeclaration, TableRegime } from './types/table.ts';

type Tables = readonly ManifestTable[];

/** The table that the module declares under this id. */
export function module_table(module_id: string, table_id: string, tables: Tables = MANIFEST_TABLES): ManifestTable {
  const table = tables.find((candidate) => candidate.id === table_id && candidate.module_id === module_id);
  if (table) return table;
  throw new Error('Table du module absente du manifeste');
}

/** The one table read through SQL that holds these data. */
export function sql_table_by_regime(
  regime: TableRegime,
  tables: Tables = MANIFEST_TABLES,
): SqlTableDeclaration & { module_id: string } {
  const [table, ...others] = tables
    .filter((candidate) => candidate.colonnes === 'sql')
    .filter((candidate) => candidate.regime === regime);
  if (table && others.length === 0) return table;
  throw new Error(`Régime SQL absent ou ambigu : ${regime}`);
}
