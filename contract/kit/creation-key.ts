/** A form draws one random key and sends it in this header with each attempt to create its record. */
export const CREATION_KEY_HEADER = 'idempotency-key';

export const creation_headers = (key?: string): Record<string, string> => (key ? { [CREATION_KEY_HEADER]: key } : {});
