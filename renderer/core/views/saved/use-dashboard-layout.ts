import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { DashboardLayout } from './dashboard-layout.ts';
import {
  delete_dashboard_layout,
  read_dashboard_layout,
  type StoredDashboard,
  save_dashboard_layout,
} from './dashboard-layout-calls.ts';
import type { DashboardLayoutStore } from './legacy-dashboard-layout.ts';
import { read_error_text } from './saved-view-calls.ts';

export type DashboardLayoutPersistence = {
  /** The user's layout, else the default one. */
  layout: DashboardLayout;
  isStored: boolean;
  isPending: boolean;
  isError: boolean;
  errorMessage: string | undefined;
  read_again: () => Promise<void>;
  /** Why the machine's legacy layout was not taken over. Saving is refused until `abandonnerReprise`. */
  repriseError: string | null;
  /** The layout as it is stored. */
  stored: unknown;
  /** Rejects with a `ValueConflict` if the stored layout is another one than `seen`, which the user has changed. */
  save: (layout: DashboardLayout, seen: unknown) => Promise<void>;
  saveError: string | undefined;
  reset: () => Promise<void>;
  resetError: string | undefined;
  isMutating: boolean;
  /** Drops the legacy layout and reads again. */
  abandonnerReprise: () => Promise<void>;
};

export function useDashboardLayout(
  resource_kind: string,
  default_layout: DashboardLayout,
  legacy?: DashboardLayoutStore,
): DashboardLayoutPersistence {
  const client = useQueryClient();
  const queryKey = useQueryKeys().uiDashboard(resource_kind);
  const { data, isPending, isError, error } = useQuery({
    queryKey,
    staleTime: QUERY_FRESHNESS.liste,
    queryFn: () => read_dashboard_layout(resource_kind, legacy),
  });
  const read_again = () => client.invalidateQueries({ queryKey });
  // Writes run one after the other, so that the last arrangement is the one that stays.
  const write_options = { scope: { id: resource_kind }, onSuccess: read_again };

  const save = useMutation({
    ...write_options,
    mutationFn: ({ layout, seen }: { layout: DashboardLayout; seen: unknown }) => {
      const read = client.getQueryState<StoredDashboard | null>(queryKey);
      // Until the read has succeeded the default layout is shown, and saving it would overwrite the user's.
      if (read?.status !== 'success') throw new Error(translate('core.saved_views.save_load_failed'));
      const reason = read.data?.repriseError;
      if (reason) throw new Error(translate('core.saved_views.save_recovery_refused', { reason }));
      return save_dashboard_layout(resource_kind, read.data?.id, layout, seen);
    },
  });
  const reset = useMutation({
    ...write_options,
    mutationFn: () => delete_dashboard_layout(resource_kind, client.getQueryData<StoredDashboard | null>(queryKey)?.id),
  });

  return {
    layout: data?.layout ?? default_layout,
    isStored: Boolean(data?.id),
    isPending,
    isError,
    errorMessage: read_error_text(error),
    read_again,
    repriseError: data?.repriseError ?? null,
    stored: data?.config,
    save: (layout, seen) => save.mutateAsync({ layout, seen }),
    saveError: save.error?.message,
    reset: reset.mutateAsync,
    resetError: reset.error?.message,
    isMutating: save.isPending || reset.isPending,
    abandonnerReprise: () => {
      legacy?.purger();
      return read_again();
    },
  };
}
