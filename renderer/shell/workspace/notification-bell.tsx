/*
 * Shows the bell with its unread count and opens a panel with the recent alerts, whose data comes
 * from the notification context. Opening the panel marks the alerts as seen, provided they could
 * be read. From the panel the user can move on to a full tab or to the journal in the settings,
 * and both ways close it first. The open state is held here and drives the popover, the button's
 * look and the marking.
 */
import { Suspense, useCallback, useEffect, useState } from 'react';
import { FAILURES_MAX } from '#contract/documents/document-reads.ts';
import {
  type FullscreenOpener,
  FullscreenOpenerContext,
  set_fullscreen_handoff,
} from '#renderer/core/views/host/fullscreen-handoff.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { unique_id_part } from '#renderer/shell/state/tab-ids.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { useNotifications } from './notification-provider.tsx';
import { UnreadDot } from './unread-dot.tsx';

/**
 * Constant, so each hand-over to fullscreen addresses the same tab.
 */
const ALERTS_TAB_ID = 'notifications:alertes';

/**
 * Imported dynamically, so the bell can be drawn before the code of the list has loaded; the
 * `Suspense` fallback holds the space meanwhile.
 */
const AlertsList = lazy_component(async () => (await import('./alerts-list.tsx')).NotificationAlertsList);
const AlertsTab = lazy_component(async () => (await import('./alerts-list.tsx')).AlertsTab);

/** Counts the failed runs that the user has not seen, and lists the recent ones in its panel. */
export function NotificationBell() {
  const t = useTranslate();
  const { isLoading, readFailure, unreadCount, markAllSeen } = useNotifications();
  const { openTab, openSettings } = useShellActions();
  const [is_open, set_open] = useState(false);
  const close = useCallback(() => set_open(false), []);

  // Handed to the list through context. The resource and view are stored before `openTab`, so they
  // are in place by the time the tab's content mounts.
  const open_fullscreen = useCallback<FullscreenOpener>(
    ({ resourceKind, viewId, title }) => {
      close();
      set_fullscreen_handoff({ resourceKind, viewId });
      // A new key, so that a tab that is already open starts again from the view that was handed over.
      openTab({ id: ALERTS_TAB_ID, title, icon: 'bell', content: <AlertsTab key={unique_id_part()} /> });
    },
    [close, openTab],
  );

  // Nobody has seen the alerts of a panel that could not list them yet.
  const is_seen = is_open && !isLoading && readFailure === null;
  // Runs when `is_seen` turns true, which may come after the opening: if the panel opens during
  // the first read, the marking waits until that read succeeds. If it fails, the count stays.
  useEffect(() => {
    if (is_seen) markAllSeen();
  }, [is_seen, markAllSeen]);

  // The popover is controlled by `is_open`, so it is closed explicitly before the settings open.
  function open_full_log() {
    close();
    openSettings('journal');
  }

  // From `FAILURES_MAX` unread failures on, the label changes to the wording for many, since the
  // count has then reached the limit. Zero is tested first and gives the plain label.
  const is_cut_off = unreadCount >= FAILURES_MAX;
  const label = t(
    unreadCount === 0
      ? 'core.notification_center.alerts'
      : is_cut_off
        ? 'core.notification_center.many_unread_alerts'
        : 'core.notification_center.unread_alerts',
    { count: unreadCount },
  );
  // The error boundary and the `Suspense` enclose the list alone. If the list fails or is still
  // loading, the button to the full log below it remains usable.
  return (
    <Popover.Root open={is_open} onOpenChange={set_open}>
      <div className="relative flex">
        <Popover.Trigger asChild>
          <button
            type="button"
            data-slot="notification-bell"
            aria-label={label}
            title={label}
            className={icon_button_classes({ active: is_open })}
          >
            <Icon.Bell />
          </button>
        </Popover.Trigger>
        <UnreadDot count={unreadCount} />
      </div>
      <Popover.Content
        data-slot="notifications-panel"
        side="right"
        align="end"
        flush
        className="w-(--notifications-panel-width) max-w-(--radix-popover-content-available-width) overflow-y-auto"
      >
        <ScopedErrorBoundary portee="panel">
          <FullscreenOpenerContext value={open_fullscreen}>
            <Suspense fallback={<div aria-busy="true" className="h-[18rem]" />}>
              <AlertsList embedded onBeforeOpen={close} />
            </Suspense>
          </FullscreenOpenerContext>
        </ScopedErrorBoundary>
        <div className="flex justify-end border-border-subtle border-t p-1">
          <Button variant="tertiary" size="sm" data-slot="open-journal" onClick={open_full_log}>
            {t('core.notification_center.view_full_log')}
          </Button>
        </div>
      </Popover.Content>
    </Popover.Root>
  );
}
