/*
 * Shows the process panel of the documents table with made-up runs, and below it two bare rows
 * built from the same primitives. One table of outcomes per document yields both the document list
 * and the cached run records, so their ids agree. The cache is filled once at import and reused by
 * each mount of the panel. After mounting, the panel's first row is opened by a simulated click,
 * while clicks on checkboxes are stopped before they reach the panel.
 */
import { type MouseEvent, useEffect, useRef } from 'react';
import type { RecordsLatestRead } from '#contract/workspace/cell-provenance.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { process_short_label } from '#renderer/core/processes/process-labels.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { leaf_processes_for_table } from '#renderer/manifest/registries/processes.ts';
import { DOCUMENTS_TABLE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { HelpButton } from '#renderer/modules/processes/selection/process-row.tsx';
import { ProcessSelectionPanel } from '#renderer/modules/processes/selection/selection-panel.tsx';
import { Badge } from '#renderer/ui/badge.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { Disclosure, type DisclosureProps } from '#renderer/ui/disclosure.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { by_slot, click, watch_until } from '../dom-driver.ts';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { PAGE_CLASSES, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';

type LatestRun = RecordsLatestRead['records'][number]['processes'][number];
/**
 * 'degraded' is not a run status of its own: process_run_fixture stores it as 'success' with the
 * degraded flag set.
 */
type Outcome = 'success' | 'failed' | 'running' | 'degraded';

const COMPANY_ID = 'showcase-processus-local';
/**
 * Run ids and document ids come from the same builder. Documents take the numbers from 1 up, so
 * starting runs at 900 keeps the two apart.
 */
const FIRST_RUN_NUMBER = 900;
/**
 * The list may hold fewer than three entries if the table has fewer processes, which is why
 * PrimitiveRow checks for undefined.
 */
const PROCESSES = leaf_processes_for_table(DOCUMENTS_TABLE_ID).slice(0, 3);

/** How each of the first three processes ended on each document; null when it never ran. */
const PROCESS_SHOWCASE_RUNS: readonly { title: string; outcomes: readonly (Outcome | null)[] }[] = [
  { title: 'Avenant au bail commercial', outcomes: ['failed', 'success', 'failed'] },
  { title: 'Courrier au greffe', outcomes: ['success', 'degraded', 'running'] },
  { title: 'Procès-verbal d’assemblée générale', outcomes: ['running', 'success', 'success'] },
  { title: 'Note de synthèse', outcomes: ['success', null, 'degraded'] },
  { title: 'Conclusions récapitulatives', outcomes: ['success', 'success', null] },
];

/**
 * The number fills the last group of the id, padded to twelve digits: 900 gives 000000000900.
 */
const showcase_process_id = (number: number) => `55555555-5555-4555-a555-${String(number).padStart(12, '0')}`;

/**
 * The index + 1 numbering must stay the same as in seeded_client, or the panel's documents would
 * have no matching records.
 */
const PROCESS_SHOWCASE_DOCUMENTS = PROCESS_SHOWCASE_RUNS.map(({ title }, index) => ({
  id: showcase_process_id(index + 1),
  title,
}));
/**
 * Has to stay below the constants that seeded_client reads: calling it earlier would throw, as
 * they would not be initialised yet.
 */
const PROCESS_SHOWCASE_CLIENT = seeded_client();

/**
 * A running process has no completion time. Only a failed one has a reason_code key, since
 * spreading false adds none.
 */
function process_run_fixture(process_code: string, outcome: Outcome, number: number): LatestRun {
  return {
    process_code,
    latest_run_id: showcase_process_id(number),
    latest_status: outcome === 'degraded' ? 'success' : outcome,
    latest_version: null,
    started_at: '2026-11-15T10:00:00Z',
    completed_at: outcome === 'running' ? null : '2026-11-15T10:00:12Z',
    degraded: outcome === 'degraded',
    ...(outcome === 'failed' && { reason_code: 'ERREUR_NON_CLASSEE' }),
  };
}

function seeded_client() {
  let run_number = FIRST_RUN_NUMBER;
  const records = PROCESS_SHOWCASE_RUNS.map(({ outcomes }, index) => ({
    row_id: showcase_process_id(index + 1),
    processes: PROCESSES.flatMap((process, place) => {
      // Walks the processes and not the outcomes, so surplus outcomes are ignored when there are
      // fewer processes. A null outcome returns an empty list, which flatMap drops: a process that
      // never ran has no entry at all.
      const outcome = outcomes[place];
      // The counter advances only for real runs. With three processes the first document takes 900
      // to 902, and the fourth, whose second outcome is null, takes 909 and 910.
      return outcome ? process_run_fixture(process, outcome, run_number++) : [];
    }),
  }));
  const ids = records.map(({ row_id }) => row_id);
  const keys = make_query_keys(COMPANY_ID);
  const client = make_seeded_client();
  client.setQueryData(keys.moduleFlags, {});
  // The ids are part of the query key, in the order of the documents handed to the panel.
  client.setQueryData(keys.processSelection.read(DOCUMENTS_TABLE_ID, ids), records);
  return client;
}

const BOX_CLASSES = 'overflow-hidden rounded-md border border-border-subtle bg-surface-core';

export function ProcessusShowcase() {
  return (
    <Tooltip.Provider>
      <section id="process-selection" className={PAGE_CLASSES}>
        <h2 className={PAGE_TITLE_CLASSES}>Inspecteur : liste « Processus » (rangées dépliables)</h2>
        <div data-showcase="process-selection" className="flex w-(--row-panel-width) flex-col gap-4">
          <div className={BOX_CLASSES}>
            <PanneauProcessusAutonome />
          </div>
          <div className={BOX_CLASSES}>
            <ProcessRowPrimitives />
          </div>
        </div>
      </section>
    </Tooltip.Provider>
  );
}

/** The process panel on its own cache and firm, for any gallery page to mount. */
export function PanneauProcessusAutonome() {
  return (
    <FixtureScope client={PROCESS_SHOWCASE_CLIENT} company_id={COMPANY_ID}>
      <ShowcaseProcessPanel />
    </FixtureScope>
  );
}

function ShowcaseProcessPanel() {
  const block = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const root = block.current;
    // What watch_until returns becomes the effect's cleanup, so the watch is tied to the life of
    // this block.
    return root ? watch_until(root, () => open_first_row(root)) : undefined;
  }, []);
  return (
    <div ref={block} data-slot="showcase-process-panel" onClickCapture={refuse_ticks}>
      <ProcessSelectionPanel
        table={DOCUMENTS_TABLE_ID}
        documents={PROCESS_SHOWCASE_DOCUMENTS}
        writable
        admin
        scope="showcase"
      />
    </div>
  );
}

