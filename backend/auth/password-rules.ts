import { AuthError } from './auth-error.ts';

const PASSWORD_MIN_LENGTH = 12;
const REQUIRED_CHARACTERS = [/[a-z]/, /[A-Z]/, /[0-9]/];

type Texts = { too_short: string; characters: string };

/** The sign-up screen matches these messages and shows its own text instead. */
const FOR_SIGN_UP: Texts = {
  too_short: 'Password should be at least 12 characters.',
  characters: 'Password should contain at least one character of each: a-z, A-Z, 0-9.',
};
/** Shown unchanged to the invited person. */
export const FOR_INVITED: Texts = {
  too_short: 'Le mot de passe doit compter au moins 12 caractères.',
  characters: 'Le mot de passe doit contenir une minuscule, une majuscule et un chiffre.',
};

export function require_strong_password(password: string, texts: Texts = FOR_SIGN_UP): void {
  if (password.length < PASSWORD_MIN_LENGTH) throw weak(texts.too_short, 'length');
  if (!REQUIRED_CHARACTERS.every((pattern) => pattern.test(password))) throw weak(texts.characters, 'characters');
}

const weak = (message: string, reason: string) =>
  new AuthError('weak_password', message, { weak_password: { reasons: [reason] } });
