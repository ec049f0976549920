/*
 * Draws one process of the selection panel as a disclosure row, with a line for each listed
 * document inside it. The row combines the current selection with the estimate to decide what is
 * ticked, what would run and which model and cost to show. It keeps no selection of its own: a
 * tick goes up through `onTick`, and the new state comes back through the props. The panel may
 * cover more documents than the row lists, so the main checkbox and its counts work on all ids,
 * while the inner lines work on one document each.
 */
import { type ComponentProps, type ReactElement, useId, useMemo } from 'react';
import type { ReprocessEstimateDocument, ReprocessEstimateResponse } from '#contract/documents/reprocessing.ts';
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { process_short_label } from '#renderer/core/processes/process-labels.ts';
import {
  PROCESS_STATE_LABELS,
  process_state_badge,
  process_state_reason_text,
  process_state_tone,
} from '#renderer/core/processes/process-states.ts';
import type { ProcessState } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { estimate_line, process_estimate, will_run } from './estimate.ts';
import { RELAUNCH_REFUSAL_KEYS } from './outcomes.ts';
import {
  checkbox_state,
  type DocumentLine,
  type ProcessSelectionRow,
  run_duration_text,
  selection_key,
} from './selection-rules.ts';
import type { ProcessSelection } from './selection-store.ts';

/**
 * The spread comes first so that the two entries after it override the shared labels in this
 * panel.
 */
const STATE_LABELS: Record<ProcessState, TextKey> = {
  ...PROCESS_STATE_LABELS,
  succeeded: 'core.record_processes.success',
  never_run: 'core.record_processes.never_run',
};
/**
 * Also fixes the order of the count badges. A state outside this list gets no badge in the row
 * header, though a document line still shows it.
 */
const COUNTED_STATES = ['failed', 'running', 'succeeded', 'partial', 'never_run'] as const;
const NOTE_CLASSES = 'text-meta text-text-secondary';

export type ProcessRowProps = {
  row: ProcessSelectionRow;
  /** All the documents of the panel, listed under the row or not. */
  ids: readonly string[];
  selection: ProcessSelection;
  estimate: ReprocessEstimateResponse | undefined;
  /**
   * Keyed by document id; a document without an entry simply has no estimate to show.
   */
  estimatedDocuments: ReadonlyMap<string, ReprocessEstimateDocument>;
  columns: { model: boolean; duration: boolean; cost: boolean };
  disabled: boolean;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Receives the documents to change and their new state; the process is not passed, so the
   * handler must already know which row it serves.
   */
  onTick: (document_ids: readonly string[], ticked: boolean) => void;
};

/** One process: its states over all documents, and under it a line for each document. */
export function ProcessRow(props: ProcessRowProps) {
  const { row, ids, selection, estimate, columns } = props;
  const { process_id, relaunchable } = row;
  const t = useTranslate();
  const more_id = useId();
  const label = process_short_label(process_id);

  // A process that cannot be relaunched alone has no tick of its own to look up. It appears ticked
  // when the whole document is, which is what `root_documents` records.
  const ticked = useMemo(() => {
    const { selected, root_documents } = selection;
    return new Set(
      ids.filter((id) => (relaunchable ? selected.has(selection_key(id, process_id)) : root_documents.has(id))),
    );
  }, [ids, selection, process_id, relaunchable]);
  // Depends on the selected keys alone, so a change elsewhere in the selection object does not
  // walk the estimate again.
  const plan = useMemo(
    () => process_estimate(estimate, process_id, selection.selected),
    [estimate, process_id, selection.selected],
  );
  // True also for a process nobody ticked but which the estimate would run, so that its model and
  // cost are still visible.
  const is_planned = ticked.size > 0 || plan.will_run;
  const left_out = ids.length - row.documents.length;
  // Ticks the user cannot see in the list. With 10 ids, 4 of them listed, and 5 ticked of which 3
  // are listed, 6 are left out and 2 of those are ticked.
  const ticked_left_out = ticked.size - row.documents.filter(({ id }) => ticked.has(id)).length;
  const more_text = [
    t('core.record_processes.more_documents', { count: left_out }),
    ...(ticked_left_out > 0 ? [t('core.record_processes.selected_outside_view', { count: ticked_left_out })] : []),
  ].join(' · ');

  // Ticking here covers all ids, including documents not listed under the row. That is why the
  // checkbox is described by the note on the ones left out; the description is dropped when that
  // note is not rendered. An indeterminate value is not `true`, so it would be passed on as
  // unticked.
  const checkbox = (
    <Checkbox.Root
      aria-label={t('core.record_processes.select_process', { name: label })}
      aria-describedby={left_out > 0 ? more_id : undefined}
      checked={checkbox_state(ticked.size, ids.length)}
      disabled={props.disabled || !relaunchable}
      onCheckedChange={(checked) => props.onTick(ids, checked === true)}
    />
  );
  // `|| undefined` removes the attribute when nothing is ticked, where false would be written out
  // as "false".
  return (
    <li data-slot="process-selection-row" data-process={process_id} data-selected={ticked.size > 0 || undefined}>
      <Disclosure
        metaPlacement="row"
        titleVariant="row"
        title={label}
        open={props.open}
        onOpenChange={props.onOpenChange}
        // The line that describes the checkbox must exist while the row is closed.
        keepMounted={left_out > 0}
        className={merge_classes(ticked.size > 0 && 'bg-accent-subtle')}
        leading={
          <span className="me-1 flex">
            <Hint text={relaunchable ? undefined : t('core.record_processes.rerun_root_only')}>{checkbox}</Hint>
          </span>
        }
        meta={
          <div className="flex flex-wrap items-center justify-end gap-1">
            {plan.added_by_dependency && <HelpButton text={t('core.record_processes.dependency_added')} />}
            {is_planned && columns.model && <ModelCell models={plan.models} />}
            {is_planned && columns.cost && <CostCell cost={plan.cost} />}
            {COUNTED_STATES.map(
              (state) => row.counts[state] && <StateBadge key={state} state={state} count={row.counts[state]} />,
            )}
          </div>
        }
      >
        <ul>
          {row.documents.map((document) => (
            <DocumentRow key={document.id} {...props} document={document} ticked={ticked.has(document.id)} />
          ))}
        </ul>
        {left_out > 0 && (
          <p id={more_id} className={NOTE_CLASSES}>
            {more_text}
          </p>
        )}
      </Disclosure>
    </li>
  );
}

