/*
 * Reads what a failed function call left behind and makes one error record of it, with a code, a
 * message and sometimes details. The body of the answer is tried first; a refusal about a
 * deposited file gets its own sentence, and other refusals go to `capability_error_from_body`.
 * Without a readable refusal, the HTTP status and the error's own text decide. Values from outside
 * are typed `unknown` and read through `member`, so an odd shape leads to the next source of
 * information and not to an exception.
 */
import { get_locale } from '#renderer/i18n/locale.ts';
import {
  declared_key,
  describe_message,
  format_message,
  type MessageDescriptor,
  translate,
} from '#renderer/i18n/translate.ts';
import { SOURCE_ROUTES } from '#renderer/manifest/registries/source-routes.ts';
import {
  type CapabilityErrorInfo,
  capability_error_from_body,
  make_capability_error,
  new_capability_error,
  type UntrustedEdgeError,
  with_hidden,
} from './capability-error.ts';
import { type ErrorContext, is_technical_message, status_error_code, status_message_key } from './error-codes.ts';

/** The client library's message when there is no response; not meant for users. */
const NO_ANSWER_GENERIC_MESSAGE = 'Failed to send a request to the Edge Function';

/**
 * Captures the route: 'INGEST_SOURCE_NOT_ROUTED: email; aucun extracteur' gives 'email'. The name
 * must be followed by a semicolon or the end of the text, otherwise nothing matches.
 */
const ROUTE_IN_MESSAGE = /^INGEST_SOURCE_NOT_ROUTED:\s*([a-z][a-z0-9]*(?:_[a-z0-9]+)*)(?:;|$)/;

/** Converts any failed function call into an error record. Never throws. */
export async function capability_error_from_invoke(
  error: unknown,
  fallback?: string | MessageDescriptor,
  context: ErrorContext = 'generic',
): Promise<CapabilityErrorInfo> {
  const body = await read_invoke_error_body(error);
  if (body && typeof body.code === 'string' && typeof body.message === 'string') {
    // `source_error` must come first, because `capability_error_from_body` would settle for the
    // general treatment of the code.
    return source_error(body.code, body.message, body.details) ?? capability_error_from_body(body);
  }
  const info = capability_error_from_status(error, fallback, context);
  const text = message_of(error);
  return is_technical_message(text) ? with_hidden(info, { technical_message: text }) : info;
}

/**
 * Screens show the `message` of what is thrown, and the client library writes it in English for developers. It becomes
 * a sentence for the user; the library's own text is kept in `library_message`.
 */
export async function explain_failed_call(error: Error): Promise<void> {
  const { message } = await capability_error_from_invoke(error, describe_message('app.invoke_errors.unreachable'));
  // The old message is read before anything is assigned, so `library_message` receives the
  // original. The new one is a plain string and stays in the language of this moment.
  Object.assign(error, { library_message: error.message, message });
}

/** The refusal in the answer's body, in either of its two forms. */
export async function read_invoke_error_body(error: unknown): Promise<UntrustedEdgeError | undefined> {
  const response = member(error, 'context');
  if (!(response instanceof Response)) return undefined;
  try {
    // Reads a clone, so that the body can be read again.
    const body: unknown = await response.clone().json();
    // The nested form is `{ error: { code, message } }`, the flat one `{ error: 'lot_annule',
    // message }`.
    const nested = nested_error_object(body);
    if (nested) return nested;
    const [code, message, details] = [member(body, 'error'), member(body, 'message'), member(body, 'details')];
    if (typeof code !== 'string' || typeof message !== 'string') return undefined;
    return details === undefined ? { code, message } : { code, message, details };
  } catch {
    // Reached for a body that is not JSON, and also for one that was already consumed, since
    // `clone` then throws.
    return undefined;
  }
}

/** The refusal inside a body, which an answer of status 2xx can carry too. */
export function nested_error_object(body: unknown): UntrustedEdgeError | undefined {
  // The fields of the result are unchecked, so callers have to test their types.
  const error = member(body, 'error');
  return typeof error === 'object' && error !== null ? error : undefined;
}

