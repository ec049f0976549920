/*
 * Draws the primary modules as a vertical row of links, with the notifications and the account
 * menu at the bottom. The current module is worked out from the router's path. The number of
 * proposed approvals is queried only while the approvals module is active, and is handed to that
 * module's item alone. Each item is a real link: a plain click is taken over by `go_to_module`,
 * and other clicks are left to the browser.
 */
import { useQuery } from '@tanstack/react-query';
import type { MouseEvent } from 'react';
import { useHref, useLocation } from 'react-router';
import type { ApprovalListResponse } from '#contract/workspace/approvals.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { approvals_list } from '#renderer/app/clients/approvals.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { APPROVALS_MODULE_ID } from '#renderer/manifest/module-lookups.ts';
import { type ModuleEntry, module_by_path } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { NotificationBell } from '#renderer/shell/workspace/notification-bell.tsx';
import { UnreadDot } from '#renderer/shell/workspace/unread-dot.tsx';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { type GoToModule, useGoToModule } from './go-to-module.ts';
import { UserMenu } from './user-menu.tsx';

/** The column at the left edge: one button for each primary module, and the account at its foot. */
export function ActivityBar() {
  const t = useTranslate();
  const { modules, isActive } = useModules();
  // Compared by reference in the list below, so an equal copy of the entry would not be marked as
  // current.
  const current_module = module_by_path(useLocation().pathname);
  const go_to_module = useGoToModule();
  // The hook has to run on every render, so an inactive module is passed in as a flag that
  // disables the query.
  const pending_approvals = useApprovalsCount(isActive(APPROVALS_MODULE_ID));
  return (
    <nav
      data-slot="activity-bar"
      aria-label={t('core.activity_bar.modules')}
      className="flex w-(--frame) shrink-0 flex-col items-center gap-1 overflow-y-auto border-border-subtle border-r bg-surface-frame py-1 [scrollbar-width:none]"
    >
      {modules
        .filter(({ group }) => group === 'primary')
        .map((module) => (
          <ActivityItem
            key={module.id}
            module={module}
            active={module === current_module}
            badge_count={module.id === APPROVALS_MODULE_ID ? pending_approvals : undefined}
            allerAuModule={go_to_module}
          />
        ))}
      <div data-slot="activity-bar-footer" className="mt-auto flex flex-col items-center gap-1">
        <NotificationBell />
        <UserMenu />
      </div>
    </nav>
  );
}

/**
 * Sent as the limit of the request. The badge shows `total` from the answer, not the number of
 * items returned.
 */
const APPROVALS_BADGE_LIMIT = 10;

export function count_proposed_approvals(signal: AbortSignal): Promise<ApprovalListResponse> {
  return approvals_list({ status: 'proposed', limit: APPROVALS_BADGE_LIMIT, count_only: true }, signal);
}

/** Undefined while it is being read, and after a failure. The approvals screens invalidate this key. */
function useApprovalsCount(is_module_active: boolean): number | undefined {
  const company_id = useCompanyId();
  // The key extends the approvals key. Query keys match by prefix, so invalidating the approvals
  // also refreshes this count.
  const { data, isError } = useQuery({
    queryKey: [...make_query_keys(company_id).approvals, 'count'],
    // The signal lets the query abort the request when its result is no longer wanted.
    queryFn: ({ signal }) => count_proposed_approvals(signal),
    enabled: company_id !== null && is_module_active,
    staleTime: QUERY_FRESHNESS.liste,
    refetchOnWindowFocus: false,
  });
  // A failed refetch keeps the earlier data, so the error is checked first; otherwise an outdated
  // count would stay on the badge.
  return isError ? undefined : data?.total;
}

/**
 * With Ctrl held, button 0 still gives false, and the browser then opens the link in its own way.
 */
function is_plain_left_click({ button, metaKey, ctrlKey, shiftKey, altKey }: MouseEvent): boolean {
  return button === 0 && !(metaKey || ctrlKey || shiftKey || altKey);
}

type ActivityItemProps = { module: ModuleEntry; active: boolean; badge_count?: number; allerAuModule: GoToModule };

/**
 * The default of 0 covers both the modules without a badge and a count that is not known yet. With
 * a count of 3, the link's accessible name becomes the pending message for 3, while the tooltip
 * keeps the module's label.
 */
export function ActivityItem({ module, active, badge_count = 0, allerAuModule }: ActivityItemProps) {
  const t = useTranslate();
  // A resolved address on the link is what makes the clicks that `open` declines lead somewhere.
  const href = useHref(module.path);

  function open(event: MouseEvent) {
    // A click already handled elsewhere is left alone. For the rest, the default is prevented so
    // that the browser does not load the address itself while the module is opened.
    if (!is_plain_left_click(event) || event.defaultPrevented) return;
    event.preventDefault();
    allerAuModule(module);
  }

  return (
    <div className="relative flex">
      <Tooltip.Root>
        <Tooltip.Trigger>
          <a
            href={href}
            data-slot="activity-item"
            aria-label={badge_count === 0 ? module.label : t('approvals.queue.pending_count', { count: badge_count })}
            aria-current={active ? 'page' : undefined}
            draggable={false}
            onClick={open}
            className={icon_button_classes({ active })}
          >
            <module.icon />
          </a>
        </Tooltip.Trigger>
        <Tooltip.Content side="right">{module.label}</Tooltip.Content>
      </Tooltip.Root>
      <UnreadDot count={badge_count} />
    </div>
  );
}
