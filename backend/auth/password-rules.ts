/*
 * Checks a new password against the shared rules and throws a `weak_password` error at the first
 * one broken. The caller picks the wording by passing a set of texts; without one, the sign-up
 * messages apply.
 */
import { PASSWORD } from '#contract/firm/password.ts';
import { AuthError } from './auth-error.ts';

type Texts = { too_short: string; characters: string };

/** The sign-up screen matches these messages and shows its own text instead. */
const FOR_SIGN_UP: Texts = {
  too_short: `Password should be at least ${PASSWORD.min_length} characters.`,
  characters: 'Password should contain at least one character of each: a-z, A-Z, 0-9.',
};
/** Shown unchanged to the person who follows a link. */
export const FOR_LINK: Texts = {
  too_short: `Le mot de passe doit compter au moins ${PASSWORD.min_length} caractères.`,
  characters: 'Le mot de passe doit contenir une minuscule, une majuscule et un chiffre.',
};

export function require_strong_password(password: string, texts: Texts = FOR_SIGN_UP): void {
  // Length comes first, so a password that breaks both rules is reported only as too short.
  if (password.length < PASSWORD.min_length) throw weak(texts.too_short, 'length');
  // Every character pattern has to match somewhere in the password.
  const has_all = Object.values(PASSWORD.characters).every((pattern) => pattern.test(password));
  if (!has_all) throw weak(texts.characters, 'characters');
}

const weak = (message: string, reason: string) =>
  new AuthError('weak_password', message, { weak_password: { reasons: [reason] } });
