import { CLASSIFICATION_HARD_CAPS } from '#contract/kit/text-patterns.ts';
import { MODULE_MANIFEST } from './modules/index.ts';
import type { ClassificationTypeDeclaration, DeclaredNature, ModuleManifestEntry } from './types/module-entry.ts';
import type { TableDeclaration, VocabularyTableDeclaration } from './types/table.ts';

type Modules = readonly ModuleManifestEntry[];

/** By module id: whether the firm has switched it on. */
export type ModuleFlags = Readonly<Record<string, boolean>>;

export const CORE_MODULE_IDS = MODULE_MANIFEST.filter(({ core }) => core).map(({ id }) => id);
export const OPTIONAL_MODULE_IDS = MODULE_MANIFEST.filter(({ core }) => !core).map(({ id }) => id);

/** Core modules are always active; others are active unless the firm has disabled them. */
export function is_module_active(flags: ModuleFlags, id: string, modules: Modules = MODULE_MANIFEST): boolean {
  return flags[id] !== false || modules.some((module) => module.id === id && module.core);
}

/** Finds a module by its current or former id. */
export function resolve_module_id(id: string, modules: Modules = MODULE_MANIFEST): string | undefined {
  return modules.find((module) => module.id === id || module.anciens_ids?.includes(id))?.id;
}

/** The only module that has this flag. */
export function single_flagged_module(
  flag: 'is_fallback' | 'has_graph_view',
  modules: Modules = MODULE_MANIFEST,
): ModuleManifestEntry {
  const [module, ...others] = modules.filter((candidate) => candidate[flag]);
  if (module && others.length === 0) return module;
  throw new Error(`Le manifeste doit déclarer un seul module ${flag}`);
}

/** A declared table and the module that declares it. */
export type ManifestTable = TableDeclaration & { module_id: string };

export function tables_of_modules(modules: Modules): ManifestTable[] {
  return modules.flatMap(({ id, tables = [] }) => tables.map((table) => ({ ...table, module_id: id })));
}

export const MANIFEST_TABLES: readonly ManifestTable[] = tables_of_modules(MODULE_MANIFEST);

/** Whether the table holds records of the entity graph. */
export function table_has_natures({ natures }: Pick<TableDeclaration, 'natures'>): boolean {
  return natures.length > 0;
}

/** The value lists that the firm can edit. */
export function vocabulary_tables_of_modules(modules: Modules): (VocabularyTableDeclaration & { module_id: string })[] {
  return tables_of_modules(modules).filter((table) => table.colonnes === 'registre');
}

export function all_declared_natures(modules: Modules = MODULE_MANIFEST): DeclaredNature[] {
  return modules.flatMap(({ declared_natures }) => declared_natures);
}

type NatureFlag = 'deduplication_allowed' | 'open_data_allowed' | 'is_graph_pivot';

export function nature_codes_with_flag(
  natures: readonly DeclaredNature[],
  flag: NatureFlag = 'deduplication_allowed',
): string[] {
  const codes = natures.filter((nature) => nature[flag]).map(({ code }) => code);
  if (codes.length > 0) return codes;
  throw new Error('Aucune nature dédoublonnable déclarée au manifeste');
}

/** The natures among which duplicates are searched. */
export function deduplicatable_nature_codes(modules: Modules = MODULE_MANIFEST): string[] {
  return nature_codes_with_flag(all_declared_natures(modules));
}

/** The natures of the SEO module: the kinds of node on its maps. */
export function seo_nature_codes(modules: Modules = MODULE_MANIFEST): string[] {
  const codes = modules.find(({ id }) => id === 'seo')?.declared_natures.map(({ code }) => code) ?? [];
  if (codes.length > 0) return codes;
  throw new Error('Le module SEO ne déclare aucune nature.');
}

const APPROVALS_LIST_ACTION = 'approvals.list';

/** The module that lists pending approvals; its activity bar entry shows their count. */
export const APPROVALS_MODULE_ID =
  MODULE_MANIFEST.find(({ actions }) => actions.some(({ code }) => code === APPROVALS_LIST_ACTION))?.id ?? 'approvals';

/** How many values of a classification a record of the table may have. */
export type TableCap = {
  id: string;
  label: string;
  module_id: string;
  module_label: string;
  cap_default: number;
  cap_max: number;
};
export type ClassificationTypeCaps = Omit<ClassificationTypeDeclaration, 'tables'> & { tables: TableCap[] };

/** The classification types of the active modules, each once, with the tables of all of them. */
export function classification_types_of_modules(
  flags: ModuleFlags,
  modules: Modules = MODULE_MANIFEST,
): ClassificationTypeCaps[] {
  const by_code = new Map<string, ClassificationTypeCaps>();
  for (const module of modules.filter(({ id }) => is_module_active(flags, id, modules))) {
    for (const type of module.classification_types) {
      const merged = by_code.get(type.code) ?? { ...type, tables: [] };
      const known = new Set(merged.tables.map(({ id }) => id));
      merged.tables.push(...table_caps(module, type).filter(({ id }) => !known.has(id)));
      by_code.set(type.code, merged);
    }
  }
  return [...by_code.values()];
}

const HARD_CAPS: Readonly<Record<string, number>> = CLASSIFICATION_HARD_CAPS;

/** Only for the tables that the module declares itself. */
function table_caps(module: ModuleManifestEntry, type: ClassificationTypeDeclaration): TableCap[] {
  const hard_cap = HARD_CAPS[type.persisted_code] ?? type.cap_hard_max;
  return type.tables.flatMap(({ id, cap_default, cap_max }) => {
    const table = module.tables?.find((candidate) => candidate.id === id);
    if (!table) return [];
    return {
      id,
      label: table.label,
      module_id: module.id,
      module_label: module.label,
      cap_default,
      cap_max: Math.min(cap_max, type.cap_hard_max, hard_cap),
    };
  });
}

/** The ids of the MCP tools that assistants lose because their module is switched off. */
export function tools_of_inactive_modules(flags: ModuleFlags): string[] {
  return MODULE_MANIFEST.flatMap(({ id, mcp_tools }) => (is_module_active(flags, id) ? [] : mcp_tools));
}
