import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import type { FirmTransaction } from '../../database/transaction.ts';

export type DeclaredCap = {
  plafond_defaut: number;
  plafond_max: number;
  /** A record that bears a value always keeps one. */
  obligatoire: boolean;
};

/** A firm's own table only says which vocabularies it uses. */
export const FIRM_TABLE_CAPS: Readonly<Record<ClassificationKind, DeclaredCap>> = {
  categories: { plafond_defaut: 2, plafond_max: 10, obligatoire: false },
  etiquettes: { plafond_defaut: 5, plafond_max: 10, obligatoire: false },
};

const TABLE_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** What the table, given by its id, declares for the vocabulary; nothing when its records can't bear it. */
export async function find_declared_cap(
  tx: FirmTransaction,
  table: string,
  kind: ClassificationKind,
): Promise<DeclaredCap | undefined> {
  if (!TABLE_ID.test(table)) {
    return MANIFEST_TABLES.find(({ id }) => id === table)?.classification.find(({ code }) => code === kind);
  }
  const declared = await tx.row('select from declared_tables where id = $1 and $2 = any (classification)', [
    table,
    kind,
  ]);
  return declared && FIRM_TABLE_CAPS[kind];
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
