import type { ZodError } from 'zod';
import { type EdgeError, SIGN_IN_AGAIN } from '#contract/kit/edge-error.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import {
  describe_message,
  format_message,
  type MessageDescriptor,
  type MessageParameters,
  type TextKey,
  translate,
} from '#renderer/i18n/translate.ts';
import {
  BUSINESS_REFUSAL_CODES,
  canonical_error_code,
  invoke_error_message_key,
  is_technical_message,
  RETRYABLE_CODES,
} from './error-codes.ts';

/**
 * A failed back-end call. `message` may be a getter that follows the current language, so don't copy the object: a copy
 * freezes the text and drops the last three members, which are not enumerable.
 */
export type CapabilityErrorInfo = {
  code: string;
  readonly message: string;
  message_key?: TextKey;
  message_ref?: MessageDescriptor;
  /** What the back end added to its refusal, or the issues of an answer that broke its contract. */
  details?: unknown;
  readonly retryable?: boolean;
  /** The text that a generic message replaced. */
  readonly technical_message?: string;
  /** Its message is shown even when it looks technical. */
  readonly is_business_refusal?: boolean;
};

/** A refusal as received, before validation. */
export type UntrustedEdgeError = Partial<Record<keyof EdgeError, unknown>>;

export type CallFailure = { ok: false; error: CapabilityErrorInfo };

/** The result of a client that does not throw. */
export type CallResult<T> = { ok: true; value: T } | CallFailure;

/** Wraps a `CapabilityErrorInfo` so that it can be thrown. */
export class CapabilityError extends Error {
  readonly capability_error: CapabilityErrorInfo;

  constructor(capability_error: CapabilityErrorInfo) {
    super(capability_error.code);
    this.name = 'CapabilityError';
    this.capability_error = capability_error;
    Object.defineProperty(this, 'message', { get: () => capability_error_text(capability_error) });
  }
}

/** Whether the same request passes after a new sign-in. The refusal of a procedure holds its details as JSON. */
export function asks_sign_in(error: unknown): boolean {
  const { details } = error instanceof CapabilityError ? error.capability_error : Object(error);
  return details === SIGN_IN_AGAIN || details === JSON.stringify(SIGN_IN_AGAIN);
}

/** The message is the descriptor, else the key, else the text; the first two are read in the current language. */
export function new_capability_error(
  code: string,
  text: string,
  message_key?: TextKey,
  message_ref?: MessageDescriptor,
): CapabilityErrorInfo {
  return {
    code,
    get message() {
      if (message_ref) return format_message(message_ref, get_locale());
      return message_key ? translate(message_key) : text;
    },
    ...(message_key && { message_key }),
    ...(message_ref && { message_ref }),
  };
}

export function make_capability_error(code: string, message_ref: MessageDescriptor): CapabilityErrorInfo {
  const error = {
    code,
    get message() {
      return format_message(message_ref, get_locale());
    },
  };
  return with_hidden(error, { message_ref });
}

/** A failure to return, whose message follows the current language. */
export function capability_failure(code: string, key: TextKey, details?: unknown): CallFailure {
  const error = make_capability_error(code, describe_message(key));
  return { ok: false, error: details === undefined ? error : Object.assign(error, { details }) };
}

/** A failure to throw, whose message follows the current language. */
export function capability_refusal(code: string, key: TextKey, parameters?: MessageParameters): CapabilityError {
  return new CapabilityError(make_capability_error(code, describe_message(key, parameters)));
}

/** Shows a message of unknown origin if it is user-facing; otherwise uses the default message of its code. */
export function capability_error_from_message(code: string, text: string): CapabilityErrorInfo {
  if (!is_technical_message(text)) return { code, message: text };
  return with_hidden(new_capability_error(code, text, invoke_error_message_key(code)), { technical_message: text });
}

/** A validation refusal only says "invalid": the readable message is in the contract's issues. */
export function fault_of_request(details: unknown): string | undefined {
  const issues: unknown = Object(details).issues;
  const fault = Array.isArray(issues) ? issues.find((issue) => Object(issue).code === 'custom') : undefined;
  return typeof fault?.message === 'string' ? contract_sentence(fault.message) : undefined;
}

