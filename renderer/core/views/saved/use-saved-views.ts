import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { auth_identity_query } from '#renderer/app/clients/auth-identity.ts';
import type { ViewConfig } from '../model/types.ts';
import { parse_view_config } from '../model/view-config.ts';
import {
  create_saved_view,
  delete_saved_view,
  is_changed_refusal,
  pin_view,
  read_error_text,
  rename_saved_view,
  replace_if_unchanged,
  saved_views_list_query,
  update_saved_view,
  view_pins_query,
} from './saved-view-calls.ts';
import {
  assert_view_resource_kind,
  type SavedViewDescriptor,
  type SavedViewScope,
  saved_view_descriptors,
  VIEW_NAME_MAX,
  view_configs_differ,
} from './saved-views.ts';
import { parse_view_pins, pinned_view_ids, toggle_pin_entries } from './view-pins.ts';

/** The functions keep their identity between renders. Each error is the message of that operation's last failure. */
export type SavedViews = {
  savedDescriptors: readonly SavedViewDescriptor[];
  canCreateTenant: boolean;
  isLoading: boolean;
  isError: boolean;
  errorMessage: string | undefined;
  saveView: (scope: SavedViewScope, name: string, config: ViewConfig, marks?: RequestMarks) => Promise<void>;
  /** `begun_with` is the definition that the person has changed. */
  updateViewConfig: (id: string, config: ViewConfig, begun_with: ViewConfig) => Promise<void>;
  /** `seen` is the name that the person has changed. */
  renameView: (id: string, name: string, seen?: string) => Promise<void>;
  deleteView: (id: string, on_deleted?: () => void) => void;
  saveError: string | undefined;
  updateError: string | undefined;
  renameError: string | undefined;
  deleteError: string | undefined;
  pinnedIds: ReadonlySet<string>;
  togglePin: (id: string) => void;
  pinError: string | undefined;
};

const NO_PINS: readonly string[] = [];

/** The firm's and the user's views of one resource kind, and the user's pins. Keep `default_pins` stable. */
export function useSavedViews(resource_kind: string, default_pins = NO_PINS): SavedViews {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const identity = useQuery(auth_identity_query(keys)).data;
  const views = useQuery(saved_views_list_query(keys, resource_kind));
  const { pinnedIds, togglePin, pinError } = useViewPins(resource_kind, default_pins);
  const savedDescriptors = useMemo(
    () => saved_view_descriptors(resource_kind, views.data, { ...identity, pinnedIds }),
    [resource_kind, views.data, identity, pinnedIds],
  );

  const [save, saveError] = useViewWrite(resource_kind, 'saveView');
  const [update, updateError] = useViewWrite(resource_kind, 'updateViewConfig');
  const [rename, renameError] = useViewWrite(resource_kind, 'renameView');
  const [remove, deleteError] = useViewWrite(resource_kind, 'deleteView');
  const writes = useMemo<Pick<SavedViews, 'saveView' | 'updateViewConfig' | 'renameView' | 'deleteView'>>(
    () => ({
      saveView: (scope, name, config, marks) =>
        save(() => create_saved_view({ scope, name, resource_kind, config }, marks)),
      updateViewConfig: (id, config, begun_with) =>
        update(() =>
          replace_if_unchanged(client, keys, resource_kind, {
            stored_in: (rows) => rows.find((row) => row.id === id)?.config,
            is_unchanged: (stored) =>
              !stored || [begun_with, config].some((known) => !view_configs_differ(parse_view_config(stored), known)),
            write: (marks) => update_saved_view(id, config, marks),
            message: 'core.template_library.view_changed',
          }),
        ),
      renameView: (id, name, seen) => rename(() => rename_saved_view(id, cut_text(name.trim(), VIEW_NAME_MAX), seen)),
      deleteView: (id, on_deleted) => {
        // A failure is reported through `deleteError`.
        remove(() => delete_saved_view(id)).then(on_deleted, () => {});
      },
    }),
    [client, keys, resource_kind, save, update, rename, remove],
  );

  return {
    savedDescriptors,
    canCreateTenant: identity?.role === 'admin',
    isLoading: views.isLoading,
    isError: views.isError,
    errorMessage: read_error_text(views.error),
    ...writes,
    saveError,
    updateError,
    renameError,
    deleteError,
    pinnedIds,
    togglePin,
    pinError,
  };
}

/** Runs a write and then reads the views again. */
function useViewWrite(resource_kind: string, operation: string) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const read_again = () => client.invalidateQueries({ queryKey: keys.uiViews(resource_kind) });
  const { mutateAsync, error } = useMutation({
    mutationFn: (write: () => Promise<void>) => {
      assert_view_resource_kind(resource_kind, operation);
      return write();
    },
    onSuccess: read_again,
    // After another failure the list stays: a view that is gone would take its unsaved changes along.
    onError: (failure) => (is_changed_refusal(failure) ? read_again() : undefined),
  });
  return [mutateAsync, error?.message] as const;
}

function useViewPins(resource_kind: string, default_pins: readonly string[]) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const queryKey = keys.uiViewPins;
  // The cache may have been restored from a copy written by an older version, so it is parsed at each use.
  const { data } = useQuery(view_pins_query(keys));
  const pinnedIds = useMemo(() => pinned_view_ids(parse_view_pins(data), default_pins), [data, default_pins]);

  const { mutate, error } = useMutation({
    mutationKey: queryKey,
    // Quick toggles reach the server in the order of the clicks.
    scope: { id: 'view-pins' },
    mutationFn: ({ id, pinned }: { id: string; pinned: boolean }) => {
      assert_view_resource_kind(resource_kind, 'togglePin');
      return pin_view(id, pinned);
    },
    onMutate: async ({ id, pinned }) => {
      await client.cancelQueries({ queryKey });
      const previous = parse_view_pins(client.getQueryData(queryKey));
      client.setQueryData(queryKey, toggle_pin_entries(previous, id, pinned, default_pins));
      return previous;
    },
    onError: (_error, _change, previous) => client.setQueryData(queryKey, previous),
    onSettled: () => {
      // A read made while another toggle is waiting would undo that one on screen.
      if (client.isMutating({ mutationKey: queryKey }) === 1) void client.invalidateQueries({ queryKey });
    },
  });

  const togglePin = useCallback(
    (id: string) => {
      const current = pinned_view_ids(parse_view_pins(client.getQueryData(queryKey)), default_pins);
      mutate({ id, pinned: !current.has(id) });
    },
    [client, queryKey, default_pins, mutate],
  );
  return { pinnedIds, togglePin, pinError: error?.message };
}
