/**
 * The error codes and messages that the client library and the sign-in screens look for. Statuses stay below 500, which
 * the client takes for an unreachable server.
 */
const AUTH_ERRORS = {
  validation_failed: { status: 400, message: 'Unable to validate the request: invalid format' },
  invalid_credentials: { status: 400, message: 'Invalid login credentials' },
  email_not_confirmed: { status: 400, message: 'Email not confirmed' },
  no_firm: { status: 403, message: 'This account belongs to no firm' },
  refresh_token_not_found: { status: 400, message: 'Invalid Refresh Token: Refresh Token Not Found' },
  no_authorization: { status: 401, message: 'This endpoint requires a valid Bearer token' },
  bad_jwt: { status: 403, message: 'Invalid JWT: the token is expired or unreadable' },
  session_not_found: { status: 403, message: 'The session of this token does not exist any more' },
  otp_expired: { status: 403, message: 'Token has expired or is invalid' },
  current_password_required: { status: 400, message: 'Indiquez aussi votre mot de passe actuel' },
  user_not_found: { status: 404, message: 'User not found' },
  user_already_exists: { status: 422, message: 'User already registered' },
  signup_disabled: { status: 422, message: 'Signups not allowed for this instance' },
  email_not_sent: { status: 424, message: 'Error sending the confirmation email' },
  weak_password: { status: 422, message: 'Password is too weak' },
  over_email_send_rate_limit: {
    status: 429,
    message: 'Email rate limit exceeded: you can only request this after a minute',
  },
  over_request_rate_limit: { status: 429, message: 'Too many attempts: try again in a few minutes' },
  not_found: { status: 404, message: 'No such operation' },
} as const;

/**
 * Derived from the table's keys, so a code without a row there doesn't compile, and adding a row
 * is enough to make its code usable.
 */
export type AuthErrorCode = keyof typeof AUTH_ERRORS;

/**
 * Carries a refusal up to the error handler of the sign-in routes, which answers with status and
 * body. Both are getters worked out from the code, so the HTTP status can't drift away from it.
 */
export class AuthError extends Error {
  readonly code: AuthErrorCode;
  readonly details: Record<string, unknown>;
  /**
   * A message passed by the caller replaces only the text; the status still comes from the row of
   * the code.
   */
  constructor(code: AuthErrorCode, message: string = AUTH_ERRORS[code].message, details = {}) {
    super(message);
    this.code = code;
    this.details = details;
  }
  get status() {
    return AUTH_ERRORS[this.code].status;
  }
  /**
   * Here code is the numeric status and error_code the name, e.g. { code: 403, error_code:
   * 'bad_jwt', msg: … }. The details are spread last, so a detail named code, error_code or msg
   * would replace the standard value.
   */
  get body() {
    return { code: this.status, error_code: this.code, msg: this.message, ...this.details };
  }
}
