import { SqlReadTable } from '../sql/sql-read-table.tsx';
import type { GeneratedTableProps } from '../sql/sql-table-props.ts';
import { GeneratedNodeTable } from './node-table.tsx';

/** Shows any table that a module declares. Another table starts a fresh screen. */
export function GeneratedTable({ source_sql, ...props }: GeneratedTableProps) {
  const { id, colonnes } = props.table;
  if (colonnes !== 'sql') return <GeneratedNodeTable key={id} {...props} />;
  if (!source_sql) throw new Error('Façade de lecture SQL absente.');
  return <SqlReadTable key={id} {...props} source_sql={source_sql} />;
}
