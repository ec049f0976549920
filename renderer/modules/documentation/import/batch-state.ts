import type { UploadReservationRequest, UploadReservationResponse } from '#contract/documents/uploads.ts';
import { same_list } from '#contract/kit/lists.ts';
import { stored_access_token } from '#renderer/app/backend/auth.ts';
import { wait_out_outage } from '#renderer/app/backend/outage.ts';
import { has_session_ended, stored_user_id, wait_for_session } from '#renderer/app/backend/session-pause.ts';
import { type CallResult, is_retryable } from '#renderer/app/errors/capability-error.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { Matter } from '../data/matters.ts';
import { type SendReport, UploadReports } from './batch-reports.ts';
import { create_send_gate } from './batch-sending.ts';
import {
  DONE_STATUSES,
  EMPTY_LOT_SNAPSHOT,
  type LotImportSnapshot,
  pending_lot_document_ids,
  type TrackedStatus,
} from './batch-snapshot.ts';
import { type ImportRow, is_retryable_failure, LOT_IN_FLIGHT_STATES } from './import-rows.ts';
import type { PayloadBase } from './ingest-payload.ts';

/** The token of a list read whose start is unknown: older than every successful send. */
export const STATUS_TOKEN_NONE = 0;

export type LotImportDeps = {
  dossiers: () => readonly Matter[];
  /** Asks the screens to read the documents again. */
  rafraichir: () => void;
  /** Without it, rows are sent without a reservation. */
  envoi?: {
    reserver: (request: UploadReservationRequest) => Promise<CallResult<UploadReservationResponse>>;
    signaler: SendReport;
  };
};

/** What belongs to one launch. A step whose batch is no longer the current one must not touch the published rows. */
export class Batch {
  readonly context: PayloadBase;
  readonly user_id = stored_user_id();
  cancelled = false;
  /** Somebody has cancelled it in the settings, and what it had added is in the trash. */
  is_trashed = false;
  wizard_closed = false;
  /** The wizard was closed before any file had its document: none is sent. */
  is_given_up = false;
  has_reserved = false;
  /** How many rows became documents that aren't in the trash. */
  added = 0;
  /** Ids of the documents that were in the trash before their file had arrived. */
  readonly trashed = new Set<string>();
  reservations_in_progress = 0;
  /** By row key. Reserving again under the same key gives the same document. */
  readonly reservation_keys = new Map<string, string>();
  /** The reserved document ids, by row key. */
  readonly reservations = new Map<string, string>();
  readonly removed_keys = new Set<string>();
  /** Keys of rows whose request got no response, but may still have arrived. */
  readonly unanswered_keys = new Set<string>();
  /** The rows whose file was refused as an exact duplicate, by the id of the document that was reserved for them. */
  readonly already_present = new Map<string, ImportRow>();

  constructor(context: PayloadBase = {}) {
    this.context = context;
  }

  /** Takes over what `previous` knows of these rows, so that they can still be sent. */
  inherit(previous: Batch, rows: readonly ImportRow[]): void {
    for (const { cle } of rows) {
      const [key, document_id] = [previous.reservation_keys.get(cle), previous.reservations.get(cle)];
      if (key) this.reservation_keys.set(cle, key);
      if (document_id) this.reservations.set(cle, document_id);
      if (previous.unanswered_keys.has(cle)) this.unanswered_keys.add(cle);
    }
  }
}

/** The published snapshot of the import store, and everything that its operations share. */
export class BatchState {
  deps: LotImportDeps;
  snapshot = EMPTY_LOT_SNAPSHOT;
  batch = new Batch();
  readonly reports = new UploadReports(() => this.deps.envoi?.signaler);
  readonly gate = create_send_gate();
  /** Ids of the documents whose send request is under way. */
  readonly sending = new Set<string>();
  /** Ids of documents that were deleted elsewhere, or whose reservation another send used. */
  readonly withdrawn = new Set<string>();
  /** Grows with every successful send; `success_tokens` holds its value just after each document's success. */
  token = STATUS_TOKEN_NONE;
  readonly success_tokens = new Map<string, number>();
  private readonly listeners = new Set<() => void>();
  private requests_waiting = 0;
  private outages = 0;

  constructor(deps: LotImportDeps) {
    this.deps = deps;
  }

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  get rows(): readonly ImportRow[] {
    return this.snapshot.lot ?? [];
  }

  publish(changes: Partial<LotImportSnapshot>): void {
    this.snapshot = { ...this.snapshot, ...changes };
    for (const listener of [...this.listeners]) listener();
  }