function open_first_row(root: Element): boolean {
  const trigger = root.querySelector(`${by_slot('process-selection-row')} ${by_slot('disclosure-trigger')}`);
  // Clicks only a closed row, because a click on an open one would close it. The result is true as
  // soon as a trigger exists, whether or not it needed the click.
  if (trigger?.ariaExpanded === 'false') click(trigger);
  return trigger !== null;
}

/** A selection would make the panel ask the back end for an estimate. */
function refuse_ticks(event: MouseEvent) {
  // closest also catches a click on an icon inside the checkbox. Clicks elsewhere, such as on the
  // row's trigger, pass through.
  if (!(event.target instanceof Element && event.target.closest('[role="checkbox"]'))) return;
  event.preventDefault();
  // The handler runs in the capture phase, on the way down, so stopping here keeps the click from
  // the checkbox's own handler.
  event.stopPropagation();
}

function ProcessRowPrimitives() {
  const t = useTranslate();
  const count = { state: t('core.record_processes.never_run'), count: PROCESS_SHOWCASE_DOCUMENTS.length };
  return (
    <div data-slot="showcase-process-primitive">
      <PrimitiveRow
        index={0}
        data-slot="showcase-process-row-actions"
        meta={<Badge size="compact">{t('core.record_processes.state_count', count)}</Badge>}
        actions={<HelpButton text={t('core.record_processes.dependency_added')} />}
      />
      <PrimitiveRow index={1} data-slot="showcase-process-row-simple" />
    </div>
  );
}

/**
 * The caller's props are spread first, so the fixed ones that follow win. The checkbox is held at
 * unchecked with no change handler and therefore stays unticked.
 */
function PrimitiveRow({ index, ...row }: DisclosureProps & { index: number }) {
  const t = useTranslate();
  const process = PROCESSES[index];
  if (process === undefined) return null;
  const name = process_short_label(process);
  return (
    <Disclosure
      {...row}
      defaultOpen={false}
      metaPlacement="row"
      titleVariant="row"
      title={name}
      leading={
        <Checkbox.Root
          className="me-1"
          checked={false}
          aria-label={t('core.record_processes.select_process', { name })}
        />
      }
    >
      <p className="text-small">{PROCESS_SHOWCASE_DOCUMENTS[index]?.title}</p>
    </Disclosure>
  );
}
