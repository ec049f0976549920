import type {
  NotebookClassificationType,
  NotebookColumn,
  NotebookSource,
  NotebookTable,
} from '#contract/notebook/schema.ts';
import { has_own_tables, OWN_TABLE_CLASSIFICATIONS } from '../../database/own-tables.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import { check_agent_quota } from './limits.ts';

export const PROVENANCE_COLUMNS = 'created_via, created_credential, source_kind, source_id';

export const TABLE_COLUMNS = `id, code, label, type as table_kind, description, icon, schema_version,
  created_at, updated_at, deleted_at, ${PROVENANCE_COLUMNS}`;

/** A column together with the attribute that says what it holds. */
const COLUMN_ROWS = `
  select col.id, col.table_id, col.attribute_id, attribute.code, attribute.label, attribute.description,
    type_champ as field_type, cardinalite as cardinality, referentiel_id as value_list_id, is_required, position,
    new_attribute, col.created_via, col.created_credential, col.source_kind, col.source_id
  from table_columns as col join types_attributs as attribute on attribute.id = attribute_id`;

/** Call before every change: checks that the module is on, and that an assistant is within its daily quota. */
export async function begin_change(tx: FirmTransaction, action: string): Promise<void> {
  if (!(await has_own_tables(tx))) {
    throw refuse(
      'refus_metier',
      'Le Bloc-notes est désactivé. Un administrateur peut l’activer dans Paramètres › Modules.',
    );
  }
  await check_agent_quota(tx, action);
}

/** Call after a change that was really made. Previews and warnings are not written to the audit log. */
export const audit_change = (tx: FirmTransaction, action: string, ids: Record<string, string>) =>
  journaliser(tx, action, ids, { id: tx.audit_id });

/** The values of `PROVENANCE_COLUMNS`: who creates a table, column, list or row, and from which source. */
export function provenance_values({ identity }: FirmTransaction, source?: NotebookSource) {
  return {
    created_via: identity.channel === 'mcp' ? 'agent' : 'person',
    created_credential: identity.credential,
    source_kind: source?.kind ?? null,
    source_id: source?.id ?? null,
  };
}

export async function active_table(tx: FirmTransaction, table_id: string): Promise<NotebookTable> {
  const table = await tx.row<NotebookTable>(
    `select ${TABLE_COLUMNS} from declared_tables where id = $1 and deleted_at is null and retired_at is null`,
    [table_id],
  );
  if (!table) throw refuse('not_found', 'Cette table n’existe plus, ou se trouve dans la corbeille.');
  return table;
}

export async function read_column(tx: FirmTransaction, column_id: string): Promise<NotebookColumn> {
  const column = await tx.row<NotebookColumn>(`${COLUMN_ROWS} where col.id = $1`, [column_id]);
  if (!column) throw refuse('not_found', 'Cette colonne n’existe plus.');
  return column;
}

/** Tells readers that the table's columns or name have changed. */
export const mark_changed = (tx: FirmTransaction, table_id: string) =>
  tx.run('update declared_tables set schema_version = schema_version + 1 where id = $1', [table_id]);

export function classification_types(codes: readonly string[]): NotebookClassificationType[] {
  return codes.map((code) => {
    const type = OWN_TABLE_CLASSIFICATIONS.find((known) => known.code === code);
    if (type) return type;
    throw refuse('refus_metier', `Le type de classement « ${code} » n’existe pas.`);
  });
}
