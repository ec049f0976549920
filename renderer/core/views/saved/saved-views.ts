import { sorted_json } from '#contract/kit/request-marks.ts';
import type { FirmRole } from '#renderer/app/backend/auth.ts';
import type { ViewRef } from '#renderer/manifest/runtime/object-actions.ts';
import { is_filter_group } from '../model/filter-tree.ts';
import type { FilterGroup, FilterNode, FilterTree, ViewConfig } from '../model/types.ts';
import { parse_view_config } from '../model/view-config.ts';
import { system_view_id } from './view-pins.ts';

export type SavedViewScope = 'tenant' | 'perso';
export type ViewSource = 'system' | SavedViewScope;

/** One view offered for a resource kind: declared by a module, shared by the firm, or personal. */
export type SavedViewDescriptor = {
  id: string;
  /** May be a getter that follows the language: copy a view with `with_pinned`, not by spreading it. */
  readonly name: string;
  source: ViewSource;
  config: ViewConfig;
  /** The signed-in user may rename and delete it. */
  canDelete: boolean;
  savedAt?: string;
  pinned?: boolean;
};

export type DeclaredView = { slug: string; readonly name: string; config: ViewConfig };
export type SavedViewRow = { id: string; [field: string]: unknown };
export type SavedViewReader = { userId?: string | null; role?: FirmRole | null; pinnedIds?: ReadonlySet<string> };

export const VIEW_NAME_MAX = 200;
export const DASHBOARD_RESOURCE_KIND = 'dashboard';

/** Stands for the view when none is active: its menu actions stay local. */
export const BLANK_VIEW_REF: ViewRef = {
  kind: 'view',
  id: '',
  title: '',
  resource_kind: '',
  source: 'system',
  can_manage: false,
};

export function dashboard_resource_kind(dashboard_id: string): string {
  return `${DASHBOARD_RESOURCE_KIND}:${dashboard_id}`;
}

/** Dashboard layouts and default columns are stored beside the views, but are not view configurations. */
function holds_view_configs(resource_kind: string): boolean {
  const is_dashboard =
    resource_kind === DASHBOARD_RESOURCE_KIND || resource_kind.startsWith(dashboard_resource_kind(''));
  return !is_dashboard && !resource_kind.startsWith('module_columns:');
}

export function assert_view_resource_kind(resource_kind: string, operation: string): void {
  if (holds_view_configs(resource_kind)) return;
  throw new Error(
    `use-saved-views : \`${operation}\` refuse le resource_kind « ${resource_kind} » — une DISPOSITION de tableau de bord ne s'écrit que par \`useDashboardLayout\`. Écrire un ViewConfig ici écraserait la disposition en silence.`,
  );
}

export function system_view_descriptors(
  resource_kind: string,
  declared: readonly DeclaredView[],
): SavedViewDescriptor[] {
  return declared.map((view) => ({
    id: system_view_id(resource_kind, view.slug),
    get name() {
      return view.name;
    },
    source: 'system',
    config: view.config,
    canDelete: false,
  }));
}

export function saved_view_descriptors(
  resource_kind: string,
  rows: readonly SavedViewRow[] | undefined,
  { userId, role, pinnedIds }: SavedViewReader,
): SavedViewDescriptor[] {
  if (!rows || !holds_view_configs(resource_kind)) return [];
  return rows.flatMap(({ id, name, scope, config, author_id, updated_at }): SavedViewDescriptor[] => {
    if (scope !== 'perso' && scope !== 'tenant') return [];
    return [
      {
        id,
        name: typeof name === 'string' ? name : '',
        source: scope,
        config: parse_view_config(config),
        canDelete: scope === 'tenant' ? role === 'admin' : Boolean(userId) && author_id === userId,
        savedAt: typeof updated_at === 'string' ? updated_at : undefined,
        pinned: pinnedIds?.has(id) ?? false,
      },
    ];
  });
}

export function view_ref_of({ id, name, source, canDelete }: SavedViewDescriptor, resource_kind: string): ViewRef {
  return { kind: 'view', id, title: name, resource_kind, source, can_manage: canDelete === true };
}

export function find_view(
  views: readonly SavedViewDescriptor[] | undefined,
  id: string | null | undefined,
): SavedViewDescriptor | undefined {
  return id ? views?.find((view) => view.id === id) : undefined;
}

export function views_by_ids(ids: readonly string[], views: readonly SavedViewDescriptor[]): SavedViewDescriptor[] {
  return ids.map((id) => {
    const view = find_view(views, id);
    if (!view) throw new Error(`Vue système épinglée inconnue : ${id}`);
    return view;
  });
}

/** The default pins first, in their own order, then the user's. */
export function pinned_views(
  views: readonly SavedViewDescriptor[],
  default_ids: readonly string[],
  pinned: ReadonlySet<string>,
): SavedViewDescriptor[] {
  const others = views.filter(({ id }) => !default_ids.includes(id));
  return [...views_by_ids(default_ids, views), ...others].filter(({ id }) => pinned.has(id));
}

export function with_pinned(view: SavedViewDescriptor, pinned: boolean): SavedViewDescriptor {
  return {
    ...view,
    get name() {
      return view.name;
    },
    pinned,
  };
}

/** Removes the listed nodes at any depth. */
export function strip_filter_nodes(config: ViewConfig, ids: readonly string[]): ViewConfig {
  if (ids.length === 0) return config;
  const strip = (group: FilterGroup): FilterGroup => ({
    ...group,
    children: group.children
      .filter(({ id }) => !ids.includes(id))
      .map((node) => (is_filter_group(node) ? strip(node) : node)),
  });
  return { ...config, filterTree: strip(config.filterTree) };
}

/** Every row must also pass the conditions that a screen imposes, however the tree combines its own. */
export function impose_filter_conditions(tree: FilterTree, imposed: readonly FilterNode[]): FilterTree {
  if (imposed.length === 0) return tree;
  const is_plain = tree.conjunction === 'and' || tree.children.length === 0;
  const own = is_plain ? tree.children : [{ ...tree, id: `${tree.id}-own` }];
  return { ...tree, conjunction: 'and', children: [...imposed, ...own] };
}

/** The order of object keys does not count; the order of lists does. */
export function view_configs_differ(a: ViewConfig, b: ViewConfig): boolean {
  return sorted_json(a) !== sorted_json(b);
}
