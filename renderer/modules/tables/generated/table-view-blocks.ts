import type { FullscreenHandoff } from '#renderer/core/views/host/fullscreen-handoff.ts';
import { FILTER_ROOT_ID } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterCondition, FilterTree, Row, ViewConfig } from '#renderer/core/views/model/types.ts';
import { find_view, type SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { read_view_state, type ViewStateIdentity } from '#renderer/core/views/saved/view-state.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { approved_status_condition } from '../fields/generated-fields.ts';

/** The id of the dashboard block that shows one view of a table. */
export function table_tab_id(table_id: string, view_id: string): string {
  return `table:${table_id}:${view_id}`;
}

/** The view id in a block id of this table; null for the table itself and for any other id. */
export function table_id_from_tab(id: string, table_id: string): string | null {
  const prefix = table_tab_id(table_id, '');
  return id.startsWith(prefix) ? id.slice(prefix.length) : null;
}

/** A figure opened in a tab of its own shows the rows that it counts. */
function stat_as_table(config: ViewConfig): ViewConfig {
  return config.template === 'stat' ? { ...config, template: 'table' } : config;
}

/** The view that a hand-off names, as the user last left it. */
export function restore_handed_off_view(
  table: Pick<TableDeclaration, 'id' | 'labels'>,
  handoff: FullscreenHandoff | null | undefined,
  views: readonly SavedViewDescriptor[],
  identity: ViewStateIdentity | null,
): SavedViewDescriptor | undefined {
  if (handoff?.resourceKind !== table.id || !handoff.viewId) return undefined;
  const view = find_view(views, handoff.viewId);
  const config = read_view_state(table.id, handoff.viewId, identity) ?? view?.config;
  if (!config) return undefined;
  return {
    id: handoff.viewId,
    name: view?.name ?? localized(table.labels),
    source: view?.source ?? 'perso',
    canDelete: view?.canDelete ?? false,
    config: stat_as_table(config),
  };
}

export function generated_row_id({ noeud_id }: Row): string {
  return typeof noeud_id === 'string' ? noeud_id : '';
}

export function generated_row_label({ designation }: Row): string {
  return typeof designation === 'string' ? designation : translate('generated.creation.unnamed');
}

export function approved_rows_filter(conditions: readonly FilterCondition[] = []): FilterTree {
  return { id: FILTER_ROOT_ID, conjunction: 'and', children: [approved_status_condition(), ...conditions] };
}
