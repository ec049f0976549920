import {
  DOCUMENT_DATE_EDIT_CALL,
  DOCUMENT_METADATA_EDIT_CALL,
  DocumentDateEditRequest,
  DocumentMetadataEditRequest,
} from '#contract/documents/document-edits.ts';
import { DOCUMENT_TITLE, DOCUMENT_TITLE_MAX } from '#contract/documents/document-fields.ts';
import { call_with_sentences, EntitesCapabilityError } from '#renderer/app/clients/directory.ts';
import { type DatePrecisionValue, parse_date_precision } from '#renderer/core/views/model/date-precision.ts';
import { translate } from '#renderer/i18n/translate.ts';

const SENTENCES = {
  unreachable: 'core.entity_actions.menu_network',
  invalid_answer: 'core.entity_actions.menu_failed',
} as const;

/** Changes a document's title, its date, or both. It refreshes no cached query. */
export async function write_document_metadata(request: DocumentMetadataEditRequest): Promise<void> {
  if (request.title !== undefined && !DOCUMENT_TITLE.safeParse(request.title).success) {
    const message = translate('documentation.documentation_home.title_invalid', { max: DOCUMENT_TITLE_MAX });
    throw new EntitesCapabilityError('invalid_input', message);
  }
  const body = DocumentMetadataEditRequest.safeParse(request).data;
  if (!body) throw new EntitesCapabilityError('invalid_input', translate('core.entity_actions.menu_failed'));
  await call_with_sentences(DOCUMENT_METADATA_EDIT_CALL, body, SENTENCES);
}

/** Sets a document's date with its precision; null clears it. It refreshes no cached query. */
export async function write_document_date(input: {
  document_id: string;
  valeur: DatePrecisionValue | null;
}): Promise<void> {
  const date = input.valeur === null ? { date: null, precision: null } : parse_date_precision(input.valeur);
  const body = date && DocumentDateEditRequest.safeParse({ document_id: input.document_id, ...date }).data;
  if (!body) throw new EntitesCapabilityError('invalid_input', translate('core.field_cell.date_unavailable'));
  await call_with_sentences(DOCUMENT_DATE_EDIT_CALL, body, SENTENCES);
}
