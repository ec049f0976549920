/*
 * Turns the module manifest into the entries that navigation uses, once, when it is first
 * imported. Icons are resolved at that moment, so an unknown icon name stops the import, while
 * texts stay getters and are resolved on each read. The lookups by id and by path all search this
 * one list.
 */
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { single_flagged_module } from '../module-lookups.ts';
import { MODULE_MANIFEST } from '../modules/index.ts';
import type { ModuleManifestEntry } from '../types/module-entry.ts';
import { declared_icon } from './declared-icon.ts';
import { localized } from './localized-text.ts';

/** A module as navigation shows it; its texts follow the current language. */
export type ModuleEntry = {
  id: string;
  readonly label: string;
  resume: string;
  readonly search_terms: readonly string[];
  icon: GlyphComponent;
  path: string;
  group: ModuleManifestEntry['group'];
};

export const MODULE_ENTRIES: readonly ModuleEntry[] = MODULE_MANIFEST.map(module_entry);

/** The path to which unknown pages fall back. */
export const FALLBACK_MODULE_PATH = single_flagged_module('is_fallback').path;
export const GRAPH_VIEW_MODULE_ID = single_flagged_module('has_graph_view').id;

/**
 * An unknown id is shown as it is, whereas module_path throws for it.
 */
export function module_label(id: string): string {
  return MODULE_ENTRIES.find((entry) => entry.id === id)?.label ?? id;
}

export function module_path(id: string): string {
  const entry = MODULE_ENTRIES.find((candidate) => candidate.id === id);
  if (!entry) throw new Error(`Module absent du manifeste : ${id}`);
  return entry.path;
}

/** The module that a path or a path below it belongs to. */
export function module_by_path(path: string): ModuleEntry | undefined {
  // The added slash keeps '/documentations' from matching '/documentation', while
  // '/documentation/a' does match.
  return MODULE_ENTRIES.find((entry) => path === entry.path || path.startsWith(`${entry.path}/`));
}

/**
 * Without an English summary the French one serves both languages.
 */
function module_entry({
  id,
  labels,
  resume,
  resume_en = resume,
  search_terms,
  icone,
  path,
  group,
}: ModuleManifestEntry): ModuleEntry {
  const icon = declared_icon(icone);
  if (!icon) throw new Error(`Icône inconnue : ${icone}`);
  // Spreading an entry into a new object would freeze its texts in the current language.
  return {
    id,
    get label() {
      return localized(labels);
    },
    get resume() {
      return localized({ fr: resume, en: resume_en });
    },
    get search_terms() {
      return search_terms ? localized(search_terms) : [];
    },
    icon,
    path,
    group,
  };
}
