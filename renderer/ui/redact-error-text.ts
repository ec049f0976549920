export const REDACTION_MASK = '[masqué]';
export const TECHNICAL_DETAIL_MAX_LENGTH = 300;

const ADDRESS = /https?:\/\/[^\s"'<>]*/g;
const BEARER_CREDENTIAL = /bearer\s+[A-Za-z0-9._~+/=-]+/gi;
/** "eyJ" is how every encoded JSON object begins. */
const JSON_WEB_TOKEN = /eyJ[\w-]+(\.[\w-]+\.[\w-]*)?/g;

/** Removes signed URLs, credentials and tokens from an error text, and truncates it. */
export function redact_error_text(text: string): string {
  const redacted = text
    .replace(ADDRESS, (address) => (address.includes('?') ? REDACTION_MASK : address))
    .replace(BEARER_CREDENTIAL, `Bearer ${REDACTION_MASK}`)
    .replace(JSON_WEB_TOKEN, (token, rest?: string) => (rest ? REDACTION_MASK : token));
  return redacted.length > TECHNICAL_DETAIL_MAX_LENGTH
    ? `${redacted.slice(0, TECHNICAL_DETAIL_MAX_LENGTH)}…`
    : redacted;
}
