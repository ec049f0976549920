const BIGINT = 20;
const DATE = 1082;
const TIMESTAMP_WITH_ZONE = 1184;
const NUMERIC = 1700;

export const JSON_TYPES = [114, 3802];

/**
 * How both engines read values, by type id. Times and dates stay strings: JavaScript dates lose microseconds and shift
 * days. Connections run in UTC, so every time ends in "+00".
 */
export const PARSERS: Record<number, (text: string) => unknown> = {
  [BIGINT]: (text) => (Number.isSafeInteger(Number(text)) ? Number(text) : BigInt(text)),
  [DATE]: (text) => text,
  [TIMESTAMP_WITH_ZONE]: (text) => `${text.replace(' ', 'T')}:00`,
  [NUMERIC]: Number,
};

/**
 * Encodes the value of a JSON column. A lone surrogate, left by cutting a string, becomes the replacement character as
 * it does in text columns; JSON columns would refuse it.
 */
export function json_text(value: unknown): string {
  const text = JSON.stringify(value);
  if (!text.includes('\\ud')) return text;
  return text.replace(/\\(?:ud[89a-f][0-9a-f]{2}|.)/g, (sign) => (sign.startsWith('\\ud') ? '\ufffd' : sign));
}
