import { DuplicateVerdictDetails } from '#contract/documents/duplicate-verdict.ts';
import type { DuplicateAcknowledgement } from '#contract/documents/ingest.ts';
import { type CapabilityErrorInfo, capability_error_text } from '#renderer/app/errors/capability-error.ts';
import { attach_deposit_reservation, type IngestPayload } from '../data/ingest-client.ts';
import { upload_failure_code } from '../data/upload-codes.ts';
import { reserve_rows } from './batch-reservation.ts';
import { send_with_extraction_retry } from './batch-retries.ts';
import { type SendResult, type SendRow, thrown_send_result } from './batch-sending.ts';
import { STATUT_ABSENT, TRACKING_END_STATUSES } from './batch-snapshot.ts';
import type { Batch, BatchState } from './batch-state.ts';
import { duplicate_state } from './duplicate-verdicts.ts';
import { cancel_lot_items, cancelled_row, type ImportRow, NO_MOTIF } from './import-rows.ts';
import { ImportSourceError, read_failure_motif, SOURCE_READERS } from './import-sources.ts';
import { build_ingest_payload } from './ingest-payload.ts';

/** What became of a row, and the answer to its last send when there was one. */
export type RowOutcome = { item: ImportRow; result?: SendResult };

const UNANSWERED_CODES = ['network_error', 'timeout', 'service_busy', 'provider_unavailable'];

/**
 * The file may have been stored all the same, just before the back end or its database went away. The back end's own
 * `extraction_busy` says when to come back; that of a proxy, in place of a lost answer, doesn't.
 */
const is_unanswered = ({ code, details }: CapabilityErrorInfo) =>
  UNANSWERED_CODES.includes(code) || (code === 'extraction_busy' && details === undefined);

/** Takes one row of the current batch from its file to a verdict: read, reserve if needed, send, settle. */
export class RowRun {
  private readonly state: BatchState;
  private readonly batch: Batch;
  private row: ImportRow;
  private has_reserved_again = false;

  constructor(state: BatchState, row: ImportRow) {
    this.state = state;
    this.batch = state.batch;
    this.row = { ...row, document_id: state.batch.reservations.get(row.cle) ?? row.document_id };
  }

  async run(send: SendRow, acquittement = this.row.acquittement): Promise<RowOutcome> {
    if (this.is_withdrawn) return { item: this.row };
    this.update({ etat: 'en_cours', ...NO_MOTIF, acquittement, doublon: acquittement && this.row.doublon });
    const payload = await this.read(acquittement);
    if (!payload || !(await this.reserve())) return { item: this.row };

    if (this.row.document_id) attach_deposit_reservation(payload, this.row.document_id);
    const is_cancelled = () => this.is_cancelled;
    const answer = await send_with_extraction_retry(
      () => this.state.through_outages(() => this.attempt(send, payload), is_cancelled),
      () => this.update({ etat: 'en_attente_service' }),
      is_cancelled,
    );
    if (this.forget_removed_reservation(answer)) return this.run(send, acquittement);
    const result = this.is_withdrawn ? answer : this.settle(answer);
    return { item: this.row, result };
  }

  private get is_superseded(): boolean {
    return this.state.batch !== this.batch;
  }

  private get is_withdrawn(): boolean {
    return this.batch.removed_keys.has(this.row.cle) || this.state.withdrawn.has(this.row.document_id ?? '');
  }

  private get is_cancelled(): boolean {
    return this.batch.cancelled || this.is_withdrawn || this.is_superseded;
  }

  private update(changes: Partial<ImportRow>): void {
    this.row = { ...this.row, ...changes };
    if (!this.is_superseded) this.state.update_row(this.row.cle, this.row);
  }

  /** Undefined when the run must stop. */
  private async read(doublon_acquitte?: DuplicateAcknowledgement): Promise<IngestPayload | undefined> {
    const base = { ...this.batch.context, ...(doublon_acquitte && { doublon_acquitte }) };
    try {
      const payload = await build_ingest_payload(this.row, base, SOURCE_READERS, this.state.deps.dossiers());
      if (!this.is_withdrawn && !this.is_superseded) return payload;
    } catch (failure) {
      const is_unusable = failure instanceof ImportSourceError;
      this.update({ etat: is_unusable ? 'refuse' : 'echec', ...read_failure_motif(failure) });
      this.state.reports.fail_live([this.row.document_id], is_unusable ? failure.code : 'ENVOI_RESEAU');
    }
    if (this.is_superseded) this.update(cancelled_row(this.row));
    return undefined;
  }

