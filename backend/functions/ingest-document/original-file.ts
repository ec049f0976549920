import type { Work } from '../../database/open.ts';
import type { FirmTransaction, Identity } from '../../database/transaction.ts';
import { ecrire } from '../../database/write.ts';
import type { Backend } from '../../http/backend.ts';
import { refuse } from '../../http/refusals.ts';
import { cancel_removal, plan_removal, remove_now } from '../../processing/file-removal.ts';
import { choose_place, find_place, put_original } from '../../storage/originals.ts';
import type { OriginalFile } from './source.ts';

export type Transact = <T>(work: Work<FirmTransaction, T>) => Promise<T>;
export type Depositor = { backend: Backend; transact: Transact; identity: Identity };

/** Makes the stored file the original of a document. */
export type AttachFile = (tx: FirmTransaction, document_id: string) => Promise<void>;

/** Stores a file, then runs `work` in a transaction. The file is removed again unless `work` attaches it and commits. */
export async function with_stored_file<T>(
  { backend, transact }: Depositor,
  file: OriginalFile,
  work: (tx: FirmTransaction, attach: AttachFile) => Promise<T>,
): Promise<T> {
  const { place, removal } = await transact(async (tx) => {
    const chosen = await choose_place(tx, backend, file.extension);
    return { place: chosen, removal: await plan_removal(tx, chosen) };
  });
  let is_kept = false;

  const attach: AttachFile = async (tx, document_id) => {
    const now = await find_place(tx, backend, place);
    const has_moved =
      !now || now.store?.endpoint_url !== place.store?.endpoint_url || now.store?.bucket !== place.store?.bucket;
    if (has_moved || !(await cancel_removal(tx, removal))) {
      throw refuse('service_busy', 'Le stockage du cabinet a changé pendant l’envoi. Réessayez.');
    }
    const { backend_id, object_key } = place;
    const { mime_type, sha256, name, bytes } = file;
    await tx.insert('fichiers', {
      document_id,
      backend_id,
      object_key,
      mime_type,
      sha256,
      size_bytes: bytes.byteLength,
      nom_origine: name,
    });
    await ecrire(tx, 'documents', document_id, { locator: `fichier://${name}` });
    tx.after_commit(() => {
      is_kept = true;
    });
  };

  try {
    await put_original(backend, place, file.bytes);
    return await transact((tx) => work(tx, attach));
  } finally {
    if (!is_kept) await remove_now(backend, transact, removal, place);
  }
}
