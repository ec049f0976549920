import type { QueryClient } from '@tanstack/react-query';
import { type RequestMarks, value_mark } from '#contract/kit/request-marks.ts';
import {
  SAVED_VIEW_PINS_CALL,
  SAVED_VIEWS_CALL,
  type SavedViewPinsResponse,
  type SavedViewsRequest,
} from '#contract/workspace/saved-views.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { invoke_function, is_failed_call } from '#renderer/app/clients/function-calls.ts';
import { replace_values } from '#renderer/app/clients/value-edits.ts';
import { CapabilityError, capability_error_text, capability_refusal } from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_status } from '#renderer/app/errors/invoke-errors.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { object_menu_action } from '#renderer/manifest/runtime/object-menu-calls.ts';
import type { SavedViewRow, SavedViewScope } from './saved-views.ts';
import { parse_view_pins } from './view-pins.ts';

/** A view configuration or a dashboard layout. */
type StoredConfig = Record<string, unknown>;

const NEW_VIEW_ID = 'system:view:create';

export function saved_views_read(request: SavedViewsRequest): Promise<SavedViewRow[]> {
  return invoke_function(SAVED_VIEWS_CALL, request);
}

export function saved_view_pins_read(): Promise<SavedViewPinsResponse> {
  return invoke_function(SAVED_VIEW_PINS_CALL, {});
}

/** The reads throw the client library's own errors, whose messages are technical and in English. */
export function read_error_text(error: Error | null): string | undefined {
  const message = error?.message;
  return is_failed_call(error) ? capability_error_text(capability_error_from_status(error)) : message;
}

export const saved_views_list_query = (keys: QueryKeys, resource_kind: string) => ({
  queryKey: keys.uiViews(resource_kind),
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: () => saved_views_read({ projection: 'list', resource_kind }),
});

type ViewReplacement = {
  /** The configuration that is replaced, as the back end gives it. */
  stored_in: (views: readonly SavedViewRow[]) => unknown;
  /** Whether it is still what the person began with. */
  is_unchanged: (stored: unknown) => boolean;
  write: (marks: RequestMarks) => Promise<unknown>;
  /** Says that it has changed. */
  message: TextKey;
};

/**
 * A view is saved whole. This reads the stored views again, and refuses once if somebody has changed the one that a person
 * is about to replace since they began. The back end refuses a change that was saved after this reading: it is read again.
 */
export async function replace_if_unchanged(
  client: QueryClient,
  keys: QueryKeys,
  resource_kind: string,
  { stored_in, is_unchanged, write, message }: ViewReplacement,
): Promise<void> {
  const { queryKey, queryFn } = saved_views_list_query(keys, resource_kind);
  for (const is_last of [false, true]) {
    const views = await queryFn().catch((error: unknown) => {
      throw error instanceof Error ? new Error(read_error_text(error)) : error;
    });
    const stored = stored_in(views);
    if (!is_unchanged(stored)) {
      client.setQueryData(queryKey, views);
      throw capability_refusal('content_conflict', message);
    }
    try {
      await write({ replaced_value: await value_mark(stored) });
      return;
    } catch (error) {
      if (is_last || !is_changed_refusal(error)) throw error;
    }
  }
}

/** The person now knows of the other change, and may replace it. */
export const is_changed_refusal = (error: unknown) =>
  error instanceof CapabilityError && error.capability_error.code === 'content_conflict';

/** One list for all resource kinds. */
export const view_pins_query = (keys: QueryKeys) => ({
  queryKey: keys.uiViewPins,
  staleTime: QUERY_FRESHNESS.liste,
  queryFn: async () => parse_view_pins(await saved_view_pins_read()),
});

type NewView = { scope: SavedViewScope; name: string; resource_kind: string; config: StoredConfig };

export async function create_saved_view(view: NewView, marks?: RequestMarks): Promise<void> {
  await object_menu_action({ kind: 'view', object_id: NEW_VIEW_ID, action_id: 'view-save', ...view }, marks);
}

export async function update_saved_view(object_id: string, config: StoredConfig, marks?: RequestMarks): Promise<void> {
  await object_menu_action({ kind: 'view', object_id, action_id: 'view-save', config }, marks);
}

/** Writes a name in place of the one that the person has seen. */
export async function rename_saved_view(object_id: string, name: string, seen?: string): Promise<void> {
  await replace_values(`view ${object_id} name`, { seen: { name: seen }, changes: { name } }, (_values, marks) =>
    object_menu_action({ kind: 'view', object_id, action_id: 'view-rename', name }, marks),
  );
}

export async function delete_saved_view(object_id: string): Promise<void> {
  await object_menu_action({ kind: 'view', object_id, action_id: 'view-delete' });
}

export async function pin_view(object_id: string, pinned: boolean): Promise<void> {
  await object_menu_action({ kind: 'view', object_id, action_id: 'view-pin', pinned });
}
