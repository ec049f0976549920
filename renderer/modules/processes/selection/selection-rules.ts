import type { ReprocessItem } from '#contract/documents/reprocessing.ts';
import type { RecordsLatestRead } from '#contract/workspace/cell-provenance.ts';
import type { LatestProcessRun } from '#contract/workspace/process-runs.ts';
import { process_declaration } from '#renderer/core/processes/process-labels.ts';
import { is_awaiting_processing, record_process_state } from '#renderer/core/processes/process-states.ts';
import type { ProcessState } from '#renderer/core/views/model/types.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { leaf_processes_for_table, PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';
import type { ProcessSelection } from './selection-store.ts';

export type SelectionDocument = { id: string; title: string; status?: string | null };
export type DocumentLine = SelectionDocument & { latest: LatestProcessRun | undefined; state: ProcessState };

export type ProcessSelectionRow = {
  process_id: string;
  relaunchable: boolean;
  /** The first ones only, those that need attention first. */
  documents: DocumentLine[];
  /** Over all documents. */
  counts: Partial<Record<ProcessState, number>>;
};

export const PROCESS_ROW_DOCUMENTS_MAX = 20;
const RELAUNCH_CAPABILITY = 'reprocess_document_from_stage';
const STATE_RANKS: Record<ProcessState, number> = {
  failed: 0,
  running: 1,
  pending: 1,
  succeeded: 2,
  partial: 2,
  never_run: 2,
};

export const selection_key = (document_id: string, process_id: string) => `${document_id}:${process_id}`;

export function is_relaunchable_process(process_id: string): boolean {
  const process = process_declaration(process_id);
  if (!process) return false;
  const { record_execution: execution, kind, capacites } = process;
  if (execution?.triggerable && execution.capability === RELAUNCH_CAPABILITY) return true;
  return (
    kind === 'sous_processus' && capacites.includes('process_ingest_message') && capacites.includes(RELAUNCH_CAPABILITY)
  );
}

export function relaunchable_processes(table: string): string[] {
  return leaf_processes_for_table(table).filter(is_relaunchable_process);
}

export function root_orchestrator_of_table(table: string) {
  const root = PROCESS_REGISTRY.find(
    ({ kind, parent, record_execution: execution }) =>
      kind === 'orchestrateur' && !parent && execution?.triggerable && execution.applicability.table === table,
  );
  return root ?? null;
}

export function running_document_ids(documents: readonly Pick<SelectionDocument, 'id' | 'status'>[]): string[] {
  return documents.filter(({ status }) => is_awaiting_processing(status)).map(({ id }) => id);
}

export function process_selection_rows(
  table: string,
  documents: readonly SelectionDocument[],
  records: RecordsLatestRead['records'],
): ProcessSelectionRow[] {
  const runs_by_document = new Map(records.map(({ row_id, processes }) => [row_id, processes]));
  return leaf_processes_for_table(table).map((process_id) => {
    const counts: ProcessSelectionRow['counts'] = {};
    const lines = documents.map((document) => {
      const latest = runs_by_document.get(document.id)?.find(({ process_code }) => process_code === process_id);
      const state = record_process_state(latest, null) ?? 'never_run';
      counts[state] = (counts[state] ?? 0) + 1;
      return { ...document, latest, state };
    });
    lines.sort((a, b) => STATE_RANKS[a.state] - STATE_RANKS[b.state]);
    const relaunchable = is_relaunchable_process(process_id);
    return { process_id, relaunchable, documents: lines.slice(0, PROCESS_ROW_DOCUMENTS_MAX), counts };
  });
}

/** Unticking a pair turns its document back into single processes. */
export function with_pairs(
  selection: ProcessSelection,
  document_ids: readonly string[],
  process_id: string,
  ticked: boolean,
): ProcessSelection {
  const selected = new Set(selection.selected);
  const root_documents = new Set(selection.root_documents);
  for (const id of document_ids) {
    if (ticked) {
      selected.add(selection_key(id, process_id));
    } else {
      selected.delete(selection_key(id, process_id));
      root_documents.delete(id);
    }
  }
  return { selected, root_documents };
}

/** Every relaunchable process of these documents, and nothing else. */
export function whole_selection(table: string, document_ids: readonly string[]): ProcessSelection {
  const processes = relaunchable_processes(table);
  return {
    selected: new Set(document_ids.flatMap((id) => processes.map((process_id) => selection_key(id, process_id)))),
    root_documents: new Set(document_ids),
  };
}

/** Drops the documents that are no longer listed. */
export function without_unlisted(selection: ProcessSelection, ids: readonly string[]): ProcessSelection {
  const listed = new Set(ids);
  const selected = new Set([...selection.selected].filter((key) => listed.has(key.slice(0, key.indexOf(':')))));
  const root_documents = new Set([...selection.root_documents].filter((id) => listed.has(id)));
  return { selected, root_documents };
}

export function selection_items(
  table: string,
  document_ids: readonly string[],
  { selected, root_documents }: ProcessSelection,
): ReprocessItem[] {
  const root = root_orchestrator_of_table(table);
  const processes = relaunchable_processes(table);
  return document_ids.flatMap((document_id) =>
    root && root_documents.has(document_id)
      ? [{ document_id, process_id: root.id }]
      : processes
          .filter((process_id) => selected.has(selection_key(document_id, process_id)))
          .map((process_id) => ({ document_id, process_id })),
  );
}

export function selection_keys_of_items(table: string, items: readonly ReprocessItem[]): string[] {
  const root_id = root_orchestrator_of_table(table)?.id;
  const processes = relaunchable_processes(table);
  return items.flatMap(({ document_id, process_id }) =>
    (process_id === root_id ? processes : [process_id]).map((id) => selection_key(document_id, id)),
  );
}

export function item_document_ids(items: readonly ReprocessItem[]): string[] {
  return [...new Set(items.map(({ document_id }) => document_id))];
}

export function checkbox_state(ticked: number, total: number): boolean | 'indeterminate' {
  return ticked > 0 && (ticked === total || 'indeterminate');
}

export function run_duration_text(
  run: Pick<LatestProcessRun, 'started_at' | 'completed_at'> | undefined,
  t: Translate,
): string {
  const elapsed = Date.parse(run?.completed_at ?? '') - Date.parse(run?.started_at ?? '');
  if (Number.isNaN(elapsed) || elapsed < 0) return '—';
  if (elapsed < 1000) return t('core.record_processes.duration_under_seconds');
  if (elapsed < 60_000) return t('core.record_processes.duration_seconds', { count: Math.round(elapsed / 1000) });
  if (elapsed < 3_600_000) return t('core.record_processes.duration_min', { count: Math.round(elapsed / 60_000) });
  return t('core.record_processes.duration_hours', { count: Math.round(elapsed / 3_600_000) });
}
