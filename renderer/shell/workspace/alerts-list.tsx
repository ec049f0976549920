/*
 * Filters the shared notifications with `is_unread_failure`, turns them into rows and shows them
 * in a table view with one open button per row. Data, loading state, error and retry come from the
 * notification context, so the list fetches nothing itself. The same list serves an embedded
 * panel, with a fixed height and no frame, and a tab, where it fills the space it is given.
 */
import { useCallback, useMemo } from 'react';
import { FAILURES_MAX } from '#contract/documents/document-reads.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { system_view_id } from '#renderer/core/views/saved/view-pins.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { WidgetPlacementContext } from '#renderer/ui/widget.tsx';
import { useNotifications } from './notification-provider.tsx';
import { OpenOperationButton } from './open-operation-button.tsx';
import { NOTIFICATION_FIELDS, type OperationRow, operation_row } from './operation-rows.ts';
import { is_unread_failure } from './operations.ts';

/**
 * The descriptors and the `viewId` below are both built from this kind and the slug, so change
 * them here and not at one of the uses.
 */
const RESOURCE_KIND = 'notifications:alertes';
const VIEW_SLUG = 'defaut';

/**
 * Sorted by `termine_le`, latest first. `contexte` has a width here although it is also the
 * widget's elastic column.
 */
export const ALERTS_VIEW_CONFIG: ViewConfig = {
  ...DEFAULT_VIEW_CONFIG,
  template: 'table',
  dateDisplay: 'datetime',
  sorts: [{ key: 'termine_le', desc: true }],
  columnSizing: { objet: 196, statut: 148, contexte: 128, termine_le: 152 },
};

const SYSTEM_VIEWS = system_view_descriptors(RESOURCE_KIND, [
  {
    slug: VIEW_SLUG,
    // A getter puts off the translation until the name is read; a plain property would be
    // translated while this module loads.
    get name() {
      return translate('core.notification_center.alerts');
    },
    config: ALERTS_VIEW_CONFIG,
  },
]);

type NotificationAlertsListProps = {
  /** In the bell's panel, rather than in a tab. */
  embedded?: boolean;
  /**
   * Handed to the open button of each row; the tab passes none.
   */
  onBeforeOpen?: () => void;
};

/** The recent runs that failed or degraded, seen or not. */
export function NotificationAlertsList({ embedded = false, onBeforeOpen }: NotificationAlertsListProps) {
  const t = useTranslate();
  const resolve_message = useResolveMessage();
  const { notifications, isLoading, readFailure, retry } = useNotifications();
  // Keeps the same array between renders until the notifications or the translator change.
  const rows = useMemo(
    () => notifications.filter(is_unread_failure).map((run) => operation_row(run, t)),
    [notifications, t],
  );
  // Stays the same function only while `onBeforeOpen` does, so a caller that passes an inline
  // function gets a new one at each render.
  const row_actions = useCallback(
    (row: OperationRow) => <OpenOperationButton row={row} onBeforeOpen={onBeforeOpen} />,
    [onBeforeOpen],
  );
  return (
    <ViewWidget
      title={t('core.notification_center.alerts')}
      headingLevel={embedded ? 'h4' : 'h2'}
      className={embedded ? 'rounded-none border-0 shadow-none' : undefined}
      bodyHeight={embedded ? '18rem' : 'fill'}
      resourceKind={RESOURCE_KIND}
      systemViews={SYSTEM_VIEWS}
      viewId={system_view_id(RESOURCE_KIND, VIEW_SLUG)}
      config={ALERTS_VIEW_CONFIG}
      descriptors={NOTIFICATION_FIELDS}
      data={rows}
      isLoading={isLoading}
      isError={readFailure !== null}
      errorMessage={readFailure && resolve_message(error_user_message(readFailure))}
      onRetry={retry}
      sourceNotice={
        rows.length >= FAILURES_MAX && (
          <InlineAlert tone="info" density="inline" slot="latest-alerts" className="px-2 py-1 text-small">
            {t('core.notification_center.latest_alerts', { count: rows.length })}
          </InlineAlert>
        )
      }
      rowActions={row_actions}
      rowActionsCount={1}
      elasticColumn="contexte"
      emptyTitle={t('core.notification_center.no_alert')}
      emptyDescription={t('core.notification_center.no_alert_description')}
    />
  );
}

/**
 * `min-h-0` lets the column shrink below its content, so that the list's `fill` height is bounded
 * by the tab.
 */
export function AlertsTab() {
  return (
    <WidgetPlacementContext value="fullscreen">
      <div className="flex h-full min-h-0 flex-col">
        <NotificationAlertsList />
      </div>
    </WidgetPlacementContext>
  );
}
