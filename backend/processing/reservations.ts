import type { UploadFailureCode } from '#contract/documents/uploads.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { write_status } from './runs.ts';

/**
 * Ends a reserved upload as a failure. It may still be sent again. False when its file has arrived, or it is unknown. One
 * that was given up while it awaited the user's decision says so: its file did arrive.
 */
export async function fail_reservation(tx: FirmTransaction, document_id: string, given_code: UploadFailureCode) {
  const document = await tx.row<{ metadata: object; code: UploadFailureCode }>(
    `update envois_reserves set etat = 'echec',
       code = case when $2 = 'ENVOI_NON_ABOUTI' and doublon is not null then 'DOUBLON_A_CONFIRMER' else $2 end
     from documents
     where document_id = $1 and etat <> 'consomme' and documents.id = document_id returning metadata, code`,
    [document_id, given_code],
  );
  if (!document) return false;
  const metadata = { ...document.metadata, pipeline_interruption_code: document.code };
  await write_status(tx, document_id, { status: 'failed', metadata });
  return true;
}

/** Opens a reserved upload again, or keeps it open. `doublon` is the verdict that awaits the user's decision. */
export async function reopen_reservation(tx: FirmTransaction, document_id: string, doublon: object | null = null) {
  const document = await tx.row<{ metadata: object }>(
    `update envois_reserves set etat = 'ouvert', code = null, doublon = $2, vu_le = now() from documents
     where document_id = $1 and etat <> 'consomme' and documents.id = document_id
     returning metadata - 'pipeline_interruption_code' as metadata`,
    [document_id, doublon],
  );
  if (document) await write_status(tx, document_id, { status: 'pending', metadata: document.metadata });
}
