import { replaceEqualDeep } from '@tanstack/react-query';
import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import {
  clear_fullscreen_handoff,
  type FullscreenHandoff,
  peek_fullscreen_handoff,
} from '#renderer/core/views/host/fullscreen-handoff.ts';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { find_view, type SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { layout_view_config, useModuleColumns } from '../columns/default-layouts.ts';
import type { InitialView } from './sql-table-props.ts';

export type TableViewState = {
  view: InitialView;
  /** Null until the user changes something: the view then follows the firm's default columns. */
  edited: ViewConfig | null;
  /** The user's folding of column families wins over the declared one. */
  own_folding: boolean;
};

export type TableView = ReturnType<typeof useTableView>;
export type SetConfig = (change: (previous: ViewConfig) => ViewConfig) => void;

type FirmLayout = ReturnType<typeof layout_view_config>;

export function module_of_table(table_id: string | undefined): string | undefined {
  return MANIFEST_TABLES.find(({ id }) => id === table_id)?.module_id;
}

/** The active view of a table screen and the user's changes to it. `adapt` is applied to what is taken from a view. */
export function useTableView(start: () => TableViewState, adapt?: (config: ViewConfig) => ViewConfig) {
  const [state, set_state] = useState(start);
  const [firm_layout, set_firm_layout] = useState<FirmLayout | null>(null);

  const config_of = useCallback(
    ({ source, config, constant_columns = [] }: InitialView) => {
      // A system view that shows a family's columns one by one has an arrangement of its own.
      const follows_firm = source === 'system' && config.unmergedFieldKeys.length === 0;
      const laid_out = follows_firm && firm_layout ? { ...config, ...firm_layout } : config;
      const adapted = adapt ? adapt(laid_out) : laid_out;
      if (constant_columns.length === 0) return adapted;
      const hidden = Object.fromEntries(constant_columns.map((key) => [key, false]));
      return { ...adapted, columnVisibility: { ...adapted.columnVisibility, ...hidden } };
    },
    [firm_layout, adapt],
  );
  const { view, edited } = state;
  const config = useMemo(() => edited ?? config_of(view), [edited, view, config_of]);

  const set_config = useCallback<SetConfig>(
    (change) => set_state((held) => ({ ...held, edited: change(held.edited ?? config_of(held.view)) })),
    [config_of],
  );
  const keep_folding = useCallback(() => set_state((held) => ({ ...held, own_folding: true })), []);
  const show = useCallback(
    (shown: InitialView, own_folding = false) => set_state({ view: shown, edited: null, own_folding }),
    [],
  );
  /** The active view is gone: what the user had changed stays on screen, and can be saved as a view of their own. */
  const fall_back = useCallback((to: InitialView) => set_state((held) => ({ ...held, view: to })), []);
  return { ...state, config, config_of, set_config, keep_folding, show, fall_back, firm_layout, set_firm_layout };
}

/** Reads the firm's default columns for the view. It is a second step because the columns depend on the view. */
export function useFirmLayout(
  view: TableView,
  table_id: string,
  catalogue: readonly FieldDescriptor[],
  enabled = true,
): void {
  const { config } = useModuleColumns(module_of_table(table_id) ?? null, table_id, catalogue, enabled);
  const layout = config ? layout_view_config(config) : null;
  if (JSON.stringify(layout) !== JSON.stringify(view.firm_layout)) view.set_firm_layout(layout);
}

/** Keeps the identity of the parts that did not change, so that typing a search neither filters nor sorts again. */
export function useSteadyConfig(config: ViewConfig): ViewConfig {
  const [held, set_held] = useState(config);
  const steady = useMemo(() => replaceEqualDeep(held, config), [held, config]);
  if (steady !== held) set_held(steady);
  return steady;
}

/** The pending request to show one of this table's views. */
export function read_view_handoff(table_id: string): FullscreenHandoff | undefined {
  const handoff = peek_fullscreen_handoff();
  return handoff?.resourceKind === table_id ? handoff : undefined;
}

type HandoffInputs = {
  table_id: string;
  enabled: boolean;
  views: readonly SavedViewDescriptor[];
  /** More views may still arrive. */
  loading: boolean;
  /** The hand-off that the screen already started on. */
  consumed: FullscreenHandoff | undefined;
  apply: (view: SavedViewDescriptor) => void;
};

/** Applies a handed-off view once, as soon as it is known. */
export function useViewHandoff({ table_id, enabled, views, loading, consumed, apply }: HandoffInputs): void {
  const apply_view = useEffectEvent(apply);
  useEffect(() => {
    const handoff = enabled ? read_view_handoff(table_id) : undefined;
    if (!handoff) return;
    const view = find_view(views, handoff.viewId);
    if (!view && handoff.viewId && loading) return;
    clear_fullscreen_handoff();
    if (view && handoff !== consumed) apply_view(view);
  }, [table_id, enabled, views, loading, consumed]);
}