  /**
   * A failure while the back end is away, or between two sessions of the user, says nothing about the files, so the request
   * is made again after it.
   * Whatever fails while the back end answers is final here.
   */
  async through_outages<Result extends CallResult<unknown> | undefined>(
    request: () => Promise<Result>,
    is_over: () => boolean,
  ): Promise<Result> {
    let was_late = false;
    const { user_id } = this.batch;
    for (;;) {
      await wait_for_session(user_id, is_over);
      const { outages, requests_waiting } = this;
      const access_token = stored_access_token();
      const result = await request();
      const is_refused = result?.ok === false && result.error.code === 'auth_missing';
      if (is_refused && !is_over() && (await has_session_ended(access_token))) continue;
      const may_be_outage = result?.ok === false && is_retryable(result.error);
      if (!may_be_outage) return result;
      if (await this.wait_for_back_end(is_over)) continue;
      // The back end may have come back while this failure was under way.
      const met_outage = requests_waiting > 0 || this.outages !== outages;
      if (was_late || !met_outage || is_over()) return result;
      was_late = true;
    }
  }

  private async wait_for_back_end(is_over: () => boolean): Promise<boolean> {
    const was_away = await wait_out_outage(is_over, () => {
      this.requests_waiting += 1;
      this.outages += 1;
      this.publish({ serveur_absent: true });
    });
    if (was_away) this.requests_waiting -= 1;
    if (was_away && this.requests_waiting === 0) this.publish({ serveur_absent: false });
    return was_away;
  }

  report_given_up(count: number): void {
    const reason = translate('documentation.lot_import_table.cancelled_while_waiting');
    this.publish({ refus_apres_fermeture: { count, reason, annule: true } });
  }

  /** Publishes nothing when no row changed. */
  set_rows(rows: readonly ImportRow[]): void {
    const is_same = same_list(rows, this.rows);
    if (!is_same) this.publish({ lot: rows.length > 0 ? rows : null });
  }

  update_row(key: string, changes: Partial<ImportRow>): void {
    this.set_rows(this.rows.map((row) => (row.cle === key ? { ...row, ...changes } : row)));
  }

  drop_row(batch: Batch, key: string): void {
    batch.removed_keys.add(key);
    batch.reservations.delete(key);
    this.set_rows(this.rows.filter(({ cle }) => cle !== key));
  }

  set_status(document_id: string, status: TrackedStatus | undefined): void {
    if (this.snapshot.statuts.get(document_id) === status) return;
    const statuts = new Map(this.snapshot.statuts);
    if (status) statuts.set(document_id, status);
    else statuts.delete(document_id);
    this.publish({ statuts });
  }

  /** Once the wizard is closed, a row without a document is shown nowhere, so it goes. */
  prune(): void {
    if (!this.batch.wizard_closed || this.batch.reservations_in_progress > 0) return;
    const { en_cours } = this.snapshot;
    this.set_rows(this.rows.filter((row) => row.document_id || (en_cours && LOT_IN_FLIGHT_STATES.includes(row.etat))));
  }

  report_end_of_queue(): void {
    const { has_reserved, added, already_present, is_trashed } = this.batch;
    if (!has_reserved) return;
    if (is_trashed) {
      this.publish({
        fin_de_file: { traites: 0, non_crees: 0, deja_presents: 0, echecs: [], presents: [], annule: true },
      });
      return;
    }
    const echecs = this.rows.filter(({ etat }) => etat === 'echec' || etat === 'refuse');
    const presents = [...already_present.values()];
    const counts = { traites: added, non_crees: echecs.length, deja_presents: already_present.size };
    this.publish({
      fin_de_file: Object.values(counts).some((count) => count > 0) ? { ...counts, echecs, presents } : null,
    });
  }

  /** Drops the rows when nothing is left to send, to retry or to follow. */
  clear_if_done(): void {
    const { en_cours, statuts } = this.snapshot;
    const is_done = (row: ImportRow) =>
      row.document_id !== undefined &&
      !LOT_IN_FLIGHT_STATES.includes(row.etat) &&
      !is_retryable_failure(row) &&
      (DONE_STATUSES.includes(statuts.get(row.document_id)) || this.batch.already_present.has(row.document_id));
    if (en_cours || !this.rows.every(is_done) || pending_lot_document_ids(this.snapshot).length > 0) return;
    for (const { document_id = '' } of this.rows) this.reports.release(document_id);
    this.set_rows([]);
  }
}
