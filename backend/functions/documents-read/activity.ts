import { DOCUMENTATION_ACTIVITY_CALL, type DocumentationActivityRequest } from '#contract/documents/document-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { read_operations } from './recent-operations.ts';

type Read = (tx: FirmTransaction, limit: number) => Promise<Record<string, unknown>[]>;

const READS: Record<DocumentationActivityRequest['projection'], Read> = {
  operations: read_operations,
  consultations: read_consultations,
  conversations: read_conversations,
};

export const activity = define_operation({
  ...DOCUMENTATION_ACTIVITY_CALL,
  rights: 'member',
  action: 'activity_read',
  names_revisions: true,
}).run(({ request: { projection, limit }, tx }) => READS[projection](tx, limit));

/** Only this many of the latest consultations are looked at. */
const OPENINGS_LOOKED_AT = 5000;

/** What the member opened, each target once, under its latest title. */
function read_consultations(tx: FirmTransaction, limit: number) {
  return tx.rows(
    `select cible, module, titre, icone, created_at as derniere_ouverture from (
       select distinct on (cible) * from (
         select * from consultations where user_id = $1 and action = 'consultation.ouverture'
         order by created_at desc limit $2
       ) as opening
       order by cible, created_at desc
     ) as destination
     order by created_at desc limit $3`,
    [tx.identity.user_id, OPENINGS_LOOKED_AT, limit],
  );
}

function read_conversations(tx: FirmTransaction, limit: number) {
  return tx.rows(
    `select id, title, status, created_at, updated_at from conversations where user_id = $1 and status = 'active'
     order by updated_at desc, id limit $2`,
    [tx.identity.user_id, limit],
  );
}
