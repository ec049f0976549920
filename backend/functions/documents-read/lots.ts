import { type ImportLot, LOTS_LIST_CALL } from '#contract/documents/versions-and-lots.ts';
import { define_operation } from '../../http/operation.ts';

/** Newest first. Batches with the same timestamp stay on one page, because the cursor is a timestamp. */
export const lots = define_operation({
  ...LOTS_LIST_CALL,
  rights: 'member',
  action: 'lots_import_list',
}).run(async ({ request: { avant = null, limite }, tx }) => {
  const page = await tx.rows<ImportLot>(
    `select lot.*, documents_total, documents_actifs
     from (
       select * from documents_lots where $1::timestamptz is null or ouvert_le < $1
       order by ouvert_le desc fetch first ($2) rows with ties
     ) as lot,
     lateral (
       select count(*)::integer as documents_total,
         (count(*) filter (where deleted_at is null))::integer as documents_actifs
       from documents where lot_id = lot.id
     ) as counted
     order by ouvert_le desc, lot.id`,
    [avant, limite],
  );
  const last = page.at(-1)?.ouvert_le ?? null;
  const older = last && (await tx.row('select from documents_lots where ouvert_le < $1 limit 1', [last]));
  return { lots: page, suite: Boolean(older), curseur_suivant: older ? last : null, limite };
});
