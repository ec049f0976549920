/** A kind of contact detail. */
export type ContactChannel = 'email' | 'telephone' | 'web';

/** Identifiers are compared by their letters and digits: "123 456 789" and "123.456.789" are one SIREN. */
export const comparable_identifier = (value: string) => value.toUpperCase().replace(/[^\p{L}\p{N}]/gu, '');

export function comparable_contact(channel: ContactChannel, value: string): string {
  switch (channel) {
    case 'email':
      return value.trim().toLowerCase();
    case 'telephone':
      return comparable_telephone(value);
    case 'web':
      return value
        .trim()
        .toLowerCase()
        .replace(/^https?:\/\//, '')
        .replace(/^www\./, '')
        .replace(/(?<!\/)\/+$/, '');
  }
}

/** "+33 (0)6 12…", "0033 6 12…" and "06 12…" are one number. */
function comparable_telephone(value: string): string {
  const digits = value.replace(/\D/g, '');
  return digits.replace(/^(?:00)?33(?=0?[1-9]\d{8}$)0?/, '0');
}
