/*
 * Draws the queue of proposed merges as a paged table, with a panel for the selected row and a
 * dialog for approval. `AdminQueue` holds the one `useTagMergeQueue` state that the three share.
 * The row panel edits the reason and the equivalence choice in `selection`. Rejecting calls
 * `decide` straight from that panel, while approving first sets `is_confirming` and goes through
 * the dialog's typed phrase.
 */
import { useId, useMemo } from 'react';
import { TAG_MERGE_PAGE_SIZE } from '#contract/classification/tag-merges.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Textarea } from '#renderer/ui/input.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { OutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { useServerPages } from './server-pages.tsx';
import { ConfirmationFailure, RetainChoice } from './tag-controls.tsx';
import { type Proposal, type ProposalRecord, safe_confirmation_label, status_label } from './tag-merge-proposals.ts';
import { type TagTable, useProjectionColumns, useTagTable } from './tag-tables.ts';
import { type MergeQueue, useTagMergeQueue } from './use-tag-merge-queue.ts';

const PROJECTION_ID = 'tag_merge_queue';
/**
 * `AdminQueue` passes the same `resourceKind` to the surrounding `SettingsDataset`, so that the
 * wrapper and the table name one resource.
 */
const TABLE: TagTable = {
  resourceKind: 'settings:tag_merge_queue',
  slug: 'default',
  name: 'settings.tags_settings.merge_queue',
};
/**
 * Enforced by the textarea's `maxLength`, which counts UTF-16 units: a character outside the basic
 * plane, such as many emoji, takes two.
 */
const REJECTION_REASON_MAX = 500;

const proposal_name = (row: Proposal) => row.pair;

type TagMergeQueueProps = {
  /** For anyone else the queue draws nothing and reads nothing. */
  admin: boolean;
  /** Shown instead of the firm's proposals; nothing is then read or written. */
  fixture_rows?: readonly ProposalRecord[];
  /** With `fixture_rows`: starts with the first row selected and its confirmation open. */
  initial_confirmation?: boolean;
};

/** The merges that external assistants have proposed, for an administrator to approve or reject. */
export function TagMergeQueue({ admin, ...props }: TagMergeQueueProps) {
  // The hooks live in `AdminQueue` because they can't be called conditionally. Not mounting it is
  // what keeps the reads from starting for other users.
  return admin ? <AdminQueue {...props} /> : null;
}

/**
 * Any defined `fixture_rows` selects the fixture display, even an empty array, because the test is
 * against `undefined` and not on the length.
 */
function AdminQueue({ fixture_rows, initial_confirmation = false }: Omit<TagMergeQueueProps, 'admin'>) {
  const queue = useTagMergeQueue(fixture_rows, initial_confirmation);
  const { outcome } = queue;
  // The detail read and the decision report their errors separately under the table. A failed
  // rejection has no dialog to show it, so the message here is the one the user sees.
  return (
    <div data-slot="tag-merge-queue" className="flex flex-col gap-3">
      <SettingsDataset resourceKind={TABLE.resourceKind}>
        <RowPanelHost fitsContent>
          <QueueTable queue={queue} isFixture={fixture_rows !== undefined} />
        </RowPanelHost>
        <ReadFailure message="settings.tags_settings.merge_queue_error" read={{ error: queue.detail.error }} />
        <ReadFailure message="settings.tags_settings.merge_decision_error" read={{ error: queue.decision.error }} />
      </SettingsDataset>
      <ApprovalConfirmation queue={queue} />
      <OutcomeToast {...outcome} />
    </div>
  );
}

/**
 * Joins the list, its paging and the panel of the selected row. Selecting a row goes through
 * `queue.select`, and the row then comes back as `selected`.
 */
function QueueTable({ queue, isFixture }: { queue: MergeQueue; isFixture: boolean }) {
  const t = useTranslate();
  const { list, rows, selected, selection, change, decide } = queue;
  // Disables both decision buttons while one decision is running, so a second can't be sent from
  // the panel in the meantime.
  const is_deciding = queue.decision.isPending;
  const fields = useProjectionColumns(PROJECTION_ID);
  const table = useTagTable(TABLE);
  const read_state = useReadState(list, 'settings.tags_settings.merge_queue_error');
  // Until the list has data there is no next page. `is_empty` also requires a successful read, so
  // a list that is loading or has failed isn't taken for an empty page.
  const pages = useServerPages({
    page: queue.page,
    set_page: queue.set_page,
    size: TAG_MERGE_PAGE_SIZE,
    order: 'settings.tags_settings.merge_queue_order',
    has_next: list.data?.has_more ?? false,
    is_fetching: list.isFetching,
    is_empty: list.isSuccess && rows.length === 0,
  });

  // The memo keeps the same element until one of its inputs changes. `is_deciding` must stay among
  // them, or the buttons would keep their old disabled state during a decision. A row whose status
  // isn't `proposed` shows its fields without the controls.
  const row_panel = useMemo(
    () =>
      selected && (
        <>
          <MetaLigneHorsGraphe
            module_id={projection_owner(PROJECTION_ID)}
            projection_id={PROJECTION_ID}
            record_key={selected.id}
            champs={fields}
            row={selected}
            presentation="groups"
          />
          {selected.status === 'proposed' && (
            <DecisionControls id={selected.id} {...{ selection, change, decide }} disabled={is_deciding} />
          )}
        </>
      ),
    [selected, fields, selection, change, decide, is_deciding],
  );

  // Spread after `table` in the widget, so its props win. Fixture rows drop the resource kind, the
  // read state and the paging, and show their status in the place of the row actions.
  const source = isFixture
    ? { resourceKind: undefined, rowActions: status_action, rowActionsCount: 3 }
    : { ...read_state, ...pages };
  return (
    <ViewWidget
      {...table}
      {...source}
      descriptors={fields}
      data={rows}
      rowIdentityLabel={proposal_name}
      emptyTitle={t('settings.tags_settings.merge_queue_empty')}
      activeRowId={selected?.id ?? null}
      onActiveRowChange={queue.select}
      rowPanel={row_panel}
      rowPanelTitle={selected?.pair}
    />
  );
}