/** For a failure without an error body, or without a response. */
export function capability_error_from_status(
  error: unknown,
  fallback?: string | MessageDescriptor,
  context: ErrorContext = 'generic',
): CapabilityErrorInfo {
  const own_text = message_of(error);
  // The descriptor is passed on only if the text really comes from it; the message can then follow
  // a change of language.
  const descriptor = own_text === '' && typeof fallback === 'object' ? fallback : undefined;
  const text = own_text || fallback_text(fallback);

  const status = member(member(error, 'context'), 'status');
  // No status means that no answer arrived, whatever the error is called.
  if (typeof status !== 'number' || member(error, 'name') === 'FunctionsFetchError') {
    const key = own_text === '' && fallback === undefined ? 'app.invoke_errors.network_default' : undefined;
    return new_capability_error('network_error', text, key, descriptor);
  }
  const default_key = is_technical_message(text) ? 'app.invoke_errors.server_failed' : undefined;
  // The status has a sentence only for the library's generic message. 'HTTP 500' gets
  // `server_failed` as a technical text, while a readable sentence leaves the key undefined and is
  // kept.
  const key = status_message_key(status, text, context) ?? default_key;
  return new_capability_error(status_error_code(status), text, key);
}

/** Refusals of a deposited file that have a message of their own. */
function source_error(code: string, message: string, details: unknown): CapabilityErrorInfo | undefined {
  if (code === 'html_too_large') return html_too_large_error(details);
  if (code === 'source_not_routed') return unrouted_source_error(message, details);
  if (code !== 'source_mismatch') return undefined;
  return make_capability_error(code, describe_message('documentation.process.source_extraction.source_mismatch'));
}

function html_too_large_error(details: unknown): CapabilityErrorInfo | undefined {
  const [size, limit] = [member(details, 'markdown_chars'), member(details, 'limit_chars')];
  // 12 characters against a limit of 10 can be told; a limit of 0, or a size within the limit,
  // would make a senseless sentence, so the server's message is used instead.
  if (!is_whole(size) || !is_whole(limit) || limit <= 0 || size <= limit) return undefined;
  const parameters = { size: String(size), limit: String(limit) };
  return make_capability_error(
    'payload_too_large',
    describe_message('documentation.process.source_extraction.html_markdown_too_large', parameters),
  );
}

function unrouted_source_error(message: string, details: unknown): CapabilityErrorInfo {
  const named = member(details, 'route');
  const id = typeof named === 'string' ? named : ROUTE_IN_MESSAGE.exec(message)?.[1];
  // Only a route marked `not_routed` is named. For 'docx', which the tests expect to be routed,
  // the general sentence is returned.
  const route = SOURCE_ROUTES.find((candidate) => candidate.id === id && candidate.status === 'not_routed');
  if (!route) {
    return make_capability_error(
      'source_not_routed',
      describe_message('documentation.process.source_extraction.source_without_route'),
    );
  }
  return {
    code: 'source_not_routed',
    // A getter, because the name of the source has to be translated along with the sentence each
    // time it is read.
    get message() {
      const source = translate(declared_key(route.label_key));
      return translate('documentation.lot_import_table.source_without_route_reason', { source });
    },
    details,
  };
}

function message_of(error: unknown): string {
  // After `explain_failed_call` the `message` is already a sentence for the user, so the library's
  // text is preferred for judging the failure.
  const text = member(error, 'library_message') ?? member(error, 'message');
  return typeof text === 'string' && text !== NO_ANSWER_GENERIC_MESSAGE ? text : '';
}

function fallback_text(fallback: string | MessageDescriptor | undefined): string {
  if (typeof fallback === 'object') return format_message(fallback, get_locale());
  return fallback ?? translate('app.invoke_errors.network_default');
}

function is_whole(value: unknown): value is number {
  return Number.isInteger(value);
}

/**
 * `Reflect.get` also finds inherited getters, such as `status` on a `Response`; null and
 * primitives give undefined.
 */
function member(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined;
}
