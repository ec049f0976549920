import type { NotebookLimits } from '#contract/notebook/schema.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

export const LIMITS: NotebookLimits = {
  tables: 100,
  trashed_tables: 100,
  agent_daily_tables: 10,
  agent_daily_creations: 500,
  columns_per_table: 60,
  value_lists: 400,
  values_per_list: 200,
  rows_per_table: 50_000,
};

const SENTENCES: Record<keyof NotebookLimits, string> = {
  tables:
    'Le cabinet a atteint le nombre maximal de tables ({max}). Mettez-en une à la corbeille pour en créer une autre.',
  trashed_tables: 'La corbeille contient déjà {max} tables : restaurez-en une d’abord.',
  agent_daily_tables: 'Les assistants du cabinet ne peuvent pas créer plus de {max} tables par jour, tous ensemble.',
  agent_daily_creations:
    'Les assistants du cabinet ne peuvent pas faire plus de {max} gestes par jour dans le Bloc-notes, tous ensemble.',
  columns_per_table: 'Une table est limitée à {max} colonnes.',
  value_lists: 'Le cabinet a atteint le nombre maximal de listes de valeurs ({max}).',
  values_per_list: 'Une liste est limitée à {max} valeurs.',
  rows_per_table: 'Cette table a atteint le nombre maximal de lignes ({max}).',
};

/** Throws when `used` has reached the limit. */
export function check_quota(limit: keyof NotebookLimits, used: number): void {
  const max = LIMITS[limit];
  if (used < max) return;
  const sentence = SENTENCES[limit].replace('{max}', max.toLocaleString('fr'));
  throw refuse('NOTEBOOK_QUOTA_REACHED', sentence, { limit, max, used });
}

export async function count_rows(tx: FirmTransaction, sql: string, values: unknown[] = []): Promise<number> {
  const found = await tx.row<{ count: number }>(`select count(*)::integer as count from ${sql}`, values);
  return found?.count ?? 0;
}

/** Counts the rows of a table, without trashed rows. */
export const count_active_rows = (tx: FirmTransaction, table_id: string): Promise<number> =>
  count_rows(tx, 'table_rows where table_id = $1 and deleted_at is null', [table_id]);

/** A daily limit keeps a faulty external assistant from filling the firm's tables. */
export async function check_agent_quota(tx: FirmTransaction, action: string): Promise<void> {
  if (tx.identity.channel !== 'mcp') return;
  const today = `action_audit_log where canal = 'mcp' and created_at > now() - interval '1 day' and not lecture`;
  check_quota(
    'agent_daily_creations',
    await count_rows(tx, `${today} and (action_code like 'notebook.%' or action_code like 'table\\_rows.%')`),
  );
  if (action !== 'notebook.create_table') return;
  check_quota('agent_daily_tables', await count_rows(tx, `${today} and action_code = $1`, [action]));
}
