/*
 * Moves one document to the trash, brings it back, or erases it for good. Trashing and restoring
 * each work within the single transaction they are given, whereas a purge ends its transaction
 * before it touches the file. A purge accepts only a document that is already in the trash.
 */
import {
  DOCUMENT_DELETE_CALL,
  DOCUMENT_PURGE_CALL,
  DOCUMENT_RESTORE_CALL,
} from '#contract/documents/versions-and-lots.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { erase_document } from '../../processing/erase-document.ts';
import { plan_removal, remove_now } from '../../processing/file-removal.ts';
import { open_run } from '../../processing/runs.ts';
import { type FileAddress, find_place } from '../../storage/originals.ts';
import { queued_result } from '../ingest-document/deposit.ts';
import { move_to_trash, require_document, take_from_trash } from './trash.ts';

const PURGE = 'purge_document';
/** The purge removes the file itself. The worker does so this much later, should that have failed. */
const SECOND_REMOVAL_MS = 30_000;

export const trash_document = define_operation({
  ...DOCUMENT_DELETE_CALL,
  rights: 'member',
  action: 'delete_document',
}).run(async ({ request: { document_id }, tx }) => {
  // A document already in the trash is left alone, so a repeated call returns the first date.
  if (!(await require_document(tx, document_id)).deleted_at) await move_to_trash(tx, [document_id]);
  return { document_id, deleted_at: (await require_document(tx, document_id)).deleted_at ?? '' };
});

export const restore_document = define_operation({
  ...DOCUMENT_RESTORE_CALL,
  rights: 'member',
  action: 'restore_document',
}).run(async ({ request: { document_id }, tx }) => {
  const document = await require_document(tx, document_id);
  if (!document.deleted_at) throw refuse('refus_metier', 'Ce document n’est pas dans la corbeille.');
  // Without text there would be nothing to process, so this is refused before the document leaves
  // the trash.
  if (!document.has_text)
    throw refuse(
      'restore_empty',
      'Le fichier de ce document n’est pas arrivé. Si son envoi est en cours, réessayez ensuite ; sinon, importez-le de nouveau.',
    );
  if (!(await take_from_trash(tx, document))) {
    throw refuse(
      'content_conflict',
      'Un document identique est déjà dans le fonds : celui-ci ne peut pas être restauré.',
    );
  }
  // The run is opened in the same transaction as the restoration, so neither is kept without the
  // other.
  return queued_result(document_id, await open_run(tx, document_id, { reread_file: document.reread_file }));
});

/**
 * Deletes a trashed document and its file permanently. A reason, given with the id as confirmation, goes to the audit
 * log.
 */
export const purge_document = define_operation({
  ...DOCUMENT_PURGE_CALL,
  rights: 'member',
  action: PURGE,
}).in_steps(async ({ request: { document_id, confirmation = document_id, motif }, backend, transact }) => {
  // The erasure, its audit entry and the planned second removal stand or fall together.
  const removal = await transact(async (tx) => {
    const { deleted_at } = await require_document(tx, document_id);
    if (!deleted_at) throw refuse('refus_metier', 'Mettez d’abord ce document à la corbeille.');
    // An omitted confirmation defaults to the document's own id and passes; only a different id is
    // refused.
    if (confirmation !== document_id) throw refuse('refus_metier', 'La confirmation ne désigne pas ce document.');
    // The address is read before the erasure, so that finding the file does not depend on what the
    // erasure leaves.
    const file = await tx.row<FileAddress>('select backend_id, object_key from fichiers where document_id = $1', [
      document_id,
    ]);
    await erase_document(tx, document_id);
    await journaliser(tx, PURGE, { document_id, motif }, { id: tx.audit_id });
    const place = file && (await find_place(tx, backend, file));
    return place && { place, task_id: await plan_removal(tx, place, SECOND_REMOVAL_MS) };
  });
  // The file goes only after the transaction has succeeded: a failed purge must not leave a
  // document without its file. A document with no file row skips this step.
  if (removal) await remove_now(backend, transact, removal.task_id, removal.place);
  return { document_id };
});
