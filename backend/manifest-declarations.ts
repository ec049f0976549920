import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { CellTable, Declarations, ReadAudit } from './database/declarations.ts';

/** Collects from the manifest which fields keep a value history and how reads are audited. */
export function manifest_declarations(): Declarations {
  const cells = new Map<string, CellTable>();
  const reads = new Map<string, ReadAudit>();
  for (const { cell_provenance = [], actions, read_actions } of MODULE_MANIFEST) {
    for (const { table, id, fields } of cell_provenance) {
      const kept = fields.map((field) => ({
        id: field.id,
        path: [...field.path],
        keeps_value: field.read?.exposure !== 'excluded',
      }));
      cells.set(table, { id, fields: kept });
    }
    for (const { code, read_audit } of [...actions, ...read_actions]) {
      if (read_audit) reads.set(code, read_audit.resource);
    }
  }
  return { cells, reads };
}
