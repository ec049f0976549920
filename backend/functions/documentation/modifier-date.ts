import { DocumentDateEditRequest, DocumentMetadataEditResponse } from '#contract/documents/document-edits.ts';
import { define_operation } from '../../http/operation.ts';
import { date_columns, edit_document } from './edit-document.ts';

export const modifier_date = define_operation({
  path: 'documentation/modifier-date',
  request: DocumentDateEditRequest,
  response: DocumentMetadataEditResponse,
  rights: 'member',
  action: 'documentation.update_document_date',
}).run(({ request: { document_id, date, precision }, tx }) =>
  edit_document(tx, document_id, date_columns(date, precision)),
);
