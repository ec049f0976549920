import { useQuery, useQueryClient } from '@tanstack/react-query';
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from 'react';
import '#bridge/protocol/objects.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { count_unread_failures, type OperationRun, recent_operations_query } from './operations.ts';
import { RunToasts } from './run-toasts.tsx';

export const NOTIFICATIONS_LAST_SEEN_KEY = 'zelu.notifications.lastSeenAt';

export type Notifications = {
  /** The runs of the last successful read. */
  notifications: readonly OperationRun[];
  /** No read has succeeded yet, and one is on its way. */
  isLoading: boolean;
  /** Set while no read has succeeded yet and the last one failed: the runs are then unknown, not absent. */
  readFailure: Error | null;
  retry: () => void;
  /** The failures that ended since the last `markAllSeen`. */
  unreadCount: number;
  markAllSeen: () => void;
  /** Opens the run's document in the workspace; does nothing without one. */
  openOperation: (document_id: string | null, title: string | null) => void;
};

export const NotificationsContext = createContext<Notifications | null>(null);

const NO_RUNS: readonly OperationRun[] = [];

export function useNotifications(): Notifications {
  const value = useContext(NotificationsContext);
  if (!value) throw new Error("useNotifications doit être utilisé à l'intérieur de <NotificationProvider>.");
  return value;
}

/** Follows the firm's recent processing runs for as long as someone is signed in. */
export function NotificationProvider({ children }: { children: ReactNode }) {
  const { requestOpenDocument } = useShellActions();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const query = useQuery({ ...recent_operations_query(keys), enabled: useCompanyId() !== null });
  const notifications = query.data ?? NO_RUNS;
  const readFailure = query.data ? null : query.error;
  const { refetch, isPending: isLoading } = query;
  const retry = useCallback(() => void refetch(), [refetch]);
  const [last_seen_at, set_last_seen_at] = useState(read_last_seen);

  const markAllSeen = useCallback(() => {
    const now = new Date().toISOString();
    set_last_seen_at(now);
    store_last_seen(now);
  }, []);

  const openOperation = useCallback<Notifications['openOperation']>(
    (document_id, title) => {
      if (document_id) requestOpenDocument(document_id, title ?? translate('core.notification_provider.document'));
    },
    [requestOpenDocument],
  );

  // A run may have made proposals or brought a site's article, and nothing else would read them again.
  const refresh_after_run = useCallback(() => {
    const site_reads = [keys.seoArticles(null), keys.seoRinFindings(null)].map((key) => key.slice(0, -1));
    for (const queryKey of [[...keys.approvals, 'count'], ...site_reads]) void client.invalidateQueries({ queryKey });
  }, [client, keys]);

  useEffect(
    () =>
      window.messageBridge?.on('notify:activate', (_event, { document_id }) =>
        openOperation(document_id, notifications.find((run) => run.document_id === document_id)?.title ?? null),
      ),
    [notifications, openOperation],
  );

  const value = useMemo(
    () => ({
      notifications,
      isLoading,
      readFailure,
      retry,
      unreadCount: count_unread_failures(notifications, last_seen_at),
      markAllSeen,
      openOperation,
    }),
    [notifications, isLoading, readFailure, retry, last_seen_at, markAllSeen, openOperation],
  );
  return (
    <NotificationsContext value={value}>
      {children}
      {/* Rows left in the cache by an earlier session are no baseline: old runs would be announced. */}
      <RunToasts
        runs={query.isFetchedAfterMount && query.isSuccess ? query.data : undefined}
        onOpen={openOperation}
        onEnded={refresh_after_run}
      />
    </NotificationsContext>
  );
}

function read_last_seen(): string | null {
  try {
    return localStorage.getItem(NOTIFICATIONS_LAST_SEEN_KEY);
  } catch {
    return null;
  }
}

function store_last_seen(time: string): void {
  try {
    localStorage.setItem(NOTIFICATIONS_LAST_SEEN_KEY, time);
  } catch {
    // Without storage the failures count as unread again after a restart.
  }
}
