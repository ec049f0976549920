/*
 * Pins down which translation key each server wording leads to, and which password rules a given
 * password still fails. The error cases go through the three public message functions, so they
 * also cover the order of the rules and the fallback key. 'Database error querying schema' matches
 * no rule and checks that fallback.
 */
import { expect, test } from 'vitest';
import { login_error_message, signup_error_message, verify_code_error_message } from './auth-messages.ts';
import { unmet_password_rules } from './password-checks.ts';

test.each([
  [login_error_message, 'Invalid login credentials', 'login.invalid_credentials'],
  [login_error_message, 'Email not confirmed', 'login.email_not_confirmed'],
  [login_error_message, 'This account belongs to no firm', 'login.no_firm'],
  [login_error_message, 'Too many attempts: try again in a few minutes', 'signup.rate_limited'],
  [login_error_message, 'network failure', 'login.server_unreachable'],
  [login_error_message, 'Database error querying schema', 'login.failed'],
  [login_error_message, 'Error sending the confirmation email', 'signup.email_not_sent'],
  [verify_code_error_message, 'Error sending the confirmation email', 'signup.email_not_sent'],
  [signup_error_message, 'Error sending the confirmation email', 'signup.email_not_sent'],
  [verify_code_error_message, 'Token has expired or is invalid', 'verify_code.invalid'],
  [verify_code_error_message, 'You can only request this after 40 seconds', 'verify_code.rate_limited'],
  [signup_error_message, 'Signups not allowed for this instance', 'signup.disabled'],
  [signup_error_message, 'User already registered', 'signup.email_taken'],
  [signup_error_message, 'Password should be at least 12 characters.', 'signup.too_short'],
  [signup_error_message, 'Password should contain at least one character of each: a-z, A-Z', 'signup.weak_password'],
  [signup_error_message, 'email rate limit exceeded', 'signup.rate_limited'],
])('%o reads %j as %s', (message_of, text, key) => expect(message_of(new Error(text)).cle).toBe(`app.auth.${key}`));

// The first password has 11 characters and the last has 12, which fixes the limit from both sides.
// The second contains 'é' but is still expected to lack a lower-case letter, so accented letters
// don't count. The expected ids follow the order of PASSWORD_RULES.
test.each([
  ['Abcdefghij1', ['length']],
  ['ÉÀABCDEFGHIJ1é', ['lower']],
  ['', ['length', 'lower', 'upper', 'digit']],
  ['Abcdefghijk1', []],
])('the password %j still lacks %j', (password, ids) =>
  expect(unmet_password_rules(password).map(({ id }) => id)).toEqual(ids),
);
