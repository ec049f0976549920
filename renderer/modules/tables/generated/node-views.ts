/*
 * Decides which view an entity table shows and turns its stored configuration into one that the
 * table's columns can carry. The first hook gathers the system, widget, saved and initial views
 * into one list, picks the first view to show and handles tab reopening and hand-offs. The second
 * hook takes that view state and the active descriptor, fits the configuration to the column
 * catalogue and then adds the declared groups. The fitted result is derived on render, and the
 * stored configuration changes when a caller goes through the returned setter.
 */
import { useCallback, useMemo, useState } from 'react';
import { useStableByJson } from '#renderer/core/records/slots/stable-json.ts';
import { normalize_column_layout } from '#renderer/core/views/model/column-layout.ts';
import { available_templates } from '#renderer/core/views/model/templates-and-pivots.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { find_view, type SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { useSavedViews } from '#renderer/core/views/saved/use-saved-views.ts';
import { useViewStateIdentity } from '#renderer/core/views/saved/view-state.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { sanitize_view_config, view_config_drift_notice } from '../columns/config-sanitizer.ts';
import { relation_column_keys } from '../columns/layout-groups.ts';
import { declared_layout_entries, with_declared_groups } from '../sql/declared-layout.ts';
import type { GeneratedTableProps } from '../sql/sql-table-props.ts';
import { useTabReopened, useTabTitle } from '../sql/tab-view.ts';
import {
  read_view_handoff,
  type SetConfig,
  type TableView,
  useFirmLayout,
  useSteadyConfig,
  useTableView,
  useViewHandoff,
} from '../sql/table-view.ts';
import type { NodeColumns } from './node-columns.ts';
import { restore_handed_off_view } from './table-view-blocks.ts';
import type { GeneratedTableData } from './use-generated-table.ts';

/** A copy of the view with another configuration; its name may be a getter that follows the language. */
function with_config(view: SavedViewDescriptor, config: ViewConfig): SavedViewDescriptor {
  return {
    ...view,
    // The spread above reads the name once and would freeze it as a plain string. This getter
    // passes each read on to the original view, so the name still follows the language.
    get name() {
      return view.name;
    },
    config,
  };
}

function with_declared_mode(view: SavedViewDescriptor, table: TableDeclaration): SavedViewDescriptor {
  // Saved and widget views keep the relation mode they were stored with. A system view takes the
  // table's declared mode, even over one in its own configuration.
  if (view.source !== 'system') return view;
  return with_config(view, {
    ...view.config,
    relation_mode: table.disposition_colonnes?.relation_mode ?? 'entity_type',
  });
}

/** The views of an entity table and the active one. */
export function useNodeViews({ table, initial_view, mode = 'complet' }: GeneratedTableProps, data: GeneratedTableData) {
  const { system_views, widget_views } = data;
  const saved = useSavedViews(table.id);
  const identity = useViewStateIdentity();
  // The initial view joins the list because the active view is looked up here by id further down.
  const views = useMemo(
    () => [...system_views, ...widget_views, ...saved.savedDescriptors, ...(initial_view ? [initial_view] : [])],
    [system_views, widget_views, saved.savedDescriptors, initial_view],
  );
  const as_shown = (chosen: SavedViewDescriptor) => with_declared_mode(chosen, table);
  // A handed-off view comes from a dashboard block, and keeps the search, filters and sorts that the user set there.
  const as_handed_off = (chosen: SavedViewDescriptor) => {
    // When nothing is restored, the chosen view's own configuration is used. The declared mode is
    // applied last, so for a system view it also wins over a restored configuration.
    const restored = restore_handed_off_view(table, { resourceKind: table.id, viewId: chosen.id }, views, identity);
    return as_shown(with_config(chosen, restored?.config ?? chosen.config));
  };

  const takes_handoff = mode === 'complet' && !initial_view;
  const [consumed] = useState(() => {
    const handoff = takes_handoff ? read_view_handoff(table.id) : undefined;
    // A hand-off counts as consumed when its view is already in the list. If it names a saved view
    // that is still loading, this stays empty and the table starts on its first system view.
    return find_view(views, handoff?.viewId) && handoff;
  });
  const view = useTableView(() => {
    // A consumed hand-off implies that there is no initial view, so the restore below is applied
    // to the handed-off view itself.
    const found = initial_view ?? find_view(views, consumed?.viewId) ?? system_views[0];
    if (!found) throw new Error(`Aucune vue pour la table ${table.id}`);
    return {
      view: consumed ? as_handed_off(found) : as_shown(found),
      edited: null,
      own_folding: found.source !== 'system',
    };
  });
  // The state holds a copy with an adjusted configuration, so the descriptor as listed now is
  // found again by id.
  const active = find_view(views, view.view.id);
  const apply = (chosen: SavedViewDescriptor) => view.show(as_shown(chosen), chosen.source !== 'system');
  const home = initial_view ?? system_views[0];
  // Before the hand-off, which also opens the tab again, and whose view must win.
  useTabReopened(() => {
    // A deleted active view has no id here, so it differs from the home view and the home view is
    // applied.
    if (mode === 'complet' && home && active?.id !== home.id) apply(home);
  });
  useTabTitle((initial_view && active?.name) ?? null, mode === 'complet' && initial_view !== undefined);
  // The panel hook comes first in the condition for `enabled`: after `&&` it would be skipped on
  // some renders, which breaks React's rule on hook order.
  useViewHandoff({
    table_id: table.id,
    enabled: useRecordPanelActive() && takes_handoff,
    views,
    // The widget views follow from the profile.
    loading: saved.isLoading || data.profil.loading,
    consumed,
    apply: (chosen) => view.show(as_handed_off(chosen), chosen.source !== 'system'),
  });

  return {
    view,
    /** Undefined once the active view has been deleted. */
    active,
    system_views,
    apply,
  };
}

