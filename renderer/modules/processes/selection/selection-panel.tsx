import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useEffect, useId, useMemo, useRef, useState } from 'react';
import type { ReprocessEstimateResponse } from '#contract/documents/reprocessing.ts';
import { same_list } from '#contract/kit/lists.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { type DocumentRef, OBJECT_ACTION_IDS } from '#renderer/manifest/runtime/object-actions.ts';
import { useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { useContainerWidth } from '#renderer/ui/container-width.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { estimate_total_cost, useRelaunchEstimate } from './estimate.ts';
import { relaunch_outcome_text } from './outcomes.ts';
import { PanelNotice } from './panel-notice.tsx';
import { HelpButton, ProcessRow } from './process-row.tsx';
import { invalidate_process_views, relaunch_selection } from './relaunch.ts';
import { InterruptOutcomeText, useRunInterruption } from './run-interruption.tsx';
import {
  checkbox_state,
  item_document_ids,
  process_selection_rows,
  running_document_ids,
  type SelectionDocument,
  selection_items,
  whole_selection,
  with_pairs,
  without_unlisted,
} from './selection-rules.ts';
import {
  type ProcessSelection,
  read_selection_state,
  selection_store_key,
  update_selection_state,
  useSelectionState,
} from './selection-store.ts';
import { provenance_table_id, useLatestRuns } from './use-latest-runs.ts';

/** The panel width, in px, from which each column is shown. */
const COLUMN_MIN_WIDTHS = { model: 600, duration: 500, cost: 420 };

export type ProcessSelectionPanelProps = {
  table: string;
  documents: readonly SelectionDocument[];
  /** Allows relaunching. */
  writable: boolean;
  interrupt_writable?: boolean;
  /** Shows costs. */
  admin: boolean;
  /** Panels of one table and scope share their selection. */
  scope?: string;
};

/** The state of every process on some documents, with the means to relaunch or interrupt them. */
export function ProcessSelectionPanel(props: ProcessSelectionPanelProps) {
  const { table, documents, writable, interrupt_writable = writable, admin, scope = 'selection' } = props;
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const panel = useRef<HTMLDivElement>(null);
  const width = useContainerWidth(panel);
  const store_key = selection_store_key(useCompanyId(), table, scope);
  const state = useSelectionState(store_key);
  const [open_rows, set_open_rows] = useState<Readonly<Record<string, boolean>>>({});

  const ids = useMemo(() => documents.map(({ id }) => id), [documents]);
  const running_ids = useMemo(() => running_document_ids(documents), [documents]);
  const runs = useLatestRuns(table, ids, running_ids);
  const rows = useMemo(() => process_selection_rows(table, documents, runs.data ?? []), [table, documents, runs.data]);
  const items = useMemo(() => selection_items(table, ids, state), [table, ids, state]);
  const volume = useMemo(() => item_document_ids(items).length, [items]);
  const { estimate, is_pending, is_failed, retry } = useRelaunchEstimate(items);
  const estimated_documents = useMemo(
    () => new Map(estimate?.documents.map((document) => [document.document_id, document])),
    [estimate],
  );

  useEffect(() => {
    const held = read_selection_state(store_key);
    // A relaunch may change their order.
    const document_ids = ids.toSorted();
    if (same_list(held.document_ids, document_ids)) return;
    const outcomes = { result: null, interrupt_result: null };
    update_selection_state(store_key, { ...without_unlisted(held, ids), ...outcomes, document_ids });
  }, [store_key, ids]);

  const select = (selection: ProcessSelection) => update_selection_state(store_key, { ...selection, result: null });
  const relaunch = async () =>
    invalidate_process_views(client, keys, await relaunch_selection(store_key, table, items));
  const locked = !writable || state.pending;
  const priced = admin && estimate?.pricing_visible ? estimate : undefined;
  const columns = {
    model: width >= COLUMN_MIN_WIDTHS.model,
    duration: width >= COLUMN_MIN_WIDTHS.duration,
    cost: width >= COLUMN_MIN_WIDTHS.cost && priced !== undefined,
  };
  const pair_count = ids.length * rows.filter(({ relaunchable }) => relaunchable).length;

  function body(): ReactNode {
    if (!provenance_table_id(table))
      return <PanelNotice tone="info">{t('core.record_processes.unsupported')}</PanelNotice>;
    if (ids.length === 0) return <PanelNotice tone="info">{t('core.record_processes.selection_empty')}</PanelNotice>;
    if (runs.isError) {
      return (
        <PanelNotice tone="error" retry={() => void runs.refetch()}>
          {t('core.record_processes.read_failed')}
        </PanelNotice>
      );
    }
    if (!runs.data) return <PendingState label={t('core.record_processes.selection_loading')} className="p-2" />;
    return (
      <>
        {pair_count > 0 && (
          <AllProcessesRow
            checked={checkbox_state(state.selected.size, pair_count)}
            disabled={locked}
            onTick={(ticked) => select(whole_selection(table, ticked ? ids : []))}
          />
        )}
        <ul aria-label={t('core.record_processes.processes')}>
          {rows.map((row) => (
            <ProcessRow
              key={row.process_id}
              row={row}
              ids={ids}
              selection={state}
              estimate={estimate}
              estimatedDocuments={estimated_documents}
              columns={columns}
              disabled={locked}
              open={open_rows[row.process_id] === true}
              onOpenChange={(open) => set_open_rows({ ...open_rows, [row.process_id]: open })}
              onTick={(document_ids, ticked) => select(with_pairs(state, document_ids, row.process_id, ticked))}
            />
          ))}
        </ul>
      </>
    );
  }

  return (
    <div ref={panel} data-slot="process-selection-panel" className="flex min-w-0 flex-col">
      {body()}
      {is_failed && (
        <PanelNotice tone="error" retry={retry}>
          {t('core.record_processes.estimate_failed')}
        </PanelNotice>
      )}
      {state.result && (
        <PanelNotice tone={state.result.failure ? 'warning' : 'info'}>
          {relaunch_outcome_text(state.result, t)}
        </PanelNotice>
      )}
      {state.interrupt_result && (
        <PanelNotice tone={state.interrupt_result.failure ? 'warning' : 'info'}>
          <InterruptOutcomeText outcome={state.interrupt_result} />
        </PanelNotice>
      )}
      <div data-slot="process-selection-footer" className="flex flex-wrap items-center gap-1 p-2">
        <span role="status" className="text-small text-text-secondary">
          {admin && is_pending ? t('core.record_processes.estimate_pending') : footer_text(priced, volume, t)}
        </span>
        <HelpButton text={t('core.record_processes.reprocess_cost_help')} />
        <div className="ms-auto flex flex-wrap justify-end gap-1">
          <InterruptButton
            storeKey={store_key}
            object={interrupt_writable ? running_object(documents, running_ids) : undefined}
            disabled={state.pending}
          />
          <Button
            variant="primary"
            size="sm"
            disabled={locked || volume === 0 || is_pending || is_failed}
            onClick={() => void relaunch()}
          >
            {t('core.record_processes.reprocess_count', { count: volume })}
          </Button>
        </div>
      </div>
    </div>
  );
}

function footer_text(priced: ReprocessEstimateResponse | undefined, volume: number, t: Translate): string {
  if (!priced) return t('core.record_processes.volume', { count: volume });
  const total = estimate_total_cost(priced);
  if (total === undefined) return t('core.record_processes.not_estimable');
  return t('core.record_processes.total_cost', { cost: format_eur(total) });
}

function running_object(documents: readonly SelectionDocument[], running_ids: string[]): DocumentRef | undefined {
  const first = documents.find(({ id }) => id === running_ids[0]);
  return first && { kind: 'document', id: first.id, title: first.title, running_ids };
}

type InterruptButtonProps = { storeKey: string; object: DocumentRef | undefined; disabled: boolean };

function InterruptButton({ storeKey, object, disabled }: InterruptButtonProps) {
  const t = useTranslate();
  const interruption = useRunInterruption(storeKey);
  const { actionsFor } = useObjectActions();
  const action = object && actionsFor(object, interruption).find(({ id }) => id === OBJECT_ACTION_IDS.interrupt_runs);
  return (
    <>
      {action?.available(object) === true && (
        <Button size="sm" disabled={disabled || interruption.pending} onClick={() => void action.run(object)}>
          <Icon.Square className="size-4" />
          {t('core.record_processes.interrupt_count', { count: object?.running_ids?.length })}
        </Button>
      )}
      {interruption.dialog}
    </>
  );
}

type AllProcessesRowProps = {
  checked: boolean | 'indeterminate';
  disabled: boolean;
  onTick: (ticked: boolean) => void;
};

function AllProcessesRow({ checked, disabled, onTick }: AllProcessesRowProps) {
  const t = useTranslate();
  const id = useId();
  return (
    <div
      data-slot="process-selection-all"
      className={merge_classes(
        'flex min-h-(--row-h) items-center gap-2 border-border-subtle border-b px-2',
        checked && 'bg-accent-subtle',
      )}
    >
      <Checkbox.Root id={id} checked={checked} disabled={disabled} onCheckedChange={(next) => onTick(next === true)} />
      <label htmlFor={id} className="font-semibold text-small">
        {t('core.record_processes.all_processes')}
      </label>
    </div>
  );
}
