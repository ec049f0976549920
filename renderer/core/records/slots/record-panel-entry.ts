import { createContext, type ReactNode } from 'react';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import type { ObjectAction, ObjectRef } from '#renderer/manifest/runtime/object-actions.ts';
import type { SlotContext } from '#renderer/manifest/slots.ts';
import type { Outcome } from '#renderer/ui/outcome-toast.tsx';
import type { SqlSources } from './sql-sources.ts';

/** The process run that a panel shows for a record. */
export type ProcessRunSelection = {
  record: { table_id: string; row_id: string };
  process_run_id: string;
  permission_scope: string;
};

/** The selection that panels receive when their host passes none. */
export const ProcessSelectionContext = createContext<ProcessRunSelection | undefined>(undefined);

/** The reading position that a document shares with its outline. */
export type ReadingPositionStore<Position = readonly string[]> = {
  subscribe(listener: () => void): () => void;
  getSnapshot(): Position;
  publish(position: Position): void;
};

/** What a host hands to a record panel. */
export type RecordPanelHost = {
  process_selection?: ProcessRunSelection;
  title?: string;
  edit_permission?: { writable: boolean; locked_reason?: string };
  /** Receives the result of an operation that the panel ran. Without it the panel shows the result itself. */
  on_result?(result: Outcome): void;
  reading_position?: ReadingPositionStore;
  /** The host and its panel agree on what a target is. */
  on_navigate?(target: unknown): void;
  /** Replaces `useSqlSources` for table-view panels; never passed on to a panel. */
  view_sources?: SqlSources;
};
export type PanelNavigation = NonNullable<RecordPanelHost['on_navigate']>;

export type RecordPanelRenderer = {
  /** Returns nothing when the context (`entity_id`, `entity_type`, `table`) does not suit the panel. */
  render(context: SlotContext, on_navigate: PanelNavigation | undefined, host: RecordPanelHost): ReactNode;
};

/** `id` is the `component` of the panel's declaration in the manifest. */
export type RecordPanelEntry = { id: string; renderer: RecordPanelRenderer };

const is_text = (value: unknown) => typeof value === 'string';
const is_function = (value: unknown) => typeof value === 'function';

const HOST_MEMBER_CHECKS: Record<Exclude<keyof RecordPanelHost, 'view_sources'>, (value: unknown) => boolean> = {
  process_selection: (value) =>
    is_record(value) &&
    is_record(value.record) &&
    [value.record.table_id, value.record.row_id, value.process_run_id, value.permission_scope].every(is_text),
  title: is_text,
  edit_permission: (value) =>
    is_record(value) &&
    typeof value.writable === 'boolean' &&
    (value.locked_reason === undefined || is_text(value.locked_reason)),
  on_result: is_function,
  reading_position: (value) =>
    is_record(value) && [value.subscribe, value.getSnapshot, value.publish].every(is_function),
  on_navigate: is_function,
};

/** Keeps the well-formed members of a host. `fallback` is used when the host has no navigation callback. */
export function sanitize_panel_host(host: object = {}, fallback?: PanelNavigation): RecordPanelHost {
  const kept: RecordPanelHost = fallback ? { on_navigate: fallback } : {};
  for (const [member, is_well_formed] of Object.entries(HOST_MEMBER_CHECKS)) {
    const value: unknown = Reflect.get(host, member);
    if (is_well_formed(value)) Reflect.set(kept, member, value);
  }
  return kept;
}

/** The non-empty groups of a record's menu: its own actions, the destructive ones, then the global ones. */
export function group_record_actions(object: ObjectRef, actions: readonly ObjectAction[]): ObjectAction[][] {
  const offered = actions.filter(
    (action) => action.capability && action.appliesTo(object) && action.available(object) !== false,
  );
  return [
    offered.filter(({ scope, destructive }) => scope === 'entity' && !destructive),
    offered.filter(({ scope, destructive }) => scope === 'entity' && destructive),
    offered.filter(({ scope }) => scope === 'global'),
  ].filter((group) => group.length > 0);
}
