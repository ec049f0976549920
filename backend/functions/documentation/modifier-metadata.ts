import { DOCUMENT_METADATA_EDIT_CALL } from '#contract/documents/document-edits.ts';
import { define_operation } from '../../http/operation.ts';
import { date_columns, edit_document } from './edit-document.ts';

export const modifier_metadata = define_operation({
  ...DOCUMENT_METADATA_EDIT_CALL,
  rights: 'member',
  action: 'documentation.update_document_metadata',
}).run(({ request: { document_id, title, document_date, document_date_precision }, ...call }) =>
  edit_document(call, document_id, {
    title,
    ...(document_date === undefined ? {} : date_columns(document_date, document_date_precision)),
  }),
);
