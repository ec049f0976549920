/*
 * Turns a module's short declaration into a complete manifest entry by laying it over a set of
 * defaults.
 */
import type { ModuleManifestEntry } from '../types/module-entry.ts';

/**
 * Modules that omit a key share the same array from here, so these must not be changed in place.
 */
const NOTHING_DECLARED = {
  is_enabled_by_default: true,
  dependencies: [],
  slots_opened: [],
  slots_used: [],
  declared_value_lists: [],
  declared_natures: [],
  declared_relationship_types: [],
  processus: { declares: [], consomme: [], lance: [] },
  actions: [],
  read_actions: [],
  object_menus: [],
  object_menu_actions: [],
  mcp_tools: [],
  widgets: [],
  parametres: [],
  consomme: [],
  classification_types: [],
} satisfies Partial<ModuleManifestEntry>;

type Declared = Omit<ModuleManifestEntry, 'label' | keyof typeof NOTHING_DECLARED> & Partial<ModuleManifestEntry>;

/** Fills in defaults: omitted lists are empty, and the label is the French one. */
export function declare_module(declared: Declared): ModuleManifestEntry {
  // The order matters: what is declared comes last and wins, a label included. The merge is
  // shallow, so a declared `processus` must give all three of its lists.
  return { label: declared.labels.fr, ...NOTHING_DECLARED, ...declared };
}
