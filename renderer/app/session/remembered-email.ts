export const REMEMBERED_EMAIL_KEY = 'zelu.login.remembered_email';

/** If storage is full or blocked, the address is simply not remembered. */
export function read_remembered_email(): string | undefined {
  try {
    return window.localStorage.getItem(REMEMBERED_EMAIL_KEY) || undefined;
  } catch {
    return undefined;
  }
}

export function has_remembered_email(): boolean {
  return read_remembered_email() !== undefined;
}

export function remembered_email_or_empty(): string {
  return read_remembered_email() ?? '';
}

/** Without an address, the one remembered is forgotten. */
export function remember_email(email: string | undefined): void {
  try {
    if (email) window.localStorage.setItem(REMEMBERED_EMAIL_KEY, email);
    else window.localStorage.removeItem(REMEMBERED_EMAIL_KEY);
  } catch {
    // As above.
  }
}
