import { capability_failure } from '#renderer/app/errors/capability-error.ts';
import { DONE_STATUSES, type TrackedStatus } from './batch-snapshot.ts';
import { type BatchState, STATUS_TOKEN_NONE } from './batch-state.ts';
import { type ImportRow, motif_of, NO_MOTIF } from './import-rows.ts';

const UNCONFIRMED_DUPLICATE = 'core.operation_failures.reason_duplicate_not_added';
/** A reserved document reaches these only once its file has arrived. */
const ARRIVED_STATUSES: readonly (TrackedStatus | undefined)[] = ['processing', 'processed', 'degraded'];

/**
 * Takes in processing statuses. `token` is the store's token when the list read began: a read that began before a
 * document's successful send says nothing about that document.
 */
export function take_statuses(state: BatchState, entries: Iterable<[string, TrackedStatus]>, token?: number): void {
  const { statuts } = state.snapshot;
  const changed = [...entries].filter(
    ([id, status]) =>
      statuts.get(id) !== status &&
      (token === undefined || token >= (state.success_tokens.get(id) ?? STATUS_TOKEN_NONE)),
  );
  if (changed.length > 0) state.publish({ statuts: new Map([...statuts, ...changed]) });

  const { added } = state.batch;
  state.set_rows(state.rows.map((row) => settle_row(state, row)));
  if (state.batch.added > added && !state.snapshot.en_cours) state.report_end_of_queue();
  state.clear_if_done();
}

function settle_row(state: BatchState, row: ImportRow): ImportRow {
  const { document_id = '', etat } = row;
  const status = state.snapshot.statuts.get(document_id);
  if (etat === 'a_valider' && DONE_STATUSES.includes(status)) {
    state.reports.release(document_id);
    const { error } = capability_failure('document_doublon', UNCONFIRMED_DUPLICATE);
    return { ...row, ...motif_of(UNCONFIRMED_DUPLICATE), etat: 'echec', motif_error: error };
  }
  // The file did arrive: only the answer was lost.
  if (etat === 'echec' && ARRIVED_STATUSES.includes(status)) {
    state.reports.release(document_id);
    state.batch.added += 1;
    return { ...row, ...NO_MOTIF, etat: 'traite' };
  }
  return row;
}
