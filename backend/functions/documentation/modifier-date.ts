import { DOCUMENT_DATE_EDIT_CALL } from '#contract/documents/document-edits.ts';
import { define_operation } from '../../http/operation.ts';
import { date_columns, edit_document } from './edit-document.ts';

export const modifier_date = define_operation({
  ...DOCUMENT_DATE_EDIT_CALL,
  rights: 'member',
  action: 'documentation.update_document_date',
}).run(({ request: { document_id, date, precision }, ...call }) =>
  edit_document(call, document_id, date_columns(date, precision)),
);
