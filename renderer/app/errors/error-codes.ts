/** The codes that reach the screens as the back end sent them. */
const KEPT_CODES = [
  'PROCESSUS_NON_DECLARE',
  'PROCESSUS_NON_RELANÇABLE',
  'RELANCE_ENFANT_DOCUMENT_NON_TRAITE',
  'RELANCE_SELECTEURS_EXCLUSIFS',
  'RELANCE_RUN_CONCURRENT',
  'RELANCE_MODELE_RESERVEE_MEMBRE',
  'RELANCE_ENVOI_REQUIS',
  'reservation_consommee',
  'reservation_limit',
  'invalid_input',
  'attribut_non_applicable',
  'source_not_routed',
  'source_mismatch',
  'auth_missing',
  'auth_malformed',
  'no_tenant',
  'not_found',
  'content_conflict',
  'document_doublon',
  'lot_annule',
  'restore_empty',
  'provider_unavailable',
  'service_busy',
  'timeout',
  'rate_limited',
  'conflit_unicite',
  'extraction_busy',
  'extraction_transient',
  'provider_blocked',
  'payload_too_large',
  'internal_error',
] as const;

/** `network_error` is made on the page, when no answer came. */
export type CanonicalErrorCode = (typeof KEPT_CODES)[number] | 'network_error';

const CANONICAL_CODES = new Map<unknown, CanonicalErrorCode>([
  ...KEPT_CODES.map((code) => [code, code] as const),
  ...codes_read_as('invalid_input', [
    'invalid_json',
    'refus_metier',
    'ontology_relation_type_invalid',
    'ontology_relation_type_unavailable',
    'nature_inconnue',
    'pdf_invalid',
    'pdf_no_text_layer',
    'ocr_failed',
    'ocr_too_many_pages',
    'invalid_html',
    'html_invalid',
    'invalid_docx',
    'invalid_doc',
    'doc_invalid',
    'docx_invalid',
  ]),
  ...codes_read_as('no_tenant', ['forbidden']),
  ...codes_read_as('provider_unavailable', ['env_missing']),
  ...codes_read_as('payload_too_large', ['pdf_too_large', 'html_too_large', 'docx_too_large', 'doc_too_large']),
]);

/** Refusals written for the user: their message is shown even when it looks technical. */
export const BUSINESS_REFUSAL_CODES: readonly string[] = [
  'refus_metier',
  'nature_inconnue',
  'ontology_relation_type_invalid',
  'ontology_relation_type_unavailable',
];

export const RETRYABLE_CODES: readonly string[] = [
  'timeout',
  'service_busy',
  'extraction_busy',
  'extraction_transient',
  'provider_unavailable',
  'rate_limited',
  'network_error',
  'internal_error',
];

const MESSAGE_KEYS = new Map<string, string>(
  Object.entries({
    service_busy: 'service_busy',
    timeout: 'service_busy',
    rate_limited: 'service_busy',
    extraction_busy: 'service_busy',
    extraction_transient: 'service_busy',
    provider_unavailable: 'service_busy',
    network_error: 'network_default',
    internal_error: 'server_failed',
    invalid_input: 'invalid_request',
    payload_too_large: 'payload_too_large',
    not_found: 'not_found_generic',
    no_tenant: 'forbidden_generic',
    auth_missing: 'session_expired',
    auth_malformed: 'session_expired',
    conflit_unicite: 'conflict_generic',
    content_conflict: 'conflict_generic',
  } satisfies Partial<Record<CanonicalErrorCode, string>>),
);

/** What a failed call was about; refusals of a document name it. */
export type ErrorContext = 'generic' | 'document';

type StatusMeaning = { code: CanonicalErrorCode; generic: string; document: string };

const STATUS_MEANINGS: Partial<Record<number, StatusMeaning>> = {
  400: { code: 'invalid_input', generic: 'invalid_request', document: 'invalid_request_document' },
  401: { code: 'auth_missing', generic: 'session_expired', document: 'session_expired' },
  403: { code: 'no_tenant', generic: 'forbidden_generic', document: 'forbidden_document' },
  404: { code: 'not_found', generic: 'not_found_generic', document: 'not_found_document' },
  409: { code: 'content_conflict', generic: 'conflict_generic', document: 'conflict_document' },
  413: { code: 'payload_too_large', generic: 'payload_too_large', document: 'payload_too_large' },
  415: { code: 'invalid_input', generic: 'invalid_request', document: 'invalid_request_document' },
  422: { code: 'restore_empty', generic: 'unprocessable_generic', document: 'unprocessable_document' },
  502: { code: 'provider_unavailable', generic: 'provider_unavailable', document: 'provider_unavailable' },
  503: { code: 'provider_unavailable', generic: 'extraction_busy', document: 'extraction_busy' },
};
const OTHER_STATUS: StatusMeaning = { code: 'internal_error', generic: 'server_failed', document: 'server_failed' };

/** The text that the client library gives to every answer outside 2xx. */
export const NON_2XX_GENERIC_MESSAGE = 'Edge Function returned a non-2xx status code';

/** Texts made for developers: code prefixes, status lines, words of the database. */
export const TECHNICAL_MESSAGE_PATTERNS: readonly RegExp[] = [
  /^[A-Z][A-Z0-9_]{2,}:/,
  /^[a-z][a-z0-9]*(?:_[a-z0-9]+)+:/,
  /\bcorrelation_id=/,
  /^HTTP(?:\/\d(?:\.\d)?)?\s+\d{3}\b/,
  /\bstatus code \d{3}\b/i,
  /\(status \d{3}\)\s*$/i,
  /^(?:internal server error|bad gateway|service unavailable|gateway time-?out)\.?\s*$/i,
  /duplicate key value violates/i,
  /violates (?:unique|foreign key|check|not-null|exclusion) constraint/i,
  /row-level security/i,
  /permission denied for /i,
  /^(?:relation|column|function) "[^"]+" does not exist/i,
  /statement timeout/i,
  /canceling statement/i,
  /deadlock detected/i,
  /could not serialize/i,
  /too many connections/i,
  /syntax error at or near/i,
  /invalid input syntax for/i,
  /null value in column/i,
];

export function is_technical_message(text: string): boolean {
  return TECHNICAL_MESSAGE_PATTERNS.some((pattern) => pattern.test(text));
}

/** The code that the screens know for a code of the back end. */
export function canonical_error_code(code: unknown): CanonicalErrorCode {
  return CANONICAL_CODES.get(code) ?? 'internal_error';
}

/** The catalog key of the message that a code has by default. */
export function invoke_error_message_key(code: string): string {
  return error_key(MESSAGE_KEYS.get(code) ?? 'server_refused');
}

/** The key of a status whose answer said nothing by itself. */
export function status_message_key(status: number, text: string, context: ErrorContext): string | undefined {
  return text === NON_2XX_GENERIC_MESSAGE ? error_key(status_meaning(status)[context]) : undefined;
}

export function status_error_code(status: number): CanonicalErrorCode {
  return status_meaning(status).code;
}

function status_meaning(status: number): StatusMeaning {
  return STATUS_MEANINGS[status] ?? OTHER_STATUS;
}

function error_key(name: string): string {
  return `app.invoke_errors.${name}`;
}

function codes_read_as(canonical: CanonicalErrorCode, codes: string[]): [string, CanonicalErrorCode][] {
  return codes.map((code) => [code, canonical]);
}
