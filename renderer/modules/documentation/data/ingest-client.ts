import type { z } from 'zod';
import {
  CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE,
  INGEST_DOCUMENT_CALL,
  IngestDocumentRequest,
  type IngestDocumentResult,
} from '#contract/documents/ingest.ts';
import {
  common_failure_code,
  UPLOAD_REPORT_CALL,
  UPLOAD_RESERVATION_CALL,
  UploadReportRequest,
  type UploadReportResponse,
  UploadReservationRequest,
  type UploadReservationResponse,
} from '#contract/documents/uploads.ts';
import {
  DOCUMENT_REPUBLISH_CALL,
  DocumentRepublishRequest,
  type DocumentRepublishResult,
} from '#contract/documents/versions-and-lots.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import type { CallBody } from '#renderer/app/clients/function-calls.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { type CallMessages, call_document_function } from './document-calls.ts';

/** A deposit before validation has filled in its defaults. */
export type IngestPayload = z.input<typeof IngestDocumentRequest>;

const INGEST_MESSAGES: CallMessages = {
  network: describe_message('app.ingest.network_error'),
  empty: 'app.ingest.empty_response',
  invalid: 'app.ingest.invalid_response',
};
const VERSION_MESSAGES: CallMessages = {
  network: describe_message('app.ingest.network_version'),
  empty: 'app.ingest.empty_response',
  invalid: 'app.ingest.invalid_response_version',
};
const UPLOAD_MESSAGES: CallMessages = { ...INGEST_MESSAGES, invalid: 'app.ingest.empty_response' };

/** A connection can stay open without ever answering. These limits make sure that a batch still ends. */
const RESERVATION_TIME_LIMIT_MS = 60_000;
const DEPOSIT_TIME_LIMIT_MS = 180_000;
/** A deposit gets more time for its size, counted for a slow line of 50 kB a second. */
const CHARACTERS_SENT_PER_MS = 50;

export const deposit_time_limit = (content = '') =>
  DEPOSIT_TIME_LIMIT_MS + Math.ceil(content.length / CHARACTERS_SENT_PER_MS);

async function call_within<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  time_limit_ms: number,
  call: FunctionCall<Q, A>,
  body: CallBody<Q>,
  messages: CallMessages,
  marks: RequestMarks = {},
): Promise<CallResult<z.output<A>>> {
  const signal = AbortSignal.timeout(time_limit_ms);
  try {
    return await call_document_function(call, body, messages, signal, undefined, mark_headers(marks));
  } catch (error) {
    if (!signal.aborted) throw error;
    return capability_failure('timeout', 'documentation.documentation_home.ingest_send_failed');
  }
}

/** A symbol key: spreading a payload copies it, while validation and JSON ignore it. */
const DEPOSIT_RESERVATION = Symbol('deposit reservation');

export function attach_deposit_reservation<Payload extends object>(payload: Payload, document_id: string): Payload {
  return Object.assign(payload, { [DEPOSIT_RESERVATION]: document_id });
}

export function deposit_reservation_of(payload: object): string | undefined {
  return UUID.safeParse(Reflect.get(payload, DEPOSIT_RESERVATION)).data;
}

export async function post_ingest_document(
  payload: object,
  reservation_id?: string,
): Promise<CallResult<IngestDocumentResult>> {
  const request = IngestDocumentRequest.safeParse(payload);
  if (!request.success) {
    const { issues } = request.error;
    const message = CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE;
    return issues.some((issue) => issue.message === message)
      ? { ok: false, error: { code: 'invalid_input', message, details: issues } }
      : capability_failure('invalid_input', 'app.ingest.invalid_document', issues);
  }
  const body = { ...request.data, ...(reservation_id && { reservation: { document_id: reservation_id } }) };
  const time_limit = deposit_time_limit(body.file_base64 ?? body.content_markdown);
  return call_within(time_limit, INGEST_DOCUMENT_CALL, body, INGEST_MESSAGES);
}

export function ingest_with_reservation(payload: object): Promise<CallResult<IngestDocumentResult>> {
  return post_ingest_document(payload, deposit_reservation_of(payload));
}

/** Publishes a new version of a document's text. Other screens use `replace_seen_text`, which overwrites nobody. */
export async function post_republish_document(
  payload: object,
  marks?: RequestMarks,
): Promise<CallResult<DocumentRepublishResult>> {
  const request = DocumentRepublishRequest.safeParse(payload);
  if (!request.success)
    return capability_failure('invalid_input', 'app.ingest.invalid_republish', request.error.issues);
  const time_limit = deposit_time_limit(request.data.content_markdown);
  return call_within(time_limit, DOCUMENT_REPUBLISH_CALL, request.data, VERSION_MESSAGES, marks);
}

export async function request_upload_reservations(
  input: UploadReservationRequest,
): Promise<CallResult<UploadReservationResponse>> {
  const request = UploadReservationRequest.safeParse(input);
  if (!request.success) return capability_failure('invalid_input', 'app.ingest.invalid_document', request.error.issues);
  const { items } = request.data;
  const send = (sent: typeof items) =>
    call_within(RESERVATION_TIME_LIMIT_MS, UPLOAD_RESERVATION_CALL, { ...request.data, items: sent }, UPLOAD_MESSAGES);
  const answer = await send(items);
  if (answer.ok || answer.error.code !== 'invalid_input') return answer;
  // A hosted back end may refuse the hashes, and would get no file at all.
  return send(items.map((item) => ({ ...item, hash: undefined })));
}

/** Reports reserved uploads that will never arrive, or that are still on their way. */
export async function report_failed_uploads(input: UploadReportRequest): Promise<CallResult<UploadReportResponse>> {
  const request = UploadReportRequest.safeParse(input);
  if (!request.success) return capability_failure('invalid_input', 'app.ingest.invalid_document', request.error.issues);
  const { items } = request.data;
  const send = (sent: typeof items) =>
    call_within(RESERVATION_TIME_LIMIT_MS, UPLOAD_REPORT_CALL, { report_uploads: true, items: sent }, UPLOAD_MESSAGES);
  const answer = await send(items);
  if (answer.ok || answer.error.code !== 'invalid_input') return answer;
  // A hosted back end refuses the codes that it doesn't know, and the documents would seem to be on their way for ever.
  return send(items.map((item) => (item.etat === 'echec' ? { ...item, code: common_failure_code(item.code) } : item)));
}