  /** A row that the batch's reservation missed is reserved alone. */
  private async reserve(): Promise<boolean> {
    const { state, batch, row } = this;
    if (!state.deps.envoi || batch.reservations.has(row.cle)) return true;
    await reserve_rows(state, batch, [{ ...row, etat: 'en_attente', document_id: undefined }]);
    const document_id = batch.reservations.get(row.cle);
    if (document_id) this.update({ document_id });
    else this.row = state.rows.find(({ cle }) => cle === row.cle) ?? cancelled_row(row);
    state.prune();
    return document_id !== undefined;
  }

  private attempt(send: SendRow, payload: IngestPayload): Promise<SendResult | undefined> {
    const { sending, gate } = this.state;
    const { document_id = '', cle } = this.row;
    this.update({ etat: 'en_cours' });
    return gate(this.row, async () => {
      if (this.is_cancelled) return undefined;
      sending.add(document_id);
      const result = await send(payload, this.row).catch(thrown_send_result);
      sending.delete(document_id);
      if (!result.ok && is_unanswered(result.error)) this.batch.unanswered_keys.add(cle);
      return result;
    });
  }

  /**
   * The back end removes the reserved row of an exact duplicate, and of a page that was silent for minutes when somebody else
   * has added the file. The next send then finds no row, and only a new reservation can get the verdict.
   */
  private forget_removed_reservation(result: SendResult | undefined): boolean {
    const { cle, document_id = '' } = this.row;
    const is_removed = result?.ok === false && result.error.code === 'not_found';
    if (!is_removed || this.is_cancelled) return false;
    const may_have_arrived = this.batch.unanswered_keys.delete(cle);
    if (this.has_reserved_again && !may_have_arrived) return false;
    this.has_reserved_again = true;
    this.state.reports.release(document_id);
    this.batch.reservations.delete(cle);
    return true;
  }

  private settle(result: SendResult | undefined): SendResult | undefined {
    if (result?.ok) {
      this.succeed(result.value.document_id);
    } else if (result?.error.code === 'reservation_consommee') {
      this.settle_consumed();
      return undefined;
    } else {
      this.fail(result?.error);
    }
    return result;
  }

  private succeed(document_id: string): void {
    const { state } = this;
    state.reports.release(document_id);
    state.token += 1;
    state.success_tokens.set(document_id, state.token);
    // The status that an earlier attempt ended on would keep this one from being followed.
    if (TRACKING_END_STATUSES.includes(state.snapshot.statuts.get(document_id)))
      state.set_status(document_id, undefined);
    if (!this.batch.trashed.has(document_id)) this.batch.added += 1;
    this.update({ etat: 'traite', document_id, doublon: undefined, ...NO_MOTIF });
  }

  /** Another send used the reservation. After a send of this row that got no answer, it was that very send. */
  private settle_consumed(): void {
    const { cle, document_id = '' } = this.row;
    if (this.batch.unanswered_keys.has(cle)) {
      this.succeed(document_id);
      return;
    }
    this.state.reports.release(document_id);
    this.state.withdrawn.add(document_id);
    this.state.drop_row(this.batch, cle);
  }

  /** Without an error, the send was cancelled before it left. */
  private fail(error: CapabilityErrorInfo | undefined): void {
    const { state, batch } = this;
    const { cle, document_id } = this.row;
    const doublon =
      error?.code === 'document_doublon' ? DuplicateVerdictDetails.safeParse(error.details).data : undefined;
    const code = error ? upload_failure_code(error) : 'ENVOI_NON_ABOUTI';
    if (code) state.reports.fail_live([document_id], code);

    if (document_id && doublon && duplicate_state(doublon) === 'doublon_exact') {
      // The back end has removed the reserved row.
      state.reports.release(document_id);
      batch.reservations.delete(cle);
      batch.already_present.set(document_id, { ...this.row, doublon });
      if (!this.is_superseded) state.set_status(document_id, STATUT_ABSENT);
    }
    if (error?.code === 'lot_annule') {
      batch.cancelled = true;
      batch.is_trashed = true;
      batch.added = 0;
    }
    if (!error || this.is_cancelled) {
      this.update(cancelled_row(this.row));
      if (!this.is_superseded) state.set_rows(cancel_lot_items(state.rows));
    } else if (doublon) {
      this.update({ etat: duplicate_state(doublon), doublon, ...NO_MOTIF });
    } else {
      this.update({ etat: 'echec', motif: capability_error_text(error), motif_error: error });
    }
  }
}
