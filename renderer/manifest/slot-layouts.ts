import { MODULE_MANIFEST } from './modules/index.ts';
import {
  canonical_widget_id,
  current_slot_reference,
  type SlotDeclaration,
  type SlotPlacement,
  type SlotResolution,
  slot_declarations,
  split_widget_id,
} from './slots.ts';
import type { ModuleManifestEntry } from './types/module-entry.ts';
import type { SlotReference } from './types/slot-reference.ts';
import type { WidgetKind } from './types/widget-kinds.ts';

/** How a firm has arranged a slot. */
export type FirmLayout = { slot: SlotReference; items: readonly FirmLayoutItem[] };

export type FirmLayoutItem = {
  /** A full widget id, possibly with a former module id. */
  id: string;
  /** The firm has added it itself; no module places it there. */
  added?: boolean;
  hidden?: boolean;
  /** Unknown stored fields are preserved. */
  [key: string]: unknown;
};

export type LayoutEntry = {
  id: string;
  module_id: string;
  widget_id: string;
  kind?: WidgetKind | '';
  added: boolean;
  placement?: SlotPlacement;
  item: FirmLayoutItem;
};

export type MergedLayout = {
  layout?: FirmLayout;
  entries: LayoutEntry[];
  hidden: LayoutEntry[];
  /** Items that the firm added to a slot that doesn't accept additions. */
  refused: FirmLayoutItem[];
};

/** The layout, if it was made for the slot that the resolution reached, under this version or an earlier one. */
export function layout_for_resolution(
  resolution: Pick<SlotResolution, 'reference'>,
  layout: FirmLayout | undefined,
  declarations: readonly SlotDeclaration[] = slot_declarations(),
): FirmLayout | undefined {
  return layout && current_slot_reference(layout.slot, declarations) === resolution.reference ? layout : undefined;
}

/** What a slot shows: the firm's items in their order, then the placements that its layout doesn't mention. */
export function merge_firm_layout(
  declaration: Pick<SlotDeclaration, 'accepts_firm_layout'> | undefined,
  layout: FirmLayout | undefined,
  placements: readonly SlotPlacement[],
  module_enabled: (module_id: string) => boolean,
  modules: readonly ModuleManifestEntry[] = MODULE_MANIFEST,
): MergedLayout {
  const placed = new Map(placements.map((placement) => [placement.id, placement]));
  const candidates = new Map<string, FirmLayoutItem>();
  const refused: FirmLayoutItem[] = [];
  for (const item of layout?.items ?? []) {
    const id = canonical_widget_id(item.id, modules);
    if (candidates.has(id)) continue;
    if (item.added && !declaration?.accepts_firm_layout) refused.push(item);
    else candidates.set(id, item);
  }
  for (const { id } of placements) {
    if (!candidates.has(id)) candidates.set(id, { id });
  }

  const merged: MergedLayout = { layout, entries: [], hidden: [], refused };
  for (const [id, item] of candidates) {
    const entry = layout_entry(id, item, placed.get(id), modules);
    const is_shown = !item.hidden && (entry.added ? entry.module_id !== '' : entry.placement !== undefined);
    (is_shown && module_enabled(entry.module_id) ? merged.entries : merged.hidden).push(entry);
  }
  return merged;
}

function layout_entry(
  id: string,
  item: FirmLayoutItem,
  placement: SlotPlacement | undefined,
  modules: readonly ModuleManifestEntry[],
): LayoutEntry {
  const { module_id, widget_id } = placement ?? split_widget_id(id, modules) ?? { module_id: '', widget_id: '' };
  return { id, module_id, widget_id, kind: placement?.kind, added: item.added === true, placement, item };
}
