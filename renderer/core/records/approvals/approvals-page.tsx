/*
 * Shows the approval queue as a table, with the open proposal and its decision buttons below and a
 * dialog that confirms the choice. State and server calls live in `useApprovalQueue`; the
 * components read that one object and call back into it. Opening a row sets the active proposal, a
 * button in the panel sets the pending decision, and confirming in the dialog sends it. The rest
 * is mostly focus handling, which finds its targets through data attributes, so the markup and the
 * selectors have to change together.
 */
import { type KeyboardEvent, useCallback, useEffect, useMemo, useRef } from 'react';
import type { ApprovalDecision } from '#contract/workspace/approvals.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { CELL_SELECTOR, force_focus } from '#renderer/core/views/cells/cell-focus.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { APPROVALS_MODULE_ID } from '#renderer/manifest/module-lookups.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { MetaLigneHorsGraphe } from '../sheet/projection-sheet.tsx';
import { type ApprovalRow, offers_equivalence, status_filter_field } from './approval-rows.ts';
import { APPROVALS_PAGE_SIZE, type ApprovalQueue, useApprovalQueue } from './use-approval-queue.ts';

const PROJECTION_ID = 'approval_queue';
/**
 * Shared by the system view and the widget, which must name the same resource.
 */
const RESOURCE_KIND = 'approvals:approval_queue';
/**
 * Ties the label to the checkbox, so that a click on the text toggles it.
 */
const RETAIN_FIELD_ID = 'approval-retain-equivalence';

/**
 * Built once at module level, so the widget gets the same object on every render.
 */
const VIEW_CONFIG: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table' };
const SYSTEM_VIEWS = system_view_descriptors(RESOURCE_KIND, [
  {
    slug: 'default',
    // A getter looks the title up on each read of `name`, where a plain property would keep the
    // text from when the module loaded.
    get name() {
      return translate('approvals.queue.title');
    },
    config: VIEW_CONFIG,
  },
]);

/**
 * Typed as a full record, so a decision added to the contract without a label fails to compile.
 */
const DECISION_LABELS: Record<ApprovalDecision, TextKey> = {
  approve: 'approvals.actions.approve',
  reject: 'approvals.actions.reject',
};

/**
 * These selectors join the table, the panel and the keyboard code. `DECISIONS` must match the slot
 * set in `ProposalPanel`; if one is renamed alone, Enter stops reaching the buttons without any
 * error.
 */
const ROW = '[data-row-id]';
const ROW_ACTIONS = '[data-slot="row-actions"]';
const DECISIONS = '[data-slot="approval-decisions"]';

/**
 * A proposal that could not be named is identified by its source instead.
 */
const row_label = (row: ApprovalRow) => row.proposal ?? row.label;

/** The firm's proposals that wait for a person's decision, newest first. */
export function ApprovalsPage() {
  const t = useTranslate();
  const locale = useLocale();
  const queue = useApprovalQueue();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list redraws the labels in the new language
  const fields = useMemo(() => projection_column_descriptors(APPROVALS_MODULE_ID, PROJECTION_ID), [locale]);
  // Prefers the row from the latest read, so that new labels reach the panel and the next request.
  // Once the proposal has left the list, the copy kept at opening is used.
  const active_row = queue.rows.find(({ id }) => id === queue.active?.id) ?? queue.active;

  // A decided proposal loses its buttons, so the focus moves to the next one.
  const root = useRef<HTMLDivElement>(null);
  // `next_id` is undefined when the decided proposal had no neighbour on the page.
  const { is_saved, next_id = '' } = queue;
  // Opening another proposal clears `is_saved`, so it turns true again after the next decision and
  // the effect runs again.
  useEffect(() => {
    if (!is_saved || !root.current) return;
    // The id contains back-end codes, so it is escaped before it goes into a selector.
    const next = `[data-row-id="${CSS.escape(next_id)}"] ${ROW_ACTIONS} button`;
    // If no such row is shown, for instance after going back a page, the focus goes to the page
    // root instead of being lost.
    force_focus(root.current.querySelector<HTMLElement>(next) ?? root.current);
  }, [is_saved, next_id]);

  return (
    <div ref={root} data-slot="approvals-page" className="flex min-h-0 flex-1 flex-col gap-3 p-4 outline-none">
      <div className="flex min-h-48 flex-1 flex-col" onKeyDownCapture={go_to_decisions}>
        <QueueView queue={queue} fields={fields} />
      </div>
      {active_row && <ProposalPanel key={active_row.id} row={active_row} fields={fields} queue={queue} />}
      {queue.failure && !queue.pending && <DecisionError queue={queue} />}
      {queue.is_saved && (
        <InlineAlert tone="info" slot="approval-decision-saved">
          {t('approvals.queue.decision_saved')}
        </InlineAlert>
      )}
      <DecisionDialog queue={queue} />
    </div>
  );
}

