/*
 * Turns what modules declare for the record panel slot into inspector tabs. The slot is resolved
 * for the selected row, then widgets are filtered by their own `applies_to` and panels by whether
 * their view has a source. What remains becomes a tab whose content is drawn by the slot
 * components, with the resolution's reference and context passed on.
 */
import { useMemo } from 'react';
import type { RecordPanelHost } from '#renderer/core/records/slots/record-panel-entry.ts';
import { SlotHost, view_source } from '#renderer/core/records/slots/slot-host.tsx';
import { useSlotResolution } from '#renderer/core/records/slots/slot-resolution.ts';
import { SlotWidgetFrame } from '#renderer/core/records/slots/slot-widget-frame.tsx';
import { useSqlSources } from '#renderer/core/records/slots/sql-sources.ts';
import { declared_key } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { RECORD_PANEL_SLOT } from '#renderer/manifest/record-panels.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import type { FirmLayout } from '#renderer/manifest/slot-layouts.ts';
import type { InspectorExtra } from '#renderer/shell/state/inspector-panels.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';

export type SettingsRowContext = {
  /** The module of the screen. */
  consumer_id: string;
  /** Empty while no row is selected. */
  entity_id: string;
  /** The projection of the row's sheet. */
  entity_type: string;
  table: string;
};

/** One inspector tab for each widget, then each panel, that modules declare for a row. Memoise `host`. */
export function useRecordPanelTabs(
  { consumer_id, entity_id, entity_type, table }: SettingsRowContext,
  layout: FirmLayout | null = null,
  host?: RecordPanelHost,
): InspectorExtra[] {
  const t = useTranslate();
  const shared_sources = useSqlSources();
  // The host's sources take precedence over the shared ones. `useSqlSources` is called in both
  // cases, because a hook must not depend on a condition.
  const sources = host?.view_sources ?? shared_sources;
  const slot = useSlotResolution(RECORD_PANEL_SLOT, { entity_id, entity_type, table }, layout, consumer_id);

  return useMemo(() => {
    if (!slot) return [];
    const { context } = slot;
    const { reference } = slot.resolution;
    // A renderer without `applies_to` yields undefined here, which counts as true, so it is
    // offered for any row.
    const offered = slot.items.filter(({ renderer }) => renderer.applies_to?.(context) ?? true);
    const widgets = offered.map(({ entry, renderer }) => ({
      value: entry.id,
      label: renderer.label,
      icon: renderer.icon ?? Icon.Puzzle,
      content: (
        <SlotWidgetFrame
          reference={reference}
          module_id={entry.module_id}
          widget_id={entry.widget_id}
          renderer={renderer}
          context={context}
        />
      ),
    }));
    // A panel that declares a view gets a tab only if `view_source` finds something for it; one
    // without a view is kept untested. The tab value joins module and panel, so a panel `x` of
    // modules `a` and `b` gives `a:x` and `b:x`.
    const panels = slot.panels
      .filter(({ entry }) => !entry.view || view_source(entry, context, sources, reference))
      .map(({ entry }) => ({
        value: `${entry.module_id}:${entry.id}`,
        label: t(declared_key(entry.label_key)),
        icon: declared_icon(entry.icon) ?? Icon.Puzzle,
        content: (
          <SlotHost
            reference={reference}
            module_id={entry.module_id}
            panel_id={entry.id}
            consumer_id={consumer_id}
            record_panel_host={host}
            context={context}
          />
        ),
      }));
    return [...widgets, ...panels];
  }, [slot, sources, consumer_id, host, t]);
}
