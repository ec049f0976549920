import type { CellProvenanceRead } from '#contract/workspace/cell-provenance.ts';
import type { AttributionRef } from '#contract/workspace/provenance-fields.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { CellProvenanceDeclaration } from '#renderer/manifest/types/module-entry.ts';
import type { Channel, FirmTransaction } from '../../../database/transaction.ts';

/** The default members of every mode's response. History is complete: it was recorded from the first day. */
export const EMPTY_ANSWER = {
  cells: [],
  runs: {},
  run_rows: [],
  execution: [],
  next_cursor: null,
  completeness: 'complete',
  history_completeness: 'complete',
  resource: 'available',
} satisfies Omit<CellProvenanceRead, 'mode'>;

const DECLARATIONS = MODULE_MANIFEST.flatMap(({ cell_provenance = [] }) => cell_provenance);

export const declared_table = (table_id: string): CellProvenanceDeclaration | undefined =>
  DECLARATIONS.find(({ id }) => id === table_id.toLowerCase());

/** Keeps the ids that are still rows of the table, so that a purged record's values are never returned. */
export async function existing_rows(tx: FirmTransaction, table_id: string, ids: string[]): Promise<Set<string>> {
  const declaration = declared_table(table_id);
  if (!declaration) return new Set();
  const rows = await tx.rows<{ id: string }>(`select id from ${declaration.table} where id = any ($1)`, [ids]);
  return new Set(rows.map(({ id }) => id));
}

/** The query reads one extra row, to know whether another page follows. */
export function take_page<T extends { id: string }>(
  rows: T[],
  limit: number,
): { page: T[]; next_cursor: string | null } {
  const page = rows.slice(0, limit);
  return { page, next_cursor: rows.length > limit ? (page.at(-1)?.id ?? null) : null };
}

export const reference = (id: string | null): AttributionRef =>
  id === null ? { state: 'unavailable' } : { state: 'available', id };

/** Without an actor, the value was written by the application itself. */
export const actor_reference = (channel: Channel, actor_id: string | null): AttributionRef =>
  reference(actor_id ?? (channel === 'system' ? 'system' : null));
