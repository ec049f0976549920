import { DOCUMENT_METADATA_CALL, type GeneratedTextProvenance } from '#contract/documents/document-reads.ts';
import { DOCUMENTATION_CELL_PROVENANCE } from '#renderer/manifest/modules/documentation/provenance.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { DOCUMENT_COLUMNS } from './document-columns.ts';

/** The texts that processes generated for a document, with their current, possibly edited, versions. */
export const document_metadata = define_operation({
  ...DOCUMENT_METADATA_CALL,
  rights: 'member',
  action: 'document_metadata_read',
}).run(async ({ request: { document_id }, tx }) => {
  const document = await tx.row<{ id: string }>(
    `select ${DOCUMENT_COLUMNS}, semantic_extract ->> 'summary' as se_summary,
       semantic_extract ->> 'description' as se_description
     from documents where documents.id = $1`,
    [document_id],
  );
  return document ? { ...document, text_provenance: await read_text_provenance(tx, document_id) } : null;
});

type GeneratedText = 'summary' | 'description';

async function read_text_provenance(tx: FirmTransaction, document_id: string) {
  const texts = new Map<string, GeneratedText>([
    [field_id('stored_summary'), 'summary'],
    [field_id('stored_description'), 'description'],
  ]);
  const rows = await tx.rows<GeneratedTextProvenance & { field_id: string }>(
    `select cell.field_id, run.process_version, call.provider, call.model
     from cell_value_provenance as cell
     join process_runs as run on run.id = cell.run_id
     left join lateral (
       select provider, model from ai_usage_ledger where run_id = run.id order by created_at desc limit 1
     ) as call on true
     where cell.row_id = $1 and cell.current and cell.field_id = any ($2)`,
    [document_id, [...texts.keys()]],
  );
  return Object.fromEntries(rows.map(({ field_id, ...provenance }) => [texts.get(field_id), provenance]));
}

function field_id(code: string): string {
  const documents = DOCUMENTATION_CELL_PROVENANCE.find(({ table }) => table === 'documents');
  const field = documents?.fields.find((candidate) => candidate.code === code);
  if (!field) throw new Error(`${code} keeps no trace`);
  return field.id;
}
