import { createContext, type ReactNode, useContext, useMemo, useSyncExternalStore } from 'react';
import {
  current_widget_id,
  find_contextual_action_renderer,
  find_record_panel_renderer,
  find_slot_widget_renderer,
  subscribe_widget_registry,
  widget_registry_version,
} from './widget-registry.ts';

/** The lookups of the widget registry. A new catalogue is provided after each registration. */
export type WidgetCatalogue = {
  version: number;
  resolve: typeof find_slot_widget_renderer;
  resolve_panel?: typeof find_record_panel_renderer;
  resolve_action?: typeof find_contextual_action_renderer;
  current_id?: typeof current_widget_id;
};

/** Outside the provider nothing resolves. */
export const WidgetCatalogueContext = createContext<WidgetCatalogue>({ version: 0, resolve: () => null });

export function useWidgetCatalogue(): WidgetCatalogue {
  return useContext(WidgetCatalogueContext);
}

export function WidgetRegistryProvider({ children }: { children: ReactNode }) {
  const version = useSyncExternalStore(subscribe_widget_registry, widget_registry_version);
  const catalogue = useMemo<WidgetCatalogue>(
    () => ({
      version,
      resolve: find_slot_widget_renderer,
      resolve_panel: find_record_panel_renderer,
      resolve_action: find_contextual_action_renderer,
      current_id: current_widget_id,
    }),
    [version],
  );
  return <WidgetCatalogueContext value={catalogue}>{children}</WidgetCatalogueContext>;
}