/**
 * One document under the process. Its checkbox changes this document only, but follows the same
 * rule as the row: it is disabled if the process cannot be relaunched by itself.
 */
function DocumentRow(props: ProcessRowProps & { document: DocumentLine; ticked: boolean }) {
  const { document, ticked, columns } = props;
  const { process_id, relaunchable } = props.row;
  const t = useTranslate();
  const estimated = props.estimatedDocuments.get(document.id);
  // Undefined without an estimate, when the document was refused or when the process has no line;
  // the cells below then fall back to a dash and "not estimable".
  const line = estimate_line(estimated, process_id);
  // Covers processes that the estimate would run in addition to the ticked ones.
  const is_planned = ticked || will_run(estimated, process_id);
  const reason = process_state_reason_text(document.state, document.latest?.reason_code);
  const names = { title: document.title, process: process_short_label(process_id) };
  // The state badge takes keyboard focus only when there is a reason to read, so badges without a
  // tooltip add no tab stops. A refusal takes the full width and wraps below the other cells.
  return (
    <li data-slot="process-selection-document" className="flex min-h-(--row-h) flex-wrap items-center gap-x-2">
      <Checkbox.Root
        aria-label={t('core.record_processes.select_document_process', names)}
        checked={ticked}
        disabled={props.disabled || !relaunchable}
        onCheckedChange={(checked) => props.onTick([document.id], checked === true)}
      />
      <span title={document.title} className="min-w-0 flex-1 truncate text-small">
        {document.title}
      </span>
      {is_planned && columns.model && <ModelCell models={line?.model ? [line.model.model] : []} />}
      {is_planned && columns.cost && <CostCell cost={line?.cost_eur} />}
      {columns.duration && (
        <span className={`${NOTE_CLASSES} tabular-nums`}>{run_duration_text(document.latest, t)}</span>
      )}
      <Hint text={reason}>
        <StateBadge state={document.state} tabIndex={reason ? 0 : undefined} />
      </Hint>
      {estimated?.status === 'refused' && (
        <span className={`${NOTE_CLASSES} basis-full ps-5`}>{t(RELAUNCH_REFUSAL_KEYS[estimated.reason_code])}</span>
      )}
    </li>
  );
}

/**
 * Without a count only the label is shown. The remaining props reach the badge, which is how a
 * document line sets `tabIndex` on it.
 */
function StateBadge({ state, count, ...props }: ComponentProps<'span'> & { state: ProcessState; count?: number }) {
  const t = useTranslate();
  const label = t(STATE_LABELS[state]);
  return (
    <Badge size="compact" tone={process_state_tone(state)} processState={process_state_badge(state)} {...props}>
      {count === undefined ? label : t('core.record_processes.state_count', { state: label, count })}
    </Badge>
  );
}

/**
 * An empty list joins to an empty string, which `||` replaces with a dash. The title keeps the
 * whole text readable when the cell truncates it.
 */
function ModelCell({ models }: { models: readonly string[] }) {
  const text = models.join(' · ') || '—';
  return (
    <span data-slot="process-selection-model" title={text} className={`${NOTE_CLASSES} max-w-[12rem] truncate`}>
      {text}
    </span>
  );
}

/**
 * Tests the type rather than truthiness, so a cost of 0 is printed as an amount and only null or
 * undefined reads as not estimable.
 */
function CostCell({ cost }: { cost: number | null | undefined }) {
  const t = useTranslate();
  return (
    <span data-slot="process-selection-cost" className={`${NOTE_CLASSES} px-1 tabular-nums`}>
      {typeof cost === 'number' ? format_eur(cost) : t('core.record_processes.not_estimable')}
    </span>
  );
}

/**
 * The button holds only an icon, so the same text serves as its accessible name and its tooltip.
 */
export function HelpButton({ text }: { text: string }) {
  return (
    <Button variant="icon" aria-label={text} tooltip={text}>
      <Icon.Help />
    </Button>
  );
}

/**
 * With no text the child is returned bare, so no empty tooltip is opened.
 */
function Hint({ text, children }: { text: string | undefined; children: ReactElement }) {
  if (!text) return children;
  return (
    <Tooltip.Root>
      <Tooltip.Trigger>{children}</Tooltip.Trigger>
      <Tooltip.Content>{text}</Tooltip.Content>
    </Tooltip.Root>
  );
}
