import type { DocumentStatus } from '#contract/documents/ingest.ts';
import type { ImportRow } from './import-rows.ts';

/** The documents list no longer returns the document, or never did. */
export const STATUT_ABSENT = 'absent';
/** Too many reads of the list failed. */
export const STATUT_SUIVI_INTERROMPU = 'suivi_interrompu';

export type TrackedStatus = DocumentStatus | typeof STATUT_ABSENT | typeof STATUT_SUIVI_INTERROMPU;

export const DONE_STATUSES: readonly (TrackedStatus | undefined)[] = ['processed', 'degraded', 'failed'];
export const TRACKING_END_STATUSES = [...DONE_STATUSES, STATUT_ABSENT, STATUT_SUIVI_INTERROMPU];

export type QueueReport = {
  traites: number;
  non_crees: number;
  deja_presents: number;
  /** The rows that `non_crees` counts: the batch may be cleared while its report is still shown. */
  echecs: readonly ImportRow[];
  /** Those that `deja_presents` counts. */
  presents: readonly ImportRow[];
  /** The batch was cancelled while it was being sent: nothing of it is left to count. */
  annule?: boolean;
};

export type LotImportSnapshot = {
  lot: readonly ImportRow[] | null;
  /** A batch, a retry or a resend is running. */
  en_cours: boolean;
  fin_de_file: QueueReport | null;
  /** Files that were not added, when the wizard is no longer there to show it: the user gave them up, or it failed. */
  refus_apres_fermeture: { count: number; reason: string; annule?: true } | null;
  /** The back end is away: the batch goes on when it is back. */
  serveur_absent: boolean;
  /** By document id. */
  statuts: ReadonlyMap<string, TrackedStatus>;
};

export const EMPTY_LOT_SNAPSHOT: LotImportSnapshot = {
  lot: null,
  en_cours: false,
  fin_de_file: null,
  refus_apres_fermeture: null,
  serveur_absent: false,
  statuts: new Map(),
};

export function lot_document_ids({ lot }: LotImportSnapshot): string[] {
  return (lot ?? []).flatMap(({ document_id }) => document_id ?? []);
}

/** The documents of the batch whose processing is still being followed. */
export function pending_lot_document_ids(snapshot: LotImportSnapshot): string[] {
  return lot_document_ids(snapshot).filter((id) => !TRACKING_END_STATUSES.includes(snapshot.statuts.get(id)));
}
