/*
 * Turns an error from signing in, signing up or checking a code into a translatable message. Each
 * of these has its own ordered list of patterns, tried against the text of the error, and a
 * general failure key for when none matches. Two predicates reuse the same patterns, so that a
 * screen can react to a kind of error in step with the message it shows.
 */
import { thrown_message } from '#renderer/app/errors/thrown-message.ts';
import { describe_message, type MessageDescriptor, type TextKey } from '#renderer/i18n/translate.ts';
import { PASSWORD_MIN_LENGTH } from './password-checks.ts';

type MessageRule = readonly [pattern: RegExp, key: TextKey];

const UNREACHABLE = /network|fetch/i;
const TOO_MANY_TRIES = /rate limit|too many/i;
const EMAIL_NOT_CONFIRMED = /email not confirmed/i;
const EMAIL_NOT_SENT: MessageRule = [/error sending/i, 'app.auth.signup.email_not_sent'];

const LOGIN_RULES: readonly MessageRule[] = [
  [/invalid login credentials/i, 'app.auth.login.invalid_credentials'],
  [EMAIL_NOT_CONFIRMED, 'app.auth.login.email_not_confirmed'],
  [/belongs to no firm/i, 'app.auth.login.no_firm'],
  EMAIL_NOT_SENT,
  [TOO_MANY_TRIES, 'app.auth.signup.rate_limited'],
  [UNREACHABLE, 'app.auth.login.server_unreachable'],
];

/**
 * The rate limit has a wider pattern here than TOO_MANY_TRIES, to catch wordings such as 'You can
 * only request this after 40 seconds'.
 */
const VERIFY_RULES: readonly MessageRule[] = [
  EMAIL_NOT_SENT,
  [/expired|invalid/i, 'app.auth.verify_code.invalid'],
  [/rate limit|too many|only request this after/i, 'app.auth.verify_code.rate_limited'],
  [UNREACHABLE, 'app.auth.verify_code.server_unreachable'],
];

/**
 * The weak-password rule must stay ahead of the too-short one. 'Password should contain at least
 * one character of each: a-z, A-Z' also satisfies the later pattern, through 'password' and 'at
 * least', and would be reported as too short.
 */
const SIGNUP_RULES: readonly MessageRule[] = [
  EMAIL_NOT_SENT,
  [/signup.?disabled|signups not allowed/i, 'app.auth.signup.disabled'],
  [/already registered|already been registered|user already exists/i, 'app.auth.signup.email_taken'],
  [/one character of each|weak.?password/i, 'app.auth.signup.weak_password'],
  [/^(?=.*password).*(?:short|length|weak|characters|at least)/is, 'app.auth.signup.too_short'],
  [TOO_MANY_TRIES, 'app.auth.signup.rate_limited'],
  [UNREACHABLE, 'app.auth.signup.server_unreachable'],
];

export function is_email_not_confirmed(error: unknown): boolean {
  return EMAIL_NOT_CONFIRMED.test(thrown_message(error));
}

export function is_unreachable(error: unknown): boolean {
  return UNREACHABLE.test(thrown_message(error));
}

export function login_error_message(error: unknown): MessageDescriptor {
  return first_match(LOGIN_RULES, error, 'app.auth.login.failed');
}

export function verify_code_error_message(error: unknown): MessageDescriptor {
  return first_match(VERIFY_RULES, error, 'app.auth.verify_code.failed');
}

export function signup_error_message(error: unknown): MessageDescriptor {
  return first_match(SIGNUP_RULES, error, 'app.auth.signup.failed');
}

/** The server's wording never reaches the user: the first matching rule chooses our message. */
function first_match(rules: readonly MessageRule[], error: unknown, otherwise: TextKey): MessageDescriptor {
  // The minimum length goes along with whichever key is chosen, so a rule can point to a text that
  // uses the count without further changes.
  const text = thrown_message(error);
  const key = rules.find(([pattern]) => pattern.test(text))?.[1] ?? otherwise;
  return describe_message(key, { count: String(PASSWORD_MIN_LENGTH) });
}
