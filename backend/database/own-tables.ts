/*
 * Tells whether a firm has switched on the module for tables of its own, and gives the limits on
 * how a row of such a table is classified: 2 categories by default and 5 labels, at most 10 of
 * either, none of them compulsory.
 */
import type { NotebookClassificationType } from '#contract/notebook/schema.ts';
import { is_module_active, type ModuleFlags } from '#renderer/manifest/module-lookups.ts';
import type { FirmTransaction } from './transaction.ts';

/** The module whose tables a firm makes itself. */
export const OWN_TABLES_MODULE = 'notebook';

/** Default classification caps for a row of such a table. */
export const OWN_TABLE_CLASSIFICATIONS: readonly NotebookClassificationType[] = [
  {
    code: 'categories',
    plafond_defaut: 2,
    plafond_max: 10,
    obligatoire: false,
    description: 'Nombre maximal de Catégories qu’une ligne de cette table peut recevoir.',
  },
  {
    code: 'etiquettes',
    plafond_defaut: 5,
    plafond_max: 10,
    obligatoire: false,
    description: 'Nombre maximal d’Étiquettes qu’une ligne de cette table peut recevoir.',
  },
];

export async function has_own_tables(tx: FirmTransaction): Promise<boolean> {
  // The query names no firm: it counts on the transaction to show only that firm's settings.
  // Without a row, the module is looked up with no flags set.
  const settings = await tx.row<{ modules: ModuleFlags }>('select modules from company_settings');
  return is_module_active(settings?.modules ?? {}, OWN_TABLES_MODULE);
}