/** Enter on a row, or on a value in it, leads to the decisions, like the row's own button. */
function go_to_decisions(event: KeyboardEvent) {
  // Runs in the capture phase, before handlers deeper in the table see the key. `currentTarget` is
  // the wrapper around the table, not the row.
  const { key, target, currentTarget: queue } = event;
  // Enter on something else, such as a button inside a row, keeps its usual effect.
  if (key !== 'Enter' || !(target instanceof HTMLElement) || !target.matches(`${ROW}, ${CELL_SELECTOR}`)) return;
  const row = target.closest<HTMLElement>(ROW);
  if (!row) return;
  // Otherwise the key would also press the button that gets the focus.
  event.preventDefault();
  // Keeps the table's own key handlers from acting on the same press.
  event.stopPropagation();
  // The row is already open, so its panel exists and can take the focus at once. The panel is a
  // sibling of the wrapper, hence the search from the parent.
  if (row.ariaCurrent) return queue.parentElement?.querySelector<HTMLElement>(`${DECISIONS} button`)?.focus();
  // The row is closed and its panel does not exist yet. The focus goes to the row's button before
  // the click, because the new panel takes the focus only if it finds it among row actions.
  const preview = row.querySelector<HTMLElement>(`${ROW_ACTIONS} button`);
  preview?.focus();
  preview?.click();
}

type QueueProps = { queue: ApprovalQueue; fields: readonly FieldDescriptor[] };

/**
 * Hands the table one page of rows and leaves filtering and paging to the server: changes go back
 * to the hook, which reads again. A filter that cannot be applied leads to no read at all, so the
 * table is empty and both the notice and the empty title say why.
 */
function QueueView({ queue, fields }: QueueProps) {
  const t = useTranslate();
  const { tree, change_filter, page, set_page, is_filter_applied } = queue;
  const { data, isLoading, isFetching, refetch } = queue.read;
  // Until a page has been read, there is no next page to go to.
  const has_next = data?.has_next ?? false;

  // Memoised so that the widget gets a new filter object only when the tree, its handler or the
  // translator changes.
  const filter = useMemo(
    () => ({ fields: [status_filter_field(t)], tree, onTreeChange: change_filter }),
    [t, tree, change_filter],
  );
  // Pages count from zero, so page 0 has no previous one.
  const pagination = useMemo(
    () => ({
      pageIndex: page,
      pageSize: APPROVALS_PAGE_SIZE,
      hasPrevious: page > 0,
      hasNext: has_next,
      isFetching,
      // Holds the page at zero or above, since a negative one would give a negative offset in the
      // list call.
      onPrevious: () => set_page(Math.max(0, page - 1)),
      onNext: () => set_page(page + 1),
      orderLabel: t('approvals.queue.order'),
    }),
    [page, has_next, isFetching, set_page, t],
  );
  // Drops the promise, because the outcome arrives through the query state.
  const retry = useCallback(() => void refetch(), [refetch]);
  const filter_notice = (
    <InlineAlert tone="warning" slot="approval-filter" className="m-2">
      {t('approvals.queue.filter_not_applied')}
    </InlineAlert>
  );

  return (
    <ViewWidget
      title={t('approvals.queue.title')}
      headingLevel="h2"
      resourceKind={RESOURCE_KIND}
      systemViews={SYSTEM_VIEWS}
      viewId={SYSTEM_VIEWS[0]?.id}
      config={VIEW_CONFIG}
      descriptors={fields}
      data={queue.rows}
      rowIdentityLabel={row_label}
      isLoading={isLoading}
      isError={queue.is_error}
      errorMessage={t('approvals.queue.error')}
      onRetry={retry}
      emptyTitle={t(is_filter_applied ? 'approvals.queue.empty' : 'approvals.queue.filter_not_applied')}
      sourceNotice={is_filter_applied ? undefined : filter_notice}
      serverFilter={filter}
      serverPagination={pagination}
      activeRowId={queue.active?.id ?? null}
      onActiveRowChange={queue.activate}
      bodyHeight="fill"
      largeurs_adaptatives
    />
  );
}

/**
 * The page keys this panel by row id, so each proposal mounts a fresh one and the mount effect
 * below runs once for each. The decision taken here is only stored as pending; the dialog sends
 * it.
 */
