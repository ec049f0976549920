import { DOCUMENTS_PAGE_CALL } from '#contract/documents/document-reads.ts';
import { define_operation } from '../../http/operation.ts';
import { DOCUMENT_COLUMNS } from './document-columns.ts';

const KEPT = { active: 'deleted_at is null', trash: 'deleted_at is not null' };

/** Selects the page's ids from the index alone, then reads only those rows. */
export const documents_page = define_operation({
  ...DOCUMENTS_PAGE_CALL,
  rights: 'member',
  action: 'documents_page_read',
}).select(({ view_mode, offset, limit }) => ({
  sql: `with page as materialized (
       select id from documents where ${KEPT[view_mode]} order by created_at desc, id limit $1 offset $2
     )
     select ${DOCUMENT_COLUMNS} from documents where documents.id in (select id from page)
     order by documents.created_at desc, documents.id`,
  values: [limit, offset],
}));
