import { REFUSAL_STATUS, type Refusal, type RefusalCode } from '../http/refusals.ts';

/** HTTP status by REST error code, as the client library and the page expect them. */
const REST_STATUS = {
  PGRST100: 400,
  PGRST116: 406,
  PGRST202: 404,
  PGRST205: 404,
  PGRST301: 401,
  '42501': 403,
  '42703': 400,
  '22P02': 400,
} as const;

export type RestCode = keyof typeof REST_STATUS;
type Status = (typeof REST_STATUS)[RestCode] | (typeof REFUSAL_STATUS)[RefusalCode];

export class RestError extends Error {
  readonly code: string;
  readonly status: Status;
  readonly details: string | null;
  constructor(code: RestCode, message: string, { status, details }: { status?: Status; details?: string } = {}) {
    super(message);
    this.code = code;
    this.status = status ?? REST_STATUS[code];
    this.details = details ?? null;
  }
  get body() {
    return { code: this.code, message: this.message, details: this.details, hint: null };
  }
}

/** Maps the refusal codes of operations to the database codes that callers of procedures expect. */
const DATABASE_CODES: Partial<Record<RefusalCode, RefusalCode>> = {
  invalid_json: '22023',
  invalid_input: '22023',
  refus_metier: '22023',
  auth_missing: 'PGRST301',
  forbidden: '42501',
  no_tenant: '42501',
  not_found: 'P0002',
  content_conflict: '23505',
  conflit_unicite: '23505',
};

export function database_error(refusal: Refusal) {
  const code = DATABASE_CODES[refusal.code] ?? refusal.code;
  const details = refusal.details === undefined ? null : JSON.stringify(refusal.details);
  return { status: REFUSAL_STATUS[code], body: { code, message: refusal.message, details, hint: null } };
}
