/*
 * Writes a document's title, date or description from the renderer. The two write functions
 * validate a request against its contract and send it with the headers made from the marks. The
 * edit functions wrap a write in `replace_values`, giving it a place, the value the person saw and
 * the value to store; it calls back with the marks that the write must carry.
 */
import {
  DOCUMENT_DATE_EDIT_CALL,
  DOCUMENT_METADATA_EDIT_CALL,
  DocumentDateEditRequest,
  DocumentMetadataEditRequest,
} from '#contract/documents/document-edits.ts';
import { DOCUMENT_TITLE, DOCUMENT_TITLE_MAX } from '#contract/documents/document-fields.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { call_with_sentences, EntitesCapabilityError } from '#renderer/app/clients/directory.ts';
import { replace_values } from '#renderer/app/clients/value-edits.ts';
import type { Values } from '#renderer/app/errors/value-conflict.ts';
import { type DatePrecisionValue, parse_date_precision } from '#renderer/core/views/model/date-precision.ts';
import { translate } from '#renderer/i18n/translate.ts';

const SENTENCES = {
  unreachable: 'core.entity_actions.menu_network',
  invalid_answer: 'core.entity_actions.menu_failed',
} as const;

/** Changes a document's title, its date, or both. It refreshes no cached query. */
export async function write_document_metadata(
  request: DocumentMetadataEditRequest,
  marks: RequestMarks = {},
): Promise<void> {
  // The title is tested apart from the rest, so that a bad one gets a message stating the maximum
  // length. Other invalid requests fall to the general message below.
  if (request.title !== undefined && !DOCUMENT_TITLE.safeParse(request.title).success) {
    const message = translate('documentation.documentation_home.title_invalid', { max: DOCUMENT_TITLE_MAX });
    throw new EntitesCapabilityError('invalid_input', message);
  }
  // `data` is undefined when parsing fails, so one test on `body` covers any mismatch with the
  // contract.
  const body = DocumentMetadataEditRequest.safeParse(request).data;
  if (!body) throw new EntitesCapabilityError('invalid_input', translate('core.entity_actions.menu_failed'));
  await call_with_sentences(DOCUMENT_METADATA_EDIT_CALL, body, SENTENCES, mark_headers(marks));
}

/** Sets a document's date with its precision; null clears it. It refreshes no cached query. */
export async function write_document_date(
  input: { document_id: string; valeur: DatePrecisionValue | null },
  marks: RequestMarks = {},
): Promise<void> {
  // Clearing sends null for both the date and its precision. A value that `parse_date_precision`
  // turns into null or undefined leaves `body` empty, so it ends in the error below and is not
  // sent as a clearing.
  const date = input.valeur === null ? { date: null, precision: null } : parse_date_precision(input.valeur);
  const body = date && DocumentDateEditRequest.safeParse({ document_id: input.document_id, ...date }).data;
  if (!body) throw new EntitesCapabilityError('invalid_input', translate('core.field_cell.date_unavailable'));
  await call_with_sentences(DOCUMENT_DATE_EDIT_CALL, body, SENTENCES, mark_headers(marks));
}

/** Writes a title in place of the one that the person has seen. */
export const edit_document_title = (document_id: string, title: string, seen: unknown) =>
  replace_values(place_of(document_id, 'title'), { seen: { title: seen }, changes: { title } }, (_values, marks) =>
    write_document_metadata({ document_id, title }, marks),
  );

/** The same for the description. `write` sends it with the marks. */
export const edit_document_description = (
  document_id: string,
  description: string,
  seen: unknown,
  write: (marks: RequestMarks) => Promise<void>,
) => {
  // The key is the same in `seen` and `changes`, so that the old and new values line up.
  const edit = { seen: { p_description: seen }, changes: { p_description: description } };
  return replace_values(place_of(document_id, 'description'), edit, (_values, marks) => write(marks));
};

/** The same for the date. In the documents table it is a whole one, and the cell shows no other. */
export function edit_document_date(
  document_id: string,
  valeur: DatePrecisionValue | null,
  seen: DatePrecisionValue | null | undefined,
  in_table = false,
) {
  // `shown` reduces stored values to what the person had in view: the bare date in the table, the
  // date with its precision elsewhere.
  const edit = {
    seen: stored_date(seen),
    changes: stored_date(valeur),
    shown: (stored: Values) => {
      const { document_date: date, document_date_precision: precision } = stored;
      return in_table ? date : parse_date_precision({ date, precision });
    },
  };
  // The values handed to the callback are ignored; the write sends the `valeur` captured here.
  return replace_values(place_of(document_id, 'date'), edit, (_values, marks) =>
    write_document_date({ document_id, valeur }, marks),
  );
}

/**
 * Null and undefined are copied as they are into both keys, so a date known to be empty stays
 * distinct from one that was not given.
 */
function stored_date(value: DatePrecisionValue | null | undefined) {
  if (!value) return { document_date: value, document_date_precision: value };
  return { document_date: value.date, document_date_precision: value.precision };
}

/**
 * For example `document d1 title`. The field is part of the text, so edits of a document's title
 * and of its date have different places.
 */
const place_of = (document_id: string, field: string) => `document ${document_id} ${field}`;
