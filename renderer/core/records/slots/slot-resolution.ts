/*
 * Works out which widgets and panels a slot can show for a given context. The slot is opened
 * first, which also reduces the context to its declared fields; the layout is then merged with the
 * placements of enabled modules, and each entry is paired with its renderer from the catalogue.
 * Entries that cannot be paired are left out, so one bad declaration does not empty the slot. The
 * hook adds the catalogue, the module flags and memoisation around a plain function that can be
 * called without React.
 */
import { useMemo } from 'react';
import { type OwnedRecordPanel, record_panels_for_context } from '#renderer/manifest/record-panels.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import {
  type FirmLayout,
  type LayoutEntry,
  layout_for_resolution,
  merge_firm_layout,
} from '#renderer/manifest/slot-layouts.ts';
import {
  declared_widget_kind,
  is_manifest_module,
  is_renderable_widget_kind,
  resolveSlot,
  type SlotContext,
  SlotContextError,
  type SlotResolution,
  SlotResolutionCycleError,
  serialize_slot_context,
  slot_placements,
} from '#renderer/manifest/slots.ts';
import type { SlotReference } from '#renderer/manifest/types/slot-reference.ts';
import type { RecordPanelRenderer } from './record-panel-entry.ts';
import { useStableByJson } from './stable-json.ts';
import { type WidgetRenderer, widget_id } from './widget-contribution.ts';
import { useWidgetCatalogue, type WidgetCatalogue } from './widget-registry-context.tsx';

export type RawSlotContext = Readonly<Record<string, unknown>>;
export type ResolvedWidget = { entry: LayoutEntry; renderer: WidgetRenderer };
/** A panel declared as a table view has no renderer. */
export type ResolvedPanel = { entry: OwnedRecordPanel; renderer?: RecordPanelRenderer };

/** What a slot holds for one context. */
export type ResolvedSlot = {
  resolution: SlotResolution;
  /** Only the fields that the slot declares. */
  context: SlotContext;
  /**
   * Null both when no layout was given and when it was refused; `layout_refused` tells the two
   * apart.
   */
  layout: FirmLayout | null;
  /** A layout was given, but it was made for another slot. */
  layout_refused: boolean;
  items: ResolvedWidget[];
  panels: ResolvedPanel[];
};

/** Null while the module flags load, for an unknown slot, and (logged) for a replacement cycle or a bad context. */
export function resolve_slot_entries(
  reference: SlotReference,
  context: RawSlotContext,
  given_layout: FirmLayout | null,
  catalogue: WidgetCatalogue,
  is_active: (module_id: string) => boolean,
  is_loading: boolean,
  consumer_id?: string,
): ResolvedSlot | null {
  const slot = is_loading ? null : open_slot(reference, context);
  if (!slot) return null;

  const { resolution, placements } = slot;
  // A refused layout comes back empty and the merge goes on without it. A 'dashboard.grid@1'
  // layout given to 'shell.record_panel@1' therefore hides nothing there.
  const layout = layout_for_resolution(resolution, given_layout ?? undefined);
  // Being active is not enough: the id must also belong to a manifest module. The same test guards
  // widgets and panels.
  const is_enabled = (module_id: string) => is_manifest_module(module_id) && is_active(module_id);
  const { entries } = merge_firm_layout(resolution.declaration, layout, placements, is_enabled);
  const { table, entity_type } = slot.context;
  // Panels come from the manifest, not from the layout, so a layout cannot hide or reorder them
  // here.
  const panels = resolution.declaration.accepts.includes('record_panel')
    ? record_panels_for_context({ table: text_of(table), entity_type: text_of(entity_type) }, consumer_id)
    : [];

  return {
    resolution,
    context: slot.context,
    layout: layout ?? null,
    layout_refused: given_layout !== null && !layout,
    items: entries.flatMap((entry) => resolve_widget(entry, resolution, catalogue)),
    panels: panels
      .filter(({ module_id }) => is_enabled(module_id))
      .flatMap((entry) => resolve_panel(entry, reference, catalogue)),
  };
}

/**
 * Gathers the calls that can fail for a bad slot or context, so that one place decides between
 * null and an exception. An unknown slot returns null without a log.
 */
function open_slot(reference: SlotReference, context: RawSlotContext) {
  try {
    const resolution = resolveSlot(reference);
    if (!resolution) return null;
    return {
      resolution,
      context: serialize_slot_context(resolution.declaration, context),
      placements: slot_placements(reference),
    };
  } catch (error) {
    // Only these two errors are turned into an empty slot. Anything else is unexpected and goes on
    // to the caller.
    if (!(error instanceof SlotResolutionCycleError || error instanceof SlotContextError)) throw error;
    console.error(`SlotHost ${reference} : ${error.message}`);
    return null;
  }
}

/**
 * Returns a list of one or none, so that `flatMap` can drop the entry. A missing renderer or kind
 * is dropped silently, while a disagreement between the two is logged.
 */
function resolve_widget(entry: LayoutEntry, slot: SlotResolution, catalogue: WidgetCatalogue): ResolvedWidget[] {
  const renderer = catalogue.resolve(entry.id);
  // An empty `kind` also falls back to the manifest's declaration, which `??` would not do.
  const kind = entry.kind || declared_widget_kind(entry.id);
  if (!renderer || !kind) return [];
  if (renderer.kind !== kind) {
    console.warn(
      `SlotHost ${slot.requested} : ${entry.id} déclaré « ${kind} », rendu « ${renderer.kind} » — widget masqué`,
    );
    return [];
  }
  // Agreeing on the kind is not sufficient: it must also be one that can be rendered and that this
  // slot accepts.
  return is_renderable_widget_kind(kind) && slot.declaration.accepts.includes(kind) ? [{ entry, renderer }] : [];
}

function resolve_panel(entry: OwnedRecordPanel, reference: SlotReference, catalogue: WidgetCatalogue): ResolvedPanel[] {
  // Leaving `renderer` unset is the signal by which the slot host looks for a row source instead.
  if (entry.component === undefined) return [{ entry }];
  // A catalogue may have no panel lookup at all. Panels with a component are then skipped without
  // a warning, unlike an id that the lookup does not know.
  if (!catalogue.resolve_panel) return [];
  const id = widget_id(entry.module_id, entry.component);
  const renderer = catalogue.resolve_panel(id);
  if (renderer) return [{ entry, renderer }];
  console.warn(`SlotHost ${reference} : panneau ${id} absent du catalogue`);
  return [];
}

/**
 * Context values have unknown types. A number such as 12 becomes undefined, so it plays no part in
 * choosing panels.
 */
function text_of(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** The context and the layout may be new objects at every render: only their JSON form counts. */
export function useSlotResolution(
  reference: SlotReference,
  context: RawSlotContext,
  layout: FirmLayout | null = null,
  consumer_id?: string,
): ResolvedSlot | null {
  const catalogue = useWidgetCatalogue();
  const { isActive, isLoading } = useModules();
  // A caller that writes `{ entity_id: 'a' }` inline makes a new object at each render. Its JSON
  // is unchanged, so the first object is reused and the memo below holds. Without this step the
  // slot would be resolved, and its warnings logged, on every render.
  const stable_context = useStableByJson(context);
  const stable_layout = useStableByJson(layout);
  return useMemo(
    () => resolve_slot_entries(reference, stable_context, stable_layout, catalogue, isActive, isLoading, consumer_id),
    [reference, stable_context, stable_layout, catalogue, isActive, isLoading, consumer_id],
  );
}
