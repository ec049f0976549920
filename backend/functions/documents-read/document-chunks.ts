import { DOCUMENT_CHUNKS_CALL, type DocumentChunksResponse } from '#contract/documents/document-reads.ts';
import { define_operation } from '../../http/operation.ts';

/** Maximum number of passages read for an outline. */
const ROWS_MAX = 1000;

type Rows = NonNullable<DocumentChunksResponse['rows']>;

export const document_chunks = define_operation({
  ...DOCUMENT_CHUNKS_CALL,
  rights: 'member',
  action: 'document_chunks_read',
}).run(async ({ request: { document_id, projection }, tx }) => {
  if (projection === 'count') {
    const sql = 'select count(*)::integer as count from documents_chunks where document_id = $1';
    return { count: (await tx.row<{ count: number }>(sql, [document_id]))?.count ?? 0, rows: null };
  }
  const rows = await tx.rows<Rows[number]>(
    `select heading_path, index_chunk, page from documents_chunks where document_id = $1
     order by index_chunk limit $2`,
    [document_id, ROWS_MAX],
  );
  return { count: null, rows };
});
