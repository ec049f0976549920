import type { ReactNode } from 'react';
import { translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { canonical_widget_id } from '#renderer/manifest/slots.ts';
import { verify_contribution } from './contribution-checks.ts';
import type { RecordPanelRenderer } from './record-panel-entry.ts';
import {
  type BlockSize,
  type ContextualActionRenderer,
  type DashboardBlockEntry,
  parse_widget_id,
  qualified_slot_widgets,
  SAVED_VIEW_MODULE_ID,
  type WidgetContribution,
  type WidgetRenderer,
  widget_id,
} from './widget-contribution.ts';

type IsActive = (module_id: string) => boolean;

/** One entry of a dashboard's add menu. `menu_label` is shown under the group's heading, `label` without one. */
export type DashboardCatalogEntry = DashboardBlockEntry & { menu_label?: string; group?: string; group_id?: string };

/** By module id, in registration order. Filled once while the application loads. */
export const WIDGET_REGISTRY = new Map<string, WidgetContribution>();

let version = 0;
const listeners = new Set<() => void>();

/** Adds or replaces a module's contribution. Throws, and stores nothing, when one of its ids is ambiguous. */
export function register_widget_contribution(module_id: string, contribution: WidgetContribution): void {
  const others = [...WIDGET_REGISTRY].filter(([id]) => id !== module_id);
  verify_contribution([module_id, contribution], others);
  WIDGET_REGISTRY.set(module_id, contribution);
  notify_widget_registry();
}

export function widget_registry_version(): number {
  return version;
}

export function subscribe_widget_registry(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function notify_widget_registry(): void {
  version += 1;
  for (const listener of listeners) listener();
}

/** In manifest order. */
export function registered_module_ids(): string[] {
  return MODULE_MANIFEST.map(({ id }) => id).filter((id) => WIDGET_REGISTRY.has(id));
}

export function registry_dashboard_entries(is_active: IsActive): DashboardCatalogEntry[] {
  return MODULE_MANIFEST.filter(({ id }) => is_active(id)).flatMap((module) =>
    (WIDGET_REGISTRY.get(module.id)?.entries ?? []).map((entry) => ({
      ...entry,
      id: widget_id(module.id, entry.id),
      group: module.label,
      group_id: module.id,
      menu_label: entry.label,
      label: `${module.label} — ${entry.label}`,
    })),
  );
}

/** A block stored under a former module id is not drawn when the layout also holds it under the current one. */
export function render_registry_block(
  id: string,
  size: BlockSize,
  is_active: IsActive,
  layout_ids: readonly string[] = [],
): ReactNode {
  const found = find_contribution(id);
  if (!found || !is_active(found.moduleId)) return null;
  const current = widget_id(found.moduleId, found.localId);
  if (current !== id && layout_ids.includes(current)) return null;
  return found.contribution.render(found.localId, size) ?? null;
}

export function block_label(id: string, is_active: IsActive = () => true): string {
  const found = find_contribution(id);
  const module = MODULE_MANIFEST.find((candidate) => candidate.id === found?.moduleId);
  if (found && module && is_active(module.id)) {
    const entry = found.contribution.entries.find((candidate) => candidate.id === found.localId);
    if (entry) return `${module.label} — ${entry.label}`;
    if (found.localId.startsWith(widget_id(SAVED_VIEW_MODULE_ID, ''))) {
      return `${module.label} — ${translate('app.dashboard.saved_view')}`;
    }
  }
  return translate('app.dashboard.block_hidden');
}

/** The current id of a slot widget that is designated by a current or a former one. */
export function current_widget_id(id: string): string {
  const canonical = canonical_widget_id(id);
  const renamed = all_slot_widgets().find(
    ({ former_ids }) => former_ids.includes(id) || former_ids.includes(canonical),
  );
  return renamed?.id ?? canonical;
}

export function find_slot_widget_renderer(id: string): WidgetRenderer | null {
  const current = current_widget_id(id);
  return all_slot_widgets().find((widget) => widget.id === current)?.renderer ?? null;
}

export function find_record_panel_renderer(id: string): RecordPanelRenderer | null {
  const found = find_contribution(id);
  return found?.contribution.record_panels?.find((panel) => panel.id === found.localId)?.renderer ?? null;
}

export function find_contextual_action_renderer(id: string): ContextualActionRenderer | null {
  const found = find_contribution(id);
  return found?.contribution.contextual_actions?.find((action) => action.id === found.localId)?.renderer ?? null;
}

function find_contribution(id: string) {
  const parsed = parse_widget_id(id);
  const contribution = parsed && WIDGET_REGISTRY.get(parsed.moduleId);
  return parsed && contribution ? { ...parsed, contribution } : undefined;
}

function all_slot_widgets() {
  return [...WIDGET_REGISTRY].flatMap(([module_id, contribution]) => qualified_slot_widgets(contribution, module_id));
}
