/*
 * Turns a saved or default layout into what the grid needs: blocks with display ids, a catalogue,
 * labels, rendering and a change handler. Stored ids are first brought to their current form, then
 * the slot is resolved twice, once as declared and once with the layout's items. Declared widgets
 * and supplements are merged into one catalogue. Changes take the reverse path: display ids are
 * mapped back to stored ids before the caller receives the layout.
 */
import type { ReactNode } from 'react';
import { type ResolvedSlot, resolve_slot_entries } from '#renderer/core/records/slots/slot-resolution.ts';
import { SlotWidgetFrame } from '#renderer/core/records/slots/slot-widget-frame.tsx';
import { same_view_signature } from '#renderer/core/records/slots/view-signature.ts';
import { type BlockSize, parse_widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import type { DashboardCatalogEntry } from '#renderer/core/records/slots/widget-registry.ts';
import { useWidgetCatalogue } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import { BLOCK_ROWS, type DashboardLayout } from '#renderer/core/views/saved/dashboard-layout.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { module_label } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { current_slot_reference, slot_declarations } from '#renderer/manifest/slots.ts';
import type { SlotReference } from '#renderer/manifest/types/slot-reference.ts';
import { unknown_block_label } from '#renderer/modules/documentation/library/dashboard-contributions.ts';
import { identify_blocks, localize_block_id, prefix_module, qualify_block_id } from './block-ids.ts';
import { UnresolvedDashboardBlock } from './unresolved-block.tsx';

/** The blocks that a dashboard draws itself, beside the widgets that modules place on its slot. */
export type BlockSupplements = {
  /**
   * Besides filling the catalogue, their `signature_vue` values hide declared widgets that show
   * the same view.
   */
  entries: readonly DashboardCatalogEntry[];
  /** Returns nothing for an id that is not one of these blocks. */
  render(id: string, size: BlockSize): ReactNode;
  label(id: string): string;
  /** A pending block is left out of the grid until its data have been read. */
  pending?(id: string): boolean;
};

export type BlockModelProps = {
  reference: SlotReference;
  layout?: DashboardLayout;
  /**
   * Takes the place of `layout` when none is given or when the given one is refused.
   */
  default_layout: DashboardLayout;
  onLayoutChange: (layout: DashboardLayout) => void;
  editing: boolean;
  /** The module whose dashboard this is. Its own blocks are stored without its prefix. */
  owner?: string;
  /** The blocks of other modules that the owner's dashboard offers too. */
  offer?: readonly string[];
  /**
   * Offered and rendered only if the slot's declaration has `accepts_firm_layout`.
   */
  supplements?: BlockSupplements;
  unresolved_explanation?: string | MessageDescriptor;
};

export type BlockModel = {
  /** With display ids. */
  layout: DashboardLayout;
  /**
   * Ids are in the owner's local form, so they can be compared with the display ids in `layout`.
   */
  catalog: readonly DashboardCatalogEntry[];
  /** More entries may still arrive. */
  catalog_pending?: boolean;
  loading: boolean;
  /** The layout was made for another slot: the default one is shown, and changes are ignored. */
  layout_refused: boolean;
  blockLabel(id: string): string;
  renderBlock(id: string, size: BlockSize): ReactNode;
  onLayoutChange(layout: DashboardLayout): void;
};

type SlotItem = ResolvedSlot['items'][number];

const EMPTY_SLOT_CONTEXT = {};

/**
 * Stands in until it is known which modules are active. Changes are dropped meanwhile, so this
 * empty layout cannot be saved over the real one.
 */
const LOADING_MODEL = {
  layout: { blocks: [] },
  catalog: [],
  loading: true,
  blockLabel: unknown_block_label,
  renderBlock: () => null,
  onLayoutChange: () => {},
};

/** Null when the slot cannot be resolved. */
export function useDashboardBlockModel(props: BlockModelProps): BlockModel | null {
  const { reference, default_layout, owner, supplements } = props;
  const registry = useWidgetCatalogue();
  const { isActive, isLoading } = useModules();
  // The result is unused, but the labels below are built during render by functions that take no
  // locale, so a language change has to run this hook again.
  useLocale();

  const layout_refused = is_layout_refused(props.layout, reference);
  // This early return must stay below the hook calls, as React needs the same hooks in the same
  // order on each render.
  if (isLoading) return { ...LOADING_MODEL, layout_refused };
  const effective = props.layout && !layout_refused ? props.layout : default_layout;

  // With the owner `annuaire`, a stored `place_count` is first qualified with that module, then
  // replaced by its current id if the registry knows one.
  const current_of = (id: string) => {
    const qualified = qualify_block_id(id, owner);
    return registry.current_id?.(qualified) ?? qualified;
  };
  const blocks = identify_blocks(effective.blocks, owner, current_of);
  const by_display_id = new Map(blocks.map((block) => [block.display_id, block]));

  // Resolved without a layout, this gives the slot's own widgets. They feed the catalogue and tell
  // which of the layout's items are additions.
  const declared = resolve_slot_entries(reference, EMPTY_SLOT_CONTEXT, null, registry, isActive, false);
  if (!declared) return null;
  // Duplicates are left out so that a widget is requested once; `added` marks an item that the
  // slot does not declare itself.
  const items = blocks
    .filter(({ duplicate }) => !duplicate)
    .map(({ current_id: id }) => ({ id, added: !declared.items.some(({ entry }) => entry.id === id) }));
  const slot = resolve_slot_entries(
    reference,
    EMPTY_SLOT_CONTEXT,
    { slot: reference, items },
    registry,
    isActive,
    false,
  );
  if (!slot) return null;

  const own = slot.resolution.declaration.accepts_firm_layout ? supplements : undefined;
  // Offered ids go through `current_of` as well, so a former id still matches the declared entry.
  const catalog = block_catalogue(declared.items, own, owner, props.offer?.map(current_of));
  const catalog_entry = (id: string) => catalog.find((entry) => entry.id === id);
  const frame = { reference: slot.resolution.reference, context: slot.context };

  // A duplicate resolves to nothing, so the widget is drawn only at its first place.
  const resolved_item = (id: string) => {
    const block = by_display_id.get(id);
    return block && !block.duplicate ? slot.items.find(({ entry }) => entry.id === block.current_id) : undefined;
  };

  // The second lookup goes through the stored id. A repeated `place_count` at index 1 has the
  // display id `duplicate:1:place_count`, which is not in the catalogue, but its stored id leads
  // to the right entry.
  const blockLabel = (id: string) => {
    const stored_id = by_display_id.get(id)?.stored.id ?? id;
    const entry = catalog_entry(id) ?? catalog_entry(localize_block_id(current_of(stored_id), owner));
    const item = resolved_item(id);
    return entry?.label ?? (item && item_label(item, owner)) ?? supplements?.label(stored_id) ?? unknown_block_label();
  };

  // Tries the slot's widget first, then the supplement. What neither can draw appears as an
  // unresolved block while editing, and as nothing otherwise or when the layout was refused.
  const renderBlock = (id: string, size: BlockSize) => {
    if (supplements?.pending?.(id)) return null;
    const item = resolved_item(id);
    if (item) {
      const { module_id, widget_id } = item.entry;
      return <SlotWidgetFrame {...frame} module_id={module_id} widget_id={widget_id} renderer={item.renderer} />;
    }

    const content = by_display_id.get(id)?.duplicate ? null : own?.render(id, size);
    if (!content) {
      if (!props.editing || layout_refused) return null;
      return <UnresolvedDashboardBlock label={blockLabel(id)} explanation={props.unresolved_explanation} />;
    }
    // The frame needs a module: the one in the id's prefix, or else the owner. With neither, the
    // content is returned unframed.
    const module_id = prefix_module(id) ?? owner;
    if (!module_id) return content;
    return (
      <SlotWidgetFrame
        {...frame}
        module_id={module_id}
        widget_id={parse_widget_id(id)?.localId ?? id}
        renderer={{ kind: 'view', label: blockLabel(id), grid: size, render: () => content }}
      />
    );
  };

  /** The height of a block that is stored without one. It is shown but not written back. */
  const implied_rows = (id: string) => {
    const block = by_display_id.get(id);
    if (!block || block.stored.rows !== undefined) return undefined;
    // The widget's own grid size takes precedence over the catalogue entry; a value outside
    // `BLOCK_ROWS` counts as no height.
    const rows = resolved_item(id)?.renderer.grid.rows ?? catalog_entry(id)?.rows;
    return is_one_of(BLOCK_ROWS, rows) ? rows : undefined;
  };

  // Undoes what was done for display. If a block stored without rows is shown with an implied 5,
  // moving it sends 5 back and the value is dropped; choosing 8 differs and is kept. A newly added
  // block has no stored form, so its id and rows pass unchanged.
  const onLayoutChange = (changed: DashboardLayout) => {
    if (layout_refused) return;
    props.onLayoutChange({
      blocks: changed.blocks.map(({ id, span, rows }) => ({
        id: by_display_id.get(id)?.stored.id ?? id,
        span,
        ...(rows !== undefined && rows !== implied_rows(id) && { rows }),
      })),
      slot: effective.slot ?? reference,
    });
  };

  const shown = blocks.map(({ stored, display_id: id }) => ({ ...stored, id, rows: stored.rows ?? implied_rows(id) }));
  return {
    layout: { blocks: shown },
    catalog,
    catalog_pending: own?.entries.some(({ id }) => own.pending?.(id)),
    loading: false,
    layout_refused,
    blockLabel,
    renderBlock,
    onLayoutChange,
  };
}

/**
 * A layout that names no slot is accepted. Otherwise both references are brought to their current
 * form before comparison, and a reference without a current form refuses the layout.
 */
function is_layout_refused(layout: DashboardLayout | undefined, reference: SlotReference): boolean {
  if (layout?.slot_invalid) return true;
  if (layout?.slot === undefined) return false;
  const current = current_slot_reference(reference, slot_declarations());
  return current === undefined || current_slot_reference(layout.slot, slot_declarations()) !== current;
}

/**
 * A widget of the owner goes by its own label; one from elsewhere is preceded by its module's
 * name.
 */
function item_label({ entry, renderer }: SlotItem, owner: string | undefined): string {
  return entry.module_id === owner ? renderer.label : `${module_label(entry.module_id)} — ${renderer.label}`;
}

/** The declared widgets, less those that a supplement shows too, then the supplements. */
function block_catalogue(
  declared: readonly SlotItem[],
  supplements: BlockSupplements | undefined,
  owner: string | undefined,
  offered_ids: readonly string[] = [],
): DashboardCatalogEntry[] {
  const added = (supplements?.entries ?? [])
    .filter(({ id }) => !supplements?.pending?.(id))
    .map((entry) => {
      const module_id = prefix_module(entry.id) ?? owner;
      const group = entry.group ?? (module_id && module_label(module_id));
      return { ...entry, group, group_id: entry.group_id ?? module_id };
    });
  const signatures = added.flatMap(({ signature_vue }) => signature_vue ?? []);
  // A widget without a signature is never treated as supplemented.
  const is_supplemented = ({ renderer: { signature_vue } }: SlotItem) =>
    signature_vue !== undefined && signatures.some((other) => same_view_signature(signature_vue, other));

  // Without an owner, widgets of all modules pass; with one, only its own and the offered ones do.
  const widgets = declared
    .filter(({ entry }) => !owner || entry.module_id === owner || offered_ids.includes(entry.id))
    .filter((item) => !is_supplemented(item))
    .map((item) => ({
      id: localize_block_id(item.entry.id, owner),
      group: module_label(item.entry.module_id),
      group_id: item.entry.module_id,
      menu_label: item.renderer.label,
      label: item_label(item, owner),
      ...item.renderer.grid,
    }));
  // Widgets come first, so a lookup by id finds the widget before a supplement with the same id.
  return [...widgets, ...added];
}