const TOO_MANY_BYTES = / dépasse \d+ octets/;
/** Some rules of the contracts begin with the field's name in the code, which says nothing to a user. */
const CODE_NAME = /^[a-z][a-z0-9_]*(?= (?:(?:ne )?doit|ressemble) )/;
/** Others begin with a code, for programs. */
const REFUSAL_CODE = /^[A-Z][A-Z_]+ : /;
const SENTENCE = /^(?!Invalid|Too (?:big|small)|Unrecognized|Not a multiple|Unexpected)\p{Lu}[\p{Ll}\s’'][^_{]*$/u;
/** These name what they are about, with its stored name if need be. */
const ABOUT_SOMETHING = /^l(?:[ae]s? |['’])/i;

/** What a rule of a contract says, if it says it to the user and not to a developer. */
function contract_sentence(message: string): string | undefined {
  if (TOO_MANY_BYTES.test(message)) return translate('app.invoke_errors.text_too_long');
  const sentence = without_code_name(message.replace(REFUSAL_CODE, ''));
  if (ABOUT_SOMETHING.test(sentence)) return sentence.charAt(0).toUpperCase() + sentence.slice(1);
  return SENTENCE.test(sentence) ? sentence : undefined;
}

const without_code_name = (message: string) =>
  message.replace(CODE_NAME, () => translate('app.invoke_errors.this_field'));

/** Builds the error from the response body. */
export function capability_error_from_body(body: UntrustedEdgeError): CapabilityErrorInfo {
  const raw_code = typeof body.code === 'string' ? body.code : '';
  const text = fault_of_request(body.details) ?? (typeof body.message === 'string' ? body.message : '');
  const code = canonical_error_code(raw_code);
  const retryable = declared_retryable(body.details) ?? RETRYABLE_CODES.includes(raw_code);
  const details = body.details === undefined ? {} : { details: body.details };

  const may_speak = raw_code !== 'internal_error' && raw_code !== 'service_busy' && text.trim() !== '';
  const is_business_refusal = BUSINESS_REFUSAL_CODES.includes(raw_code);
  if (may_speak && (is_business_refusal || !is_technical_message(text))) {
    return with_hidden({ code, message: text, ...details }, { retryable, is_business_refusal });
  }
  const is_unknown = code === 'internal_error' && raw_code !== 'internal_error';
  const key = is_unknown ? 'app.invoke_errors.server_refused' : invoke_error_message_key(code);
  return with_hidden(Object.assign(new_capability_error(code, text, key), details), {
    retryable,
    technical_message: text,
  });
}

/** The message to show, in the form that follows the language where there is one. */
export function capability_error_message(error: CapabilityErrorInfo): string | MessageDescriptor {
  if (error.message_ref) return error.message_ref;
  if (error.message_key) return describe_message(error.message_key);
  const text = error.message;
  if (error.is_business_refusal || (text.trim() !== '' && !is_technical_message(text))) return text;
  return describe_message(invoke_error_message_key(error.code));
}

export function capability_error_text(error: CapabilityErrorInfo): string {
  const message = capability_error_message(error);
  return typeof message === 'string' ? message : format_message(message, get_locale());
}

export function error_user_message(error: Error): string | MessageDescriptor;
export function error_user_message(error: Error | null | undefined): string | MessageDescriptor | undefined;
export function error_user_message(error: Error | null | undefined): string | MessageDescriptor | undefined {
  if (!error) return undefined;
  if (error instanceof CapabilityError) return capability_error_message(error.capability_error);
  if (is_validation_error(error)) {
    // Its own message is a JSON report.
    const sentences = error.issues.flatMap(({ message }) => contract_sentence(message) ?? []);
    return [...new Set(sentences)].join(' ') || describe_message(invoke_error_message_key('invalid_input'));
  }
  if (NO_ANSWER.test(error.message)) return describe_message('app.invoke_errors.unreachable');
  if (THROWN_BY_THE_BROWSER.test(error.name)) return describe_message('app.error_boundary.title');
  if (is_technical_message(error.message) && !FIRST_WORD_CODE.test(error.message))
    return describe_message('app.invoke_errors.server_failed');
  return without_code_name(error.message);
}

/** Screens have their own text for some of these. */
const FIRST_WORD_CODE = /^[A-Z][A-Z0-9_]+:/;

/** What the browsers say when a request gets no answer. */
const NO_ANSWER = /^(?:TypeError: )?(?:Failed to fetch|NetworkError when|Load failed|fetch failed|network error)/;
const THROWN_BY_THE_BROWSER =
  /^(?:Type|Range|Reference|Syntax|URI|QuotaExceeded|InvalidState|NotAllowed|Data)\w*Error$/;

/** The text to show for anything that was thrown, in the current language. */
export function error_text(error: unknown): string {
  const message = error instanceof Error ? error_user_message(error) : '';
  return typeof message === 'string' ? message : format_message(message, get_locale());
}

/**
 * Screens show the `message` of what a read or write has thrown. One that was written for developers becomes a sentence
 * for the user; the original is kept in `library_message`.
 */
export function put_into_words(error: unknown): void {
  // Some writers throw a plain `CapabilityErrorInfo`, which is worded already.
  if (!(error instanceof Error)) return;
  const { message } = error;
  const text = error_text(error);
  if (text === message) return;
  console.error(error);
  Object.defineProperty(error, 'library_message', { value: message });
  Object.defineProperty(error, 'message', { value: text });
}

/** Recognised by name, so that the sign-in page need not load zod. */
const is_validation_error = (error: Error): error is ZodError => error.name === 'ZodError';

/** For values that may be an error or already a message. */
export function user_message_of<T>(value: T): Exclude<T, Error> | string | MessageDescriptor;
export function user_message_of(value: unknown): unknown {
  return value instanceof Error ? error_user_message(value) : value;
}

export function is_retryable(error: CapabilityErrorInfo): boolean {
  return declared_retryable(error.details) ?? error.retryable ?? RETRYABLE_CODES.includes(error.code);
}

/**
 * What the back end says of a refusal that a second attempt doesn't cure: the module is off, the disk is full. A screen whose
 * own sentence is general, such as "It did not work. Try again.", shows this one instead.
 */
export function refusal_sentence(error: CapabilityErrorInfo): string | undefined {
  return is_retryable(error) ? undefined : capability_error_text(error);
}

function declared_retryable(details: unknown): boolean | undefined {
  if (typeof details !== 'object' || details === null || !('retryable' in details)) return undefined;
  return typeof details.retryable === 'boolean' ? details.retryable : undefined;
}

/** Adds non-enumerable members, which copies and JSON leave out. */
export function with_hidden(
  error: CapabilityErrorInfo,
  members: Pick<CapabilityErrorInfo, 'message_ref' | 'retryable' | 'technical_message' | 'is_business_refusal'>,
): CapabilityErrorInfo {
  for (const [name, value] of Object.entries(members)) Object.defineProperty(error, name, { value });
  return error;
}
