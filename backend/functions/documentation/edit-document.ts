import type { DocumentDateEditRequest } from '#contract/documents/document-edits.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';

export async function edit_document(tx: FirmTransaction, document_id: string, values: Record<string, unknown>) {
  const changed = await ecrire(tx, 'documents', document_id, values);
  if (!changed) throw refuse('not_found', 'Ce document n’existe plus.');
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
