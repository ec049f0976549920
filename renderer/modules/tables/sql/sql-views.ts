import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import { same_list } from '#contract/kit/lists.ts';
import { useStableByJson } from '#renderer/core/records/slots/stable-json.ts';
import { normalize_column_layout } from '#renderer/core/views/model/column-layout.ts';
import { available_templates } from '#renderer/core/views/model/templates-and-pivots.ts';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import {
  find_view,
  impose_filter_conditions,
  type SavedViewDescriptor,
  strip_filter_nodes,
  system_view_descriptors,
} from '#renderer/core/views/saved/saved-views.ts';
import { useSavedViews } from '#renderer/core/views/saved/use-saved-views.ts';
import { read_view_state, useViewStateIdentity, write_view_state } from '#renderer/core/views/saved/view-state.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { sanitize_view_config } from '../columns/config-sanitizer.ts';
import { table_default_config, table_system_views } from '../columns/declared-system-views.ts';
import { relation_column_keys } from '../columns/layout-groups.ts';
import {
  declared_layout_entries,
  has_only_family_groups,
  with_declared_groups,
  with_processes_group,
} from './declared-layout.ts';
import type { SqlReadTableProps, TrashMode } from './sql-table-props.ts';
import { useTabReopened, useTabTitle } from './tab-view.ts';
import { read_view_handoff, useFirmLayout, useSteadyConfig, useTableView, useViewHandoff } from './table-view.ts';

export type SqlViews = ReturnType<typeof useSqlViews>;

const NO_IDS: readonly string[] = [];

/** A table that declares no view gets one, named after it. */
export function sql_system_views(table: TableDeclaration): [SavedViewDescriptor, ...SavedViewDescriptor[]] {
  const own = {
    slug: 'default',
    get name() {
      return localized(table.labels);
    },
    config: table_default_config(table),
  };
  const declared = table_system_views(table);
  const [first, ...others] = declared.length > 0 ? declared : system_view_descriptors(table.id, [own]);
  if (!first) throw new Error(`Aucune vue pour la table ${table.id}`);
  return [first, ...others];
}

/** The views of a SQL table, the active one, and the ways in which another becomes active. */
export function useSqlViews(props: SqlReadTableProps) {
  const { table, initial_view, adapter_config, vues, mode = 'complet' } = props;
  const t = useTranslate();
  const is_drawn = props.render_view === undefined;
  const is_screen = is_drawn && mode === 'complet';
  const identity = useViewStateIdentity();
  const system_views = useMemo(() => sql_system_views(table), [table]);
  const saved = useSavedViews(table.id);
  const [handoff] = useState(() => (is_screen && !initial_view ? read_view_handoff(table.id) : undefined));
  const handed_off = find_view(system_views, handoff?.viewId);

  const view = useTableView(() => {
    const opened = initial_view ?? handed_off ?? system_views[0];
    const stored = is_drawn ? read_view_state(table.id, opened.id, identity) : null;
    return { view: opened, edited: stored && (adapter_config?.(stored) ?? stored), own_folding: stored !== null };
  }, adapter_config);
  const { show, fall_back } = view;

  const views = useMemo(() => [...system_views, ...saved.savedDescriptors], [system_views, saved.savedDescriptors]);
  const is_deleted = ({ id, source }: SavedViewDescriptor) =>
    is_drawn && source !== 'system' && !saved.isLoading && !saved.isError && !find_view(views, id);
  if (is_deleted(view.view)) fall_back(system_views[0]);

  const unlisted = initial_view && !find_view(views, initial_view.id) && !is_deleted(initial_view) && initial_view;
  const menu_views = useMemo(() => (unlisted ? [...system_views, unlisted] : system_views), [system_views, unlisted]);
  const active = find_view(views, view.view.id) ?? find_view(menu_views, view.view.id) ?? view.view;

  const home = initial_view ?? system_views[0];
  const [trash_mode, set_trash_mode] = useState<TrashMode>('actifs');
  // Before the hand-off, which also opens the tab again, and whose view must win.
  useTabReopened(() => {
    set_trash_mode('actifs');
    if (is_screen && active.id !== home.id) show(home);
  });

  const enabled = useRecordPanelActive() && is_screen;
  const consumed = handed_off && handoff;
  useViewHandoff({ table_id: table.id, enabled, views, loading: saved.isLoading, consumed, apply: show });

  useEffect(() => {
    vues?.enregistrer({
      active_id: active.id,
      appliquer: (view_id) => {
        const found = find_view(views, view_id);
        if (found) show(found);
        return found !== undefined;
      },
    });
    return () => vues?.enregistrer(null);
  }, [vues, views, show, active.id]);

  // The tab of a matter or of a pinned view must not carry its name over the whole table.
  const own_name = initial_view || active.id !== home.id ? active.name : null;
  const trash_name = trash_mode === 'corbeille' ? trash_title(own_name, t) : undefined;
  useTabTitle(trash_name ?? own_name, is_screen);
  return { view, active, menu_views, saved, identity, trash_mode, set_trash_mode, trash_name };
}

