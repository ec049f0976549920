/*
 * Builds the type list of a settings page from its arguments alone: the active modules' types are
 * narrowed to one kind, then each receives the firm tables that declare the same persisted code.
 */
import {
  type ClassificationTypeCaps,
  classification_types_of_modules,
  type ModuleFlags,
  type TableCap,
} from '#renderer/manifest/module-lookups.ts';
import { classification_type_has_kind } from '#renderer/manifest/settings-lookups.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { FirmTableClassification } from './classification-declarations.ts';

export type ClassificationPageKind = Parameters<typeof classification_type_has_kind>[1];

/** The active modules' types of one kind. Each lists the manifest's tables that carry it, then the firm's own. */
export function classification_page_types(
  kind: ClassificationPageKind,
  flags: ModuleFlags,
  manifest: readonly ModuleManifestEntry[],
  firm_tables: readonly FirmTableClassification[],
): ClassificationTypeCaps[] {
  // Type and table list are both copied, so the lookup's own result is not changed.
  return classification_types_of_modules(flags, manifest)
    .filter((type) => classification_type_has_kind(type, kind))
    .map((type) => ({ ...type, tables: [...type.tables, ...firm_table_caps(firm_tables, type.persisted_code)] }));
}

/**
 * A table with entries for codes x and y yields one row for x; a table without x yields none. The
 * two cap fields are renamed to fit TableCap.
 */
function firm_table_caps(tables: readonly FirmTableClassification[], persisted_code: string): TableCap[] {
  return tables.flatMap(({ classification, ...table }) =>
    classification
      .filter(({ code }) => code === persisted_code)
      .map(({ plafond_defaut, plafond_max }) => ({ ...table, cap_default: plafond_defaut, cap_max: plafond_max })),
  );
}
