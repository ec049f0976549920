import {
  DocumentDateEditRequest,
  DocumentMetadataEditRequest,
  DocumentMetadataEditResponse,
} from '#contract/documents/document-edits.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { EntitesCapabilityError } from '#renderer/app/clients/directory.ts';
import { capability_error_from_invoke } from '#renderer/app/errors/invoke-errors.ts';
import { type DatePrecisionValue, parse_date_precision } from '#renderer/core/views/model/date-precision.ts';
import { translate } from '#renderer/i18n/translate.ts';

/** Changes a document's title, its date, or both. It refreshes no cached query. */
export async function write_document_metadata(request: DocumentMetadataEditRequest): Promise<void> {
  const body = DocumentMetadataEditRequest.safeParse(request).data;
  if (!body) throw new EntitesCapabilityError('invalid_input', translate('core.entity_actions.menu_failed'));
  await send_edit('documentation/modifier-metadata', body);
}

/** Sets a document's date with its precision; null clears it. It refreshes no cached query. */
export async function write_document_date(input: {
  document_id: string;
  valeur: DatePrecisionValue | null;
}): Promise<void> {
  const date = input.valeur === null ? { date: null, precision: null } : parse_date_precision(input.valeur);
  const body = date && DocumentDateEditRequest.safeParse({ document_id: input.document_id, ...date }).data;
  if (!body) throw new EntitesCapabilityError('invalid_input', translate('core.field_cell.date_unavailable'));
  await send_edit('documentation/modifier-date', body);
}

async function send_edit(path: string, body: object): Promise<void> {
  const { data, error } = await backend_client.functions.invoke(path, { body });
  if (error) {
    const { code, message } = await capability_error_from_invoke(error, translate('core.entity_actions.menu_network'));
    throw new EntitesCapabilityError(code, message);
  }
  if (!DocumentMetadataEditResponse.safeParse(data).success) {
    throw new EntitesCapabilityError('internal_error', translate('core.entity_actions.menu_failed'));
  }
}
