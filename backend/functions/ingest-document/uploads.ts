import {
  UPLOAD_REPORT_CALL,
  UPLOAD_RESERVATION_CALL,
  type UploadReservationRequest,
} from '#contract/documents/uploads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire, inserer } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import {
  end_reservation,
  reopen_reservation,
  replace_lost_uploads,
  resume_reservations,
  take_over_upload,
} from '../../processing/reservations.ts';
import { open_batch, origin_columns } from './batches.ts';

const OPEN_RESERVATIONS_MAX = 2000;
/** The announced size is only noted, and a file refused for its size may exceed what the column holds. */
const SIZE_NOTED_MAX = 2 ** 31 - 1;

type Item = UploadReservationRequest['items'][number];

/** Gives each file of a batch its row in the library before it is sent. */
export const reserve_uploads = define_operation({
  ...UPLOAD_RESERVATION_CALL,
  when: (body) => 'reserve_uploads' in body,
  rights: 'member',
}).run(async ({ request: { items, lot }, tx }) => {
  await open_batch(tx, lot);
  const keys = [...new Set(items.map(({ cle }) => cle))];
  const { others } = await tx.one<{ others: number }>(
    `select count(*)::integer as others from envois_reserves where etat = 'ouvert' and cle <> all ($1)`,
    [keys],
  );
  if (others + keys.length > OPEN_RESERVATIONS_MAX) {
    throw refuse('reservation_limit', 'Trop d’ajouts attendent leur envoi. Réessayez après les envois en cours.');
  }
  const reserved: Reserved[] = [];
  for (const item of items) reserved.push(await reserve(tx, item, lot.id));
  await order_by_name(tx, reserved);
  const document_ids = reserved.map(({ document_id }) => document_id);
  await replace_lost_uploads(tx, document_ids);
  return { document_ids };
});

type Reserved = { document_id: string; title: string; is_new: boolean };

const NAME_ORDER = new Intl.Collator('fr', { sensitivity: 'base', numeric: true });

/** Lists show the latest document first. Of files that come together, the first by name therefore becomes the latest. */
async function order_by_name(tx: FirmTransaction, reserved: readonly Reserved[]): Promise<void> {
  const in_order = reserved.filter(({ is_new }) => is_new).sort((a, b) => NAME_ORDER.compare(a.title, b.title));
  if (in_order.length < 2) return;
  await tx.run(
    `update documents set created_at = created_at - place * interval '1 microsecond'
     from unnest($1::uuid[]) with ordinality as batch (document_id, place) where id = document_id`,
    [in_order.map(({ document_id }) => document_id)],
  );
}

/** The same key gives the same document, unless that one has gone to the trash. */
async function reserve(
  tx: FirmTransaction,
  { title, size_bytes, file_mime, hash, cle }: Item,
  lot_id: string,
): Promise<Reserved> {
  const size = Math.min(size_bytes, SIZE_NOTED_MAX);
  const known = await tx.row<{ document_id: string; etat: string; deleted_at: string | null }>(
    'select document_id, etat, deleted_at from envois_reserves join documents on id = document_id where cle = $1',
    [cle],
  );
  if (known?.deleted_at) await tx.run('delete from envois_reserves where cle = $1', [cle]);
  const former =
    known?.deleted_at === null ? known : await take_over_upload(tx, cle, { title, size, mime: file_mime, hash });
  if (former) {
    // Its title may be a colleague's by now. If the form has a new one, it comes with the file.
    if (former.etat !== 'consomme') await ecrire(tx, 'documents', former.document_id, { lot_id });
    await reopen_reservation(tx, former.document_id);
    return { document_id: former.document_id, title, is_new: false };
  }
  const locator = `envoi://${cle}`;
  const document_id = await inserer(tx, 'documents', { title, lot_id, locator, ...origin_columns(tx) });
  await tx.run(
    `insert into envois_reserves (company_id, document_id, cle, size_bytes, file_mime, empreinte, vu_le)
     values ($1, $2, $3, $4, $5, $6, now())`,
    [tx.identity.company_id, document_id, cle, size, file_mime, hash ?? null],
  );
  return { document_id, title, is_new: true };
}

/** Keeps reserved uploads alive, or ends them. A report about a file that has arrived changes nothing. */
export const report_uploads = define_operation({
  ...UPLOAD_REPORT_CALL,
  when: (body) => 'report_uploads' in body,
  rights: 'member',
}).run(async ({ request: { items }, tx }) => {
  const alive = items.filter(({ etat }) => etat === 'vivant').map(({ document_id }) => document_id);
  await resume_reservations(tx, alive);
  let reported = await tx.run(
    `update envois_reserves set vu_le = now() where document_id = any ($1) and etat = 'ouvert'`,
    [alive],
  );
  for (const item of items) {
    if (item.etat !== 'echec' || !(await end_reservation(tx, item.document_id, item.code))) continue;
    reported += 1;
    if (!item.doublon) continue;
    await tx.run('update envois_reserves set doublon = $2 where document_id = $1', [item.document_id, item.doublon]);
  }
  return { reported };
});
