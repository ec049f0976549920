import { MANIFEST_TABLES, type ManifestTable, table_has_natures } from '../module-lookups.ts';
import { MODULE_MANIFEST } from '../modules/index.ts';
import { current_slot_reference, slot_declarations } from '../slots.ts';
import type { ModuleManifestEntry, ObjectMenuItem } from '../types/module-entry.ts';
import type { SlotReference } from '../types/slot-reference.ts';

const ACTION_MENU_SLOT = 'shell.action_menu@1';

/** An action that a menu declares, and the capability under which the back end takes it. */
export type DeclaredAction = { id: string; capability: string };

/** The declared menu of a kind of object; none when several modules declare one. */
export function object_menu_for_kind(
  kind: string,
  modules: readonly ModuleManifestEntry[] = MODULE_MANIFEST,
): { kind: string; actions: readonly ObjectMenuItem[] } | undefined {
  const [menu, ...others] = modules
    .flatMap(({ object_menus }) => object_menus)
    .filter((candidate) => candidate.kind === kind && is_action_menu(candidate.slot, modules));
  return menu && others.length === 0 ? { kind, actions: menu.menu_actions } : undefined;
}

/** What the action menu offers for the records of a table. */
export function table_menu_actions(
  table_id: string,
  tables: readonly ManifestTable[] = MANIFEST_TABLES,
): DeclaredAction[] {
  const declared = tables.find(({ id }) => id === table_id)?.menu_actions ?? [];
  return declared.filter(({ slot }) => is_action_menu(slot)).map(({ id, capability }) => ({ id, capability }));
}

/** The menu of the one table that holds objects of this kind and declares one. */
export function table_object_menu(
  kind: string,
  tables: readonly ManifestTable[] = MANIFEST_TABLES,
): { table_id: string; actions: DeclaredAction[] } | undefined {
  const [table, ...others] = tables.filter(
    (candidate) => table_has_natures(candidate) && candidate.natures.includes(kind) && candidate.menu_actions,
  );
  return table && others.length === 0
    ? { table_id: table.id, actions: table_menu_actions(table.id, tables) }
    : undefined;
}

function is_action_menu(slot: SlotReference, modules: readonly ModuleManifestEntry[] = MODULE_MANIFEST): boolean {
  const declarations = slot_declarations(modules);
  const reference = current_slot_reference(slot, declarations);
  return reference !== undefined && reference === current_slot_reference(ACTION_MENU_SLOT, declarations);
}