function ProposalPanel({ row, fields, queue }: QueueProps & { row: ApprovalRow }) {
  const t = useTranslate();
  // Without a proposal text the user cannot see what is being judged, so no decision is offered
  // even if the back end lists some. A notice then stands in for the buttons while the status is
  // 'proposed'.
  const decisions = row.proposal ? row.available_decisions : [];

  // Takes the focus: every table cell is a tab stop, so these buttons would be hundreds of Tab presses away.
  const actions = useRef<HTMLDivElement>(null);
  // Moves the focus only when it was on a row's action button. After a plain click on a cell it
  // stays in the table.
  useEffect(() => {
    if (document.activeElement?.closest(ROW_ACTIONS)) actions.current?.querySelector('button')?.focus();
  }, []);

  return (
    <section
      aria-label={row.label}
      className="flex max-h-[60%] shrink-0 flex-col overflow-hidden rounded-md border border-border-subtle bg-surface-raised"
    >
      <div className="min-h-0 overflow-y-auto">
        <MetaLigneHorsGraphe
          module_id={APPROVALS_MODULE_ID}
          projection_id={PROJECTION_ID}
          record_key={row.id}
          champs={fields}
          row={row}
          presentation="groups"
        />
      </div>
      <div
        ref={actions}
        data-slot="approval-decisions"
        className="flex flex-wrap items-center gap-2 border-t border-border-subtle p-3 empty:hidden"
      >
        {row.proposal && <p className="min-w-0 grow basis-64 text-body font-medium wrap-anywhere">{row.proposal}</p>}
        {decisions.map((decision) => (
          <Button
            key={decision}
            variant={decision === 'approve' ? 'primary' : 'secondary'}
            disabled={queue.is_deciding}
            onClick={() => queue.set_pending({ row, decision })}
          >
            {t(DECISION_LABELS[decision])}
          </Button>
        ))}
        {decisions.length === 0 && row.status === 'proposed' && (
          <InlineAlert tone="info" slot="approval-unavailable" className="w-full">
            {t('approvals.queue.unsupported')}
          </InlineAlert>
        )}
      </div>
    </section>
  );
}

/**
 * Stays mounted and opens whenever a decision is pending, so clearing `pending` is what closes it.
 */
function DecisionDialog({ queue }: { queue: ApprovalQueue }) {
  const t = useTranslate();
  const { pending } = queue;
  const is_rejection = pending?.decision === 'reject';
  // The choice appears for an approval whose row offers it, by the same test that puts it in the
  // request.
  const asks_equivalence = pending !== null && offers_equivalence(pending);
  // While the dialog is open the failure is shown here; the page shows it only when nothing is
  // pending, so it never appears twice.
  const details = (queue.failure || asks_equivalence) && (
    <>
      {queue.failure && <DecisionError queue={queue} />}
      {asks_equivalence && (
        <div className="flex items-center gap-2">
          <Checkbox.Root
            id={RETAIN_FIELD_ID}
            checked={queue.retains_equivalence}
            onCheckedChange={(checked) => queue.set_retains_equivalence(checked === true)}
          />
          <Label.Root htmlFor={RETAIN_FIELD_ID}>{t('approvals.queue.retain_equivalence')}</Label.Root>
        </div>
      )}
    </>
  );
  // A request to close is ignored while the decision is being sent, so the user does not lose
  // sight of its outcome. With nothing pending, the label falls back to the approve text because a
  // label is still needed.
  return (
    <DestructiveConfirmDialog
      open={pending !== null}
      onOpenChange={(open) => open || queue.is_deciding || queue.set_pending(null)}
      title={t('approvals.queue.confirm_title')}
      description={pending?.row.proposal ?? t('approvals.queue.confirm_description')}
      details={details}
      confirmLabel={t(DECISION_LABELS[pending?.decision ?? 'approve'])}
      confirmVariant={is_rejection ? 'destructive' : 'primary'}
      confirmIcon={is_rejection ? <Icon.X className="size-4" /> : <Icon.Check className="size-4" />}
      pending={queue.is_deciding}
      onConfirm={queue.confirm}
    />
  );
}

/**
 * Used in the dialog and on the page. Its button clears the pending decision and the error and
 * reads the queue again, so it also closes the dialog.
 */
function DecisionError({ queue }: { queue: ApprovalQueue }) {
  const t = useTranslate();
  return (
    <InlineAlert
      tone="error"
      slot="approval-decision-error"
      action={
        <Button size="sm" onClick={queue.refresh}>
          {t('approvals.queue.refresh')}
        </Button>
      }
    >
      {queue.failure}
    </InlineAlert>
  );
}
