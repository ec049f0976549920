import type { GeneratedModule, GeneratedTable } from '#renderer/manifest/declared-modules.ts';
import { tables_of_modules } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { FirmTable } from '#renderer/modules/tables/firm/firm-tables.ts';

/** What the explorer reads of one of the firm's own tables. */
export type FirmTableEntry = { id: string; code: string; name: string; type: string } & Partial<
  Pick<FirmTable, 'classification'>
>;

/** An existing table that resembles the one being created. */
export type TableTarget = { kind: string; code: string; label?: string | null };

export type ResolvedTableTarget =
  { kind: 'firm'; table: FirmTableEntry } | { kind: 'generated'; module: GeneratedModule; table: GeneratedTable };

export function resolve_table_target(
  { kind, code }: TableTarget,
  firm_tables: readonly FirmTableEntry[],
  modules: readonly GeneratedModule[],
): ResolvedTableTarget | null {
  const firm_table = kind === 'table' && firm_tables.find((table) => table.code === code);
  if (firm_table) return { kind: 'firm', table: firm_table };
  for (const module of modules) {
    const table = module.tables.find(({ id, natures }) =>
      kind === 'table' ? id === code : kind === 'entity_type' && natures.includes(code),
    );
    if (table) return { kind: 'generated', module, table };
  }
  return null;
}

export function target_label(
  { kind, code, label }: TableTarget,
  firm_tables: readonly FirmTableEntry[],
  manifest: readonly ModuleManifestEntry[],
): string | undefined {
  if (kind !== 'table') return label ?? undefined;
  const declared = tables_of_modules(manifest).find(({ id }) => id === code);
  const firm_table = firm_tables.find((table) => table.code === code);
  return firm_table?.name ?? (declared && localized(declared.labels)) ?? label ?? undefined;
}
