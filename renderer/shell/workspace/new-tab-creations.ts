import { table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { ExplorerCreation, ModuleExplorer } from '#renderer/shell/state/types.ts';

/** `target` is the destination of the creation's tab; `label` names the table. */
export type OfferedCreation = { target: string; label: string; creation: ExplorerCreation };

/** The creation forms of a module that the new-tab page offers: those of its declared tables first, then the others. */
export function offered_creations(
  module: ModuleManifestEntry,
  explorer: ModuleExplorer | undefined,
  is_traceable: (tab_id: string) => boolean,
): OfferedCreation[] {
  const { tables = [], actions } = module;
  const creations = new Map(Object.entries(explorer?.creations ?? {}));

  const declared = tables.flatMap((table) => {
    const creation = creations.get(table.id);
    const action = actions.find(({ code }) => code === table.creation_action);
    if (!creation || !table_has_natures(table) || !action?.capacite) return [];
    return { target: `${module.id}:${table.id}`, label: localized(table.labels), creation };
  });
  const others = [...creations].flatMap(([table_id, creation]) => {
    if (tables.some(({ id }) => id === table_id) || creation.kind !== 'tab' || !creation.label || !creation.tabId)
      return [];
    return { target: creation.tabId, label: creation.label, creation };
  });
  return [...declared, ...others].filter(({ target, creation }) => creation.kind === 'inline' || is_traceable(target));
}
