import type { TextKey } from '#renderer/i18n/translate.ts';

export const PASSWORD_MIN_LENGTH = 12;

export type PasswordRule = { id: string; label: TextKey; test: (password: string) => boolean };

/** Only unaccented letters count, as on the server. */
export const PASSWORD_RULES: readonly PasswordRule[] = [
  {
    id: 'length',
    label: 'app.auth.password_rules.length',
    test: (password) => password.length >= PASSWORD_MIN_LENGTH,
  },
  { id: 'lower', label: 'app.auth.password_rules.lowercase', test: (password) => /[a-z]/.test(password) },
  { id: 'upper', label: 'app.auth.password_rules.uppercase', test: (password) => /[A-Z]/.test(password) },
  { id: 'digit', label: 'app.auth.password_rules.digit', test: (password) => /[0-9]/.test(password) },
];

export function unmet_password_rules(password: string): PasswordRule[] {
  return PASSWORD_RULES.filter((rule) => !rule.test(password));
}

export function password_is_valid(password: string): boolean {
  return unmet_password_rules(password).length === 0;
}
