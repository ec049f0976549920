import { NATIVE_FILE_CALL, NATIVE_FILE_URL_CALL, type StoredFile } from '#contract/documents/document-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { DATA_FOLDER } from '../../storage/originals.ts';
import { sign_address } from '../../storage/signed-addresses.ts';

const read_file = (tx: FirmTransaction, document_id: string) =>
  tx.row<StoredFile & { sha256: string }>('select * from fichiers where document_id = $1', [document_id]);

export const native_file = define_operation({
  ...NATIVE_FILE_CALL,
  rights: 'member',
  action: 'native_file_metadata',
}).run(async ({ request, tx }) => (await read_file(tx, request.document_id)) ?? null);

export const native_file_url = define_operation({
  ...NATIVE_FILE_URL_CALL,
  rights: 'member',
  action: 'native_file_issue_url',
}).run(async ({ request: { document_id, expected_file_id, ttl, download }, backend, tx }) => {
  const fichier = await read_file(tx, document_id);
  if (!fichier) throw refuse('not_found', 'Ce document n’a pas de fichier d’origine.');
  if (fichier.id !== expected_file_id) {
    throw refuse('content_conflict', 'Le fichier d’origine a changé. Rouvrez le document.');
  }
  if (download && fichier.streaming_only) {
    throw refuse('forbidden', 'Ce fichier est en consultation seule : il ne peut pas être téléchargé.');
  }
  const { object_key, mime_type } = fichier;
  const store_sha256 = fichier.backend_id === DATA_FOLDER ? undefined : fichier.sha256;
  const file = { object_key, mime_type, ttl_seconds: ttl, download, store_sha256 };
  return { fichier, signed_path: sign_address(backend.secrets, file) };
});