/**
 * Returns a component instead of the text, because the translation hook has to run inside a
 * component and not in a row callback.
 */
const status_action = ({ status }: Proposal) => <StatusLabel status={status} />;

/**
 * A status without a translation is shown as received.
 */
function StatusLabel({ status }: { status: string }) {
  const t = useTranslate();
  return (
    <span data-slot={`tag-merge-${status}`} className="text-meta text-text-secondary">
      {status_label(status, t)}
    </span>
  );
}

type DecisionControlsProps = Pick<MergeQueue, 'selection' | 'change' | 'decide'> & { id: string; disabled: boolean };

/**
 * Approving here merely opens the confirmation, whereas rejecting writes at once. The reason is
 * optional and goes with a rejection; the equivalence choice goes with an approval. Neither is
 * sent with the other decision.
 */
function DecisionControls({ id, selection, change, decide, disabled }: DecisionControlsProps) {
  const t = useTranslate();
  const reason_id = useId();
  // The inspector receives this element one render late, which would move the caret of a controlled field. Another
  // row mounts a new field, and so does any decision, which removes these controls.
  return (
    <div
      data-slot="tag-merge-decision"
      className="sticky bottom-0 flex flex-col gap-2 border-t border-border-subtle bg-surface-raised p-3"
    >
      <RetainChoice checked={selection.retain} onChange={(retain) => change({ retain })}>
        {t('settings.tags_settings.merge_keep_equivalence')}
      </RetainChoice>
      <div className="flex flex-col gap-1">
        <Label.Root htmlFor={reason_id}>{t('settings.tags_settings.merge_reject_reason')}</Label.Root>
        <Textarea
          id={reason_id}
          rows={2}
          maxLength={REJECTION_REASON_MAX}
          defaultValue={selection.reason}
          onChange={(event) => change({ reason: event.target.value })}
        />
      </div>
      <div className="flex flex-wrap gap-2">
        <Button variant="destructive" disabled={disabled} onClick={() => change({ is_confirming: true })}>
          {t('settings.tags_settings.merge_approve')}
        </Button>
        <Button disabled={disabled} onClick={() => decide({ id, status: 'rejected', reason: selection.reason })}>
          {t('settings.tags_settings.merge_reject')}
        </Button>
      </div>
    </div>
  );
}

/**
 * Asks the administrator to type a phrase before the selected proposal is approved.
 */
function ApprovalConfirmation({ queue }: { queue: MergeQueue }) {
  const t = useTranslate();
  const { selected, selection, decision } = queue;
  // The phrase is the source label when it can be typed back exactly, and a fixed translated
  // phrase otherwise. `Invoice` is used as it is; `Invoice` with a trailing space gives null and
  // falls back.
  const label = safe_confirmation_label(selected?.['source_label']);
  const asked = decision.variables;
  // `variables` holds the arguments of the last decision. Comparing status and id keeps a failed
  // rejection, or a failed approval of another row, from appearing in this dialog.
  const error = asked?.status === 'approved' && asked.id === selected?.id ? decision.error : null;
  const details = (label !== null || error) && (
    <>
      {label !== null && <bdi className="wrap-anywhere">{selected?.pair}</bdi>}
      {error && <ConfirmationFailure message="settings.tags_settings.merge_decision_error" error={error} />}
    </>
  );
  // Closing is ignored while the decision is pending, so the dialog can't disappear before its
  // outcome is known. Confirmation is blocked while the detail is being fetched, since the row
  // shown may still change. Losing the selected row closes the dialog.
  return (
    <DestructiveConfirmDialog
      open={selection.is_confirming && selected !== undefined}
      onOpenChange={(open) => decision.isPending || queue.change({ is_confirming: open })}
      title={t('settings.tags_settings.merge_confirm_title')}
      description={t('settings.tags_settings.merge_confirm_description')}
      details={details}
      confirmLabel={t('settings.tags_settings.merge_approve')}
      confirmIcon={<Icon.Link className="size-4" />}
      confirmPhrase={label ?? t('settings.tags_merge.confirm_phrase')}
      pending={decision.isPending}
      blocked={queue.detail.isFetching}
      onConfirm={() => selected && queue.decide({ id: selected.id, status: 'approved', retain: selection.retain })}
    />
  );
}
