/*
 * Turns a resolved slot into elements: framed widgets first, then record panels, each behind its
 * own boundary. Resolution decides what the slot may hold; the host then narrows it by module and
 * panel id and chooses the content of each panel. A panel with a renderer receives the context and
 * the host callbacks, while a table-view panel needs a row source that fits the record. When
 * nothing is left to draw, no wrapper is rendered at all.
 */
import { useContext } from 'react';
import type { OwnedRecordPanel } from '#renderer/manifest/record-panels.ts';
import type { FirmLayout } from '#renderer/manifest/slot-layouts.ts';
import type { SlotContext } from '#renderer/manifest/slots.ts';
import type { SlotReference } from '#renderer/manifest/types/slot-reference.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import {
  type PanelNavigation,
  ProcessSelectionContext,
  type RecordPanelHost,
  type RecordPanelRenderer,
  sanitize_panel_host,
} from './record-panel-entry.ts';
import { type RawSlotContext, useSlotResolution } from './slot-resolution.ts';
import { SlotItemBoundary, SlotWidgetFrame } from './slot-widget-frame.tsx';
import { type SqlReadFacade, type SqlSources, useSqlSources } from './sql-sources.ts';

/**
 * The table view's code is loaded when such a panel is first drawn; the boundary around the panel
 * shows the placeholder meanwhile.
 */
const RecordPanelTableView = lazy_component(
  async () => (await import('./record-panel-table-view.tsx')).RecordPanelTableView,
);

export type SlotHostProps = {
  reference: SlotReference;
  context?: RawSlotContext;
  layout?: FirmLayout | null;
  /** Shows only this module's widgets and panels. */
  module_id?: string;
  /** The module that shows the panels: its own, and those that it declares to consume. */
  consumer_id?: string;
  /** Shows only this panel, and no widget. */
  panel_id?: string;
  include_panels?: boolean;
  /** A panel that is alone takes the whole height of the host. */
  fill_host?: boolean;
  record_panel_host?: RecordPanelHost;
  /** Used when the host has no navigation callback of its own. */
  onNavigate?: PanelNavigation;
};

/** Shows the widgets, then the record panels, that active modules put into a slot. */
export function SlotHost({
  reference,
  context = {},
  layout = null,
  module_id,
  consumer_id,
  panel_id,
  include_panels = true,
  fill_host = false,
  record_panel_host = {},
  onNavigate,
}: SlotHostProps) {
  const slot = useSlotResolution(reference, context, layout, consumer_id);
  const shared_sources = useSqlSources();
  const enclosing_selection = useContext(ProcessSelectionContext);
  // Must stay below the hooks: the slot can be null on one render and resolved on the next, and
  // the hooks have to run in both cases.
  if (!slot) return null;

  // The defaults replace, they do not merge: a host that gives its own `view_sources` no longer
  // sees the shared ones, even for tables missing from its map.
  const { view_sources = shared_sources, process_selection = enclosing_selection } = record_panel_host;
  const host = sanitize_panel_host({ ...record_panel_host, process_selection }, onNavigate);
  // Used in the panel keys, so another record remounts its panels. A numeric id 12 becomes '12'
  // here, yet `view_source` tests the raw value and accepts strings only.
  const entity_id = String(slot.context.entity_id ?? '');
  const is_of_module = (entry: { module_id: string }) => module_id === undefined || entry.module_id === module_id;

  const widgets = panel_id === undefined ? slot.items.filter(({ entry }) => is_of_module(entry)) : [];
  // Panels without a usable source are dropped at this stage, so the counts below cover only what
  // is really drawn.
  const panels = slot.panels
    .filter(({ entry }) => include_panels && is_of_module(entry) && (panel_id === undefined || entry.id === panel_id))
    .flatMap(({ entry, renderer }) => {
      // The renderer is not called here but inside a component of its own. A throw then happens
      // below the item's boundary instead of breaking the whole host.
      if (renderer) return { entry, content: <PanelRenderer renderer={renderer} context={slot.context} host={host} /> };
      const source = view_source(entry, slot.context, view_sources, reference);
      return source
        ? { entry, content: <RecordPanelTableView panel={entry} entity_id={entity_id} source={source} /> }
        : [];
    });
  if (widgets.length === 0 && panels.length === 0) return null;

  // A second panel or a single widget turns this off. With two panels, for example, each keeps its
  // natural height even when `fill_host` is set.
  const fills = fill_host && panels.length === 1 && widgets.length === 0;
  return (
    <div data-slot="slot-host" data-reference={slot.resolution.reference} className="contents">
      {widgets.map(({ entry, renderer }) => (
        <SlotWidgetFrame
          key={entry.id}
          reference={slot.resolution.reference}
          module_id={entry.module_id}
          widget_id={entry.widget_id}
          renderer={renderer}
          context={slot.context}
        />
      ))}
      {panels.map(({ entry, content }) => (
        <div
          key={`${entry.module_id}:${entry.id}:${entity_id}`}
          data-panel={entry.id}
          className={fills ? 'flex h-full min-h-0 flex-1 flex-col' : undefined}
        >
          <SlotItemBoundary>{content}</SlotItemBoundary>
        </div>
      ))}
    </div>
  );
}

type PanelRendererProps = { renderer: RecordPanelRenderer; context: SlotContext; host: RecordPanelHost };

export function PanelRenderer({ renderer, context, host }: PanelRendererProps) {
  return renderer.render(context, host.on_navigate, host);
}

/** Where a table-view panel reads its rows; undefined when the panel does not apply to this record. */
export function view_source(
  { id, module_id, view, owner_table, owner_projection }: OwnedRecordPanel,
  { entity_id, entity_type, table }: SlotContext,
  sources: SqlSources,
  reference: SlotReference,
): SqlReadFacade | undefined {
  if (!view || typeof entity_id !== 'string' || entity_id.trim() === '') return undefined;
  // An owner left undefined sets no condition. When both are given, both must match: the table
  // against `table`, the projection against `entity_type`.
  if (owner_table !== undefined && owner_table !== table) return undefined;
  if (owner_projection !== undefined && owner_projection !== entity_type) return undefined;
  const source = sources.get(view.table);
  // Reached only once the panel applies to the record, so panels meant for other records do not
  // warn. The caller leaves the panel out when the source is undefined.
  if (!source) console.warn(`SlotHost ${reference} : source ${view.table} absente pour le panneau ${module_id}:${id}`);
  return source;
}