/** Names the view too, unless it is the table's own: its conditions also hold in the trash. */
function trash_title(view_name: string | null, t: Translate): string {
  const label = t('generated.actions.trash');
  return view_name === null ? label : t('core.common.label_detail', { label, detail: view_name });
}

/** The configuration in force and its column layout. The user's changes are kept for the next visit. */
export function useSqlConfig(
  { table, initial_view, render_view }: SqlReadTableProps,
  { view, active, identity }: SqlViews,
  descriptors: readonly FieldDescriptor[],
  relations_pending: boolean,
) {
  const { own_folding, edited, config_of } = view;
  const t = useTranslate();
  useFirmLayout(view, table.id, descriptors, !relations_pending);
  const relation_keys = useStableByJson(relation_column_keys(descriptors, true));
  const imposing = initial_view?.id === active.id ? initial_view : undefined;
  const fixed_ids = imposing?.fixed_filter_ids ?? NO_IDS;

  const in_force = useCallback(
    (config: ViewConfig, is_folded: boolean) => {
      const sanitized = sanitize_view_config(config, {
        descripteurs: descriptors,
        relationsEnAttente: relations_pending,
        templatesCables: available_templates(descriptors),
        templateParDefaut: 'table',
      });
      const grouped = with_declared_groups(sanitized.config, table, relation_keys, is_folded);
      return strip_filter_nodes(grouped, fixed_ids);
    },
    [descriptors, relations_pending, table, relation_keys, fixed_ids],
  );
  const config = useSteadyConfig(
    useMemo(() => in_force(view.config, own_folding), [in_force, view.config, own_folding]),
  );
  const untouched = useCallback(() => in_force(config_of(active), false), [in_force, config_of, active]);

  // Stored unsanitised: the trash and most templates lack columns whose settings must survive.
  const store = useEffectEvent((changed: ViewConfig) => {
    const grouped = with_declared_groups(changed, table, relation_keys, own_folding);
    if (!render_view) write_view_state(table.id, active.id, strip_filter_nodes(grouped, fixed_ids), identity);
  });
  useEffect(() => {
    if (edited) store(edited);
  }, [edited]);

  const defined = config_of(active);
  // A view that splits a family, or whose columns the user has moved, has an order of its own.
  const follows_declaration =
    view.config.unmergedFieldKeys.length === 0 && same_list(view.config.columnOrder, defined.columnOrder);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels of the groups follow the language
  const column_layout = useMemo(() => {
    const declared = declared_layout_entries(table, relation_keys);
    const is_declared_used = follows_declaration && declared.length > 0 && !has_only_family_groups(declared);
    const used = config.column_layout ?? (is_declared_used ? declared : null);
    return (
      used && normalize_column_layout(with_processes_group(used, declared, table, descriptors), descriptors).layout
    );
  }, [table, relation_keys, t, follows_declaration, config.column_layout, descriptors]);

  const fixed_conditions = useMemo(
    () => imposing?.config.filterTree.children.filter(({ id }) => fixed_ids.includes(id)) ?? [],
    [imposing, fixed_ids],
  );
  /** Saved from a screen that imposes conditions, a view keeps the same rows wherever it is applied. */
  const saved_as = (shown: ViewConfig): ViewConfig => ({
    ...shown,
    filterTree: impose_filter_conditions(shown.filterTree, imposing?.shown_as ?? fixed_conditions),
  });

  return { config, column_layout, untouched, fixed_conditions, saved_as };
}
