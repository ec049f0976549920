/*
 * Reserves a document for each row of a batch before its file is sent, and ties the returned ids
 * to the rows. The request can take long, so its answer is first checked against what has happened
 * meanwhile: the batch may have been replaced or given up, and its documents must then be reported
 * or discarded. Otherwise the ids go into the batch, the upload reports and the rows, or the rows
 * are marked as failed.
 */
import { type CapabilityErrorInfo, refusal_sentence } from '#renderer/app/errors/capability-error.ts';
import type { Batch, BatchState } from './batch-state.ts';
import { file_fault } from './file-faults.ts';
import { type ImportRow, motif_of, NO_MOTIF, RESERVABLE_STATES } from './import-rows.ts';
import { reservation_item } from './ingest-payload.ts';

export const RESERVATION_ATTEMPTS = 2;

/** Creates the documents that these rows will fill, before anything is sent. False when the rows must not be sent. */
export async function reserve_rows(state: BatchState, batch: Batch, given: readonly ImportRow[]): Promise<boolean> {
  const rows = given.filter(({ etat }) => RESERVABLE_STATES.includes(etat));
  // True here lets the caller go on: there is nothing to reserve, which is no failure.
  if (!state.deps.envoi || rows.length === 0) return true;

  batch.reservations_in_progress += 1;
  const result = await request_reservations(state, batch, rows);
  batch.reservations_in_progress -= 1;

  // Another batch has taken over during the wait, so the rows are left alone and only the new
  // documents are reported as failed.
  if (state.batch !== batch) {
    if (result?.ok) state.reports.fail(result.value.document_ids.filter(Boolean), 'ENVOI_NON_ABOUTI');
    return false;
  }
  if (batch.is_given_up) {
    if (result?.ok) await Promise.all(result.value.document_ids.filter(Boolean).map((id) => state.reports.discard(id)));
    // Every given row leaves the table, but only the reservable ones are counted: of five given
    // with three reservable, five go and three are reported.
    const keys = new Set(given.map(({ cle }) => cle));
    state.set_rows(state.rows.filter(({ cle }) => !keys.has(cle)));
    state.report_given_up(rows.length);
    return false;
  }
  if (result?.ok) keep_reservations(state, batch, rows, result.value.document_ids);
  else fail_rows(state, batch, rows, result?.error);
  return result?.ok === true;
}

async function request_reservations(state: BatchState, batch: Batch, rows: readonly ImportRow[]) {
  const { envoi } = state.deps;
  const { lot } = batch.context;
  if (!lot || !envoi) return undefined;
  const items = rows.map((row) => {
    // The key stays with the row for the whole batch, so a repeated request names the same row by
    // the same key.
    const key = batch.reservation_keys.get(row.cle) ?? crypto.randomUUID();
    batch.reservation_keys.set(row.cle, key);
    return reservation_item(row, key);
  });
  const is_over = () => batch.cancelled || batch.is_given_up || state.batch !== batch;
  const reserve = () => envoi.reserver({ reserve_uploads: true, items, lot });
  for (let attempt = 1; ; attempt++) {
    const result = await state.through_outages(reserve, is_over).catch(() => undefined);
    // A call that throws counts as undefined and is tried once more; a reached limit is returned
    // at once.
    if (result?.ok || result?.error.code === 'reservation_limit' || attempt === RESERVATION_ATTEMPTS) return result;
  }
}

function keep_reservations(state: BatchState, batch: Batch, rows: readonly ImportRow[], ids: readonly string[]) {
  // Ids belong to rows by position. An empty id leaves its row without a reservation.
  const reserved = rows.flatMap(({ cle, etat }, position) => (ids[position] ? [{ cle, etat, id: ids[position] }] : []));
  const ids_where = (test: (entry: (typeof reserved)[number]) => boolean) => reserved.filter(test).map(({ id }) => id);
  for (const { cle, id } of reserved) batch.reservations.set(cle, id);
  batch.has_reserved ||= reserved.length > 0;
  // A row that is reserved again is no longer failed.
  for (const { id } of reserved) state.set_status(id, undefined);

  // A refused file gets its row too, so that the library shows what became of it.
  const faults = new Map(rows.filter(({ etat }) => etat === 'refuse').map((row) => [row.cle, file_fault(row)]));
  // One report for each distinct fault: five refused files with two faults between them make two
  // reports.
  for (const fault of new Set(faults.values())) {
    const ids = ids_where(({ cle }) => faults.get(cle) === fault);
    if (fault) state.reports.fail(ids, fault);
  }
  // This must come before `fail_live`, which passes over ids that are not live: a row removed
  // during the request would otherwise stay announced as still coming.
  state.reports.keep_alive(ids_where(({ etat }) => etat !== 'refuse'));
  state.reports.fail_live(
    ids_where(({ cle }) => batch.removed_keys.has(cle)),
    'ENVOI_NON_ABOUTI',
  );
  state.set_rows(
    state.rows.map((row) => {
      const document_id = batch.reservations.get(row.cle);
      return document_id && document_id !== row.document_id ? { ...row, document_id } : row;
    }),
  );
  state.deps.rafraichir();
}

function reservation_refusal(error: CapabilityErrorInfo | undefined) {
  if (error?.code === 'reservation_limit') return motif_of('documentation.lot_import_table.reservation_limit_reason');
  const motif = error && refusal_sentence(error);
  return motif ? { ...NO_MOTIF, motif } : motif_of('documentation.lot_import_table.reservation_failed_reason');
}

function fail_rows(state: BatchState, batch: Batch, rows: readonly ImportRow[], error?: CapabilityErrorInfo) {
  const reason = reservation_refusal(error);
  // A refused file keeps its own reason, which says more than the failed reservation.
  const failed = new Set(rows.filter(({ etat }) => etat !== 'refuse').map(({ cle }) => cle));
  state.set_rows(state.rows.map((row) => (failed.has(row.cle) ? { ...row, ...reason, etat: 'echec' } : row)));
  // A row that already has a document from an earlier reservation is not counted as not created.
  const count = rows.filter(({ document_id }) => !document_id).length;
  if (batch.wizard_closed && count > 0) state.publish({ refus_apres_fermeture: { count, reason: reason.motif } });
}
