import type { DocumentDateEditRequest } from '#contract/documents/document-edits.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire } from '../../database/write.ts';
import type { Call } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

type DocumentValues = { title?: string } & Partial<ReturnType<typeof date_columns>>;

export async function edit_document(
  { tx, headers }: Pick<Call<unknown>, 'headers'> & { tx: FirmTransaction },
  document_id: string,
  values: DocumentValues,
) {
  // A date without a precision is a whole one.
  const document = await tx.row<Record<string, unknown>>(
    `select deleted_at, title, document_date, case when document_date is not null then coalesce(document_date_precision, 'jour') end
       as document_date_precision
     from documents where id = $1`,
    [document_id],
  );
  if (!document) throw refuse('not_found', 'Ce document n’existe plus.');
  const { deleted_at, ...stored } = document;
  if (deleted_at !== null) {
    throw refuse('RESSOURCE_EN_CORBEILLE', 'Ce document est dans la corbeille : restaurez-le d’abord.');
  }
  const { date_source: _source, ...entered } = values;
  await check_replaced_members(headers, stored, entered);
  await ecrire(tx, 'documents', document_id, values);
  return { modifie: true } as const;
}

type Precision = DocumentDateEditRequest['precision'];

/** A month or a year is stored as its first day. Processes never overwrite a date set by a person. */
export function date_columns(date: string | null, precision: Precision = 'jour') {
  if (date === null) return { document_date: null, document_date_precision: null, date_source: null };
  const first_days = { jour: date, mois: `${date.slice(0, 7)}-01`, annee: `${date.slice(0, 4)}-01-01` };
  const document_date_precision = precision ?? 'jour';
  return { document_date: first_days[document_date_precision], document_date_precision, date_source: 'user' };
}
