import { DOCUMENT_VIEW_CALL, type DocumentViewResponse } from '#contract/documents/document-reads.ts';
import { define_operation } from '../../http/operation.ts';

export const document_view = define_operation({
  ...DOCUMENT_VIEW_CALL,
  rights: 'member',
  action: 'document_view_read',
}).run(async ({ request, tx }) => {
  const document = await tx.row<NonNullable<DocumentViewResponse>>(
    `select id, title, status, content_markdown, content_raw, created_at, processed_at, metadata, deleted_at, locator
     from documents where id = $1`,
    [request.document_id],
  );
  return document ?? null;
});
