import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { is_uuid } from '#contract/kit/uuid-form.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import type { TableClassificationCap } from '#renderer/manifest/types/table.ts';
import { OWN_TABLE_CLASSIFICATIONS } from '../../database/own-tables.ts';
import type { FirmTransaction } from '../../database/transaction.ts';

/** The default and the maximum number of values; `obligatoire`: a record that has a value must keep at least one. */
export type DeclaredCap = Pick<TableClassificationCap, 'plafond_defaut' | 'plafond_max' | 'obligatoire'>;

/** What the table, given by its id, declares for the vocabulary; undefined when its records cannot use it. */
export async function find_declared_cap(
  tx: FirmTransaction,
  table: string,
  kind: ClassificationKind,
): Promise<DeclaredCap | undefined> {
  if (!is_uuid(table)) {
    return MANIFEST_TABLES.find(({ id }) => id === table)?.classification.find(({ code }) => code === kind);
  }
  const declared = await tx.row('select from declared_tables where id = $1 and $2 = any (classification)', [
    table,
    kind,
  ]);
  return declared && OWN_TABLE_CLASSIFICATIONS.find(({ code }) => code === kind);
}

/** The firm's own cap, or the declared one. */
export async function read_cap(
  tx: FirmTransaction,
  table: string,
  kind: ClassificationKind,
  { plafond_defaut, plafond_max }: DeclaredCap,
): Promise<number> {
  const own = await tx.row<{ valeur: number }>(
    'select valeur from classement_plafonds where table_code = $1 and vocabulaire = $2',
    [table.toLowerCase(), kind],
  );
  return Math.min(own?.valeur ?? plafond_defaut, plafond_max);
}
