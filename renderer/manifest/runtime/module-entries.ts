import { get_locale } from '#renderer/i18n/locale.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { single_flagged_module } from '../module-lookups.ts';
import { MODULE_MANIFEST } from '../modules/index.ts';
import type { ModuleManifestEntry } from '../types/module-entry.ts';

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

/** Where a page without a place of its own leads. */
export const FALLBACK_MODULE_PATH = single_flagged_module('is_fallback').path;
export const GRAPH_VIEW_MODULE_ID = single_flagged_module('has_graph_view').id;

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
  return MODULE_ENTRIES.find((entry) => path === entry.path || path.startsWith(`${entry.path}/`));
}

function module_entry({ id, labels, resume, search_terms, icone, path, group }: ModuleManifestEntry): ModuleEntry {
  return {
    id,
    get label() {
      return get_locale() === 'en' ? labels.en : labels.fr;
    },
    resume,
    get search_terms() {
      return (get_locale() === 'en' ? search_terms?.en : search_terms?.fr) ?? [];
    },
    icon: named_icon(icone),
    path,
    group,
  };
}

function named_icon(name: string): GlyphComponent {
  const icons: Readonly<Record<string, GlyphComponent | undefined>> = Icon;
  const icon = icons[name];
  if (!icon) throw new Error(`Icône inconnue : ${name}`);
  return icon;
}
