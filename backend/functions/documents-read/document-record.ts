import { DOCUMENT_RECORD_CALL, type DocumentRecordRequest } from '#contract/documents/document-reads.ts';
import { define_operation } from '../../http/operation.ts';

const COLUMNS: Record<DocumentRecordRequest['projection'], string> = {
  status: 'status, processed_at',
  date: 'document_date, document_date_precision, date_source',
  structure: 'structure_hn',
  source: 'title, content_markdown, deleted_at',
  title: 'title',
  tracking: 'status, metadata',
};

export const document_record = define_operation({
  ...DOCUMENT_RECORD_CALL,
  rights: 'member',
  action: 'document_record_read',
}).run(async ({ request: { document_id, projection }, tx }) => {
  const sql = `select id, ${COLUMNS[projection]} from documents where id = $1`;
  return (await tx.row<{ id: string }>(sql, [document_id])) ?? null;
});
