/*
 * Holds the password rules as a list that can be both displayed and tested, with the limits taken
 * from the shared contract. A password is valid exactly when no rule is left unmet, so a rule
 * added to the list also counts for validity.
 */
import { PASSWORD } from '#contract/firm/password.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';

export const PASSWORD_MIN_LENGTH = PASSWORD.min_length;

export type PasswordRule = { id: string; label: TextKey; test: (password: string) => boolean };

const { lower, upper, digit } = PASSWORD.characters;

export const PASSWORD_RULES: readonly PasswordRule[] = [
  {
    id: 'length',
    label: 'app.auth.password_rules.length',
    test: (password) => password.length >= PASSWORD_MIN_LENGTH,
  },
  { id: 'lower', label: 'app.auth.password_rules.lowercase', test: (password) => lower.test(password) },
  { id: 'upper', label: 'app.auth.password_rules.uppercase', test: (password) => upper.test(password) },
  { id: 'digit', label: 'app.auth.password_rules.digit', test: (password) => digit.test(password) },
];

/**
 * Keeps the order of the list; an empty password fails all four rules.
 */
export function unmet_password_rules(password: string): PasswordRule[] {
  return PASSWORD_RULES.filter((rule) => !rule.test(password));
}

export function password_is_valid(password: string): boolean {
  return unmet_password_rules(password).length === 0;
}