type NodeConfigInputs = {
  table: TableDeclaration;
  view: TableView;
  active: SavedViewDescriptor | undefined;
  columns: NodeColumns;
  designation_source: string | null;
  /** The table's own fields are known. Until then nothing of the view is dropped or reported. */
  ready: boolean;
};

/** The active view fitted to the table's columns, and a sentence on what had to be changed. */
export function useNodeConfig({ table, view, active, columns, designation_source, ready }: NodeConfigInputs) {
  const { catalogue, descriptors, relations_pending } = columns;
  const { own_folding, config_of, set_config: store } = view;
  const t = useTranslate();
  useFirmLayout(view, table.id, catalogue, ready && !relations_pending);
  // These keys are computed again on each render and are a dependency of the memos below, so a new
  // array each time would make them all run again.
  const relation_keys = useStableByJson(relation_column_keys(catalogue, true));

  const fit_to_columns = useCallback(
    (stored: ViewConfig) => {
      const { config, rapport } = sanitize_view_config(stored, {
        descripteurs: catalogue,
        designation_source,
        relationsEnAttente: relations_pending,
        templatesCables: available_templates(descriptors),
        templateParDefaut: 'table',
      });
      // While relations are pending, their columns may not be in the catalogue yet, and
      // normalizing now would remove them from the layout.
      if (relations_pending || !config.column_layout) return { config, rapport };
      const { layout, removed_keys } = normalize_column_layout(config.column_layout, catalogue);
      // Both passes can drop the same column, so the keys are merged: `b, a` and `a, c` are
      // reported as `a, b, c`.
      return {
        config: { ...config, column_layout: layout },
        rapport: { ...rapport, removed_keys: [...new Set([...rapport.removed_keys, ...removed_keys])].sort() },
      };
    },
    [catalogue, descriptors, designation_source, relations_pending],
  );
  const fitted = useMemo(() => fit_to_columns(view.config), [fit_to_columns, view.config]);
  // The declared groups are added after the fit. A change made through `set_config` starts from
  // the fit alone, so these groups are not part of what it receives.
  const config = useSteadyConfig(
    useMemo(
      () => with_declared_groups(fitted.config, table, relation_keys, own_folding),
      [fitted, table, relation_keys, own_folding],
    ),
  );

  // A change starts from the fitted view, so that the notice about dropped columns goes away with it.
  const set_config = useCallback<SetConfig>(
    (change) => store((previous) => change(ready ? fit_to_columns(previous).config : previous)),
    [store, ready, fit_to_columns],
  );
  const untouched = useCallback(
    (stored: ViewConfig) => {
      // Takes the active view as defined, without the user's edits, through the same fit and
      // groups as `config`, so that the two can be compared. Once the view has been deleted, the
      // given configuration stands in for it.
      const defined = active ? config_of(with_declared_mode(active, table)) : stored;
      return with_declared_groups(fit_to_columns(defined).config, table, relation_keys, active?.source !== 'system');
    },
    [active, config_of, fit_to_columns, table, relation_keys],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels of the groups follow the language
  const column_layout = useMemo(() => {
    const declared = table.disposition_colonnes ? declared_layout_entries(table, relation_keys) : null;
    const used = config.column_layout ?? declared;
    // Normalizing again matters for a declared layout, which never went through the fit, and while
    // relations are pending, when the fit leaves the layout alone. The result is null when neither
    // the view nor the table has a layout.
    return used && normalize_column_layout(used, catalogue).layout;
  }, [config.column_layout, table, relation_keys, catalogue, t]);

  return {
    config,
    set_config,
    untouched,
    column_layout,
    drift: ready ? view_config_drift_notice(fitted.rapport) : null,
  };
}
