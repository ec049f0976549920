import { trimmed_text } from './text-limits.ts';

/** An https address of the firm's own service. `field` is the name that the refusal gives it. */
export function https_address(field: string) {
  return trimmed_text(1, 2000, {
    rules: [
      {
        holds: is_https_without_user,
        message: `${field} doit être une URL https:// valide SANS identifiants (user:pass@…).`,
      },
    ],
  });
}

function is_https_without_user(address: string): boolean {
  if (!/^https:\/\//i.test(address) || !URL.canParse(address)) return false;
  const { username, password } = new URL(address);
  return username === '' && password === '';
}
