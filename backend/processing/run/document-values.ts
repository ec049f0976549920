import { DOCUMENTATION_CELL_PROVENANCE } from '#renderer/manifest/modules/documentation/provenance.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire } from '../../database/write.ts';

type Json = Record<string, unknown>;

export type StoredDocument = {
  title: string;
  document_date: string | null;
  date_source: 'user' | 'llm' | null;
  metadata: Json;
  semantic_extract: Json;
  /** The ids of the fields that a person was the last to write. */
  human_fields: string[];
  /** The ids of the fields whose present value comes from a run. */
  run_fields: string[];
};

const FIELD_IDS = new Map(
  DOCUMENTATION_CELL_PROVENANCE.find(({ table }) => table === 'documents')?.fields.map(({ code, id }) => [code, id]),
);

/** People go on working during a run: what is to be merged or respected is read in the transaction that writes. */
export const read_stored = (tx: FirmTransaction, document_id: string) =>
  tx.one<StoredDocument>(
    `select title, document_date, date_source, metadata, semantic_extract, array(
       select field_id::text from cell_value_provenance where row_id = $1 and current and human
     ) as human_fields, array(
       select field_id::text from cell_value_provenance where row_id = $1 and current and run_id is not null
     ) as run_fields
     from documents where id = $1`,
    [document_id],
  );

export const is_set_by_person = ({ human_fields }: StoredDocument, field_code: string) =>
  human_fields.includes(FIELD_IDS.get(field_code) ?? '');

export const is_written_by_run = ({ run_fields }: StoredDocument, field_code: string) =>
  run_fields.includes(FIELD_IDS.get(field_code) ?? '');

type Changes = Json & { metadata?: Json; semantic_extract?: Json };

/** Changes a document. The keys given for its two JSON columns are merged into them; an undefined one is removed. */
export async function change_document(
  tx: FirmTransaction,
  document_id: string,
  changes_for: (stored: StoredDocument) => Changes,
): Promise<void> {
  const stored = await read_stored(tx, document_id);
  const { metadata, semantic_extract, ...columns } = changes_for(stored);
  await ecrire(tx, 'documents', document_id, {
    ...columns,
    metadata: metadata && { ...stored.metadata, ...metadata },
    semantic_extract: semantic_extract && { ...stored.semantic_extract, ...semantic_extract },
  });
}
