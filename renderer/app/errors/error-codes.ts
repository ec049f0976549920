/*
 * Turns the codes and HTTP statuses of failed calls into one closed set of codes, and chooses the
 * catalog key of the sentence shown for them. A code named by the back end goes through
 * `canonical_error_code`, while an answer without one is read from its status through
 * `status_meaning`. Both paths end in `internal_error` when nothing matches, so callers get a
 * `CanonicalErrorCode` whatever came in. The tables are built once, when the module loads, and the
 * functions only look things up in them.
 */
import type { TextKey } from '#renderer/i18n/translate.ts';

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
  'nature_hors_perimetre',
  'doublon_signale',
  'hors_contrat',
  'cible_introuvable',
  'mode_invalide',
  'sans_type',
  'relation_arretee',
  'entite_en_corbeille',
  'dossier_sans_arete',
  'concept_label_pack_language',
  'concept_label_refused',
  'concept_label_revision_conflict',
  'concept_label_not_proposed',
  'concept_label_invalid_input',
  'concept_label_slot_rejected',
  'concept_label_variants_limit',
  'VOCABULAIRE_TABLE_INCONNUE',
  'VOCABULAIRE_VALEUR_INCONNUE',
  'VOCABULAIRE_VALEUR_SYSTEME',
  'VOCABULAIRE_VALEUR_EXISTE',
  'VOCABULAIRE_LISTE_PLEINE',
  'RETRAIT_RESERVE_AUX_PERSONNES',
  'PLAFOND_CLASSEMENT_DEPASSE',
  'CLASSEMENT_QUOTA_DEPASSE',
  'CLASSEMENT_ASSIGNATION_INTROUVABLE',
  'RESSOURCE_EN_CORBEILLE',
  'CLASSEMENT_CONFLIT_REESSAYER',
  'ETIQUETTE_INTROUVABLE',
  'ETIQUETTE_FUSION_APERCU_PERIME',
  'ETIQUETTE_FUSION_COLLISION_EN_CORBEILLE',
  'ETIQUETTE_FUSION_EQUIVALENCE_CONFLIT',
  'ETIQUETTE_EQUIVALENCE_CONFLIT',
  'LIST_VALUE_EXISTS',
  'REQUIRED_VALUE',
  'NOTEBOOK_QUOTA_REACHED',
  'INGEST_PLAFOND_ETIQUETTES_DEPASSE',
  'INGEST_PLAFOND_CATEGORIES_DEPASSE',
  'disk_full',
  'internal_error',
] as const;

/** `network_error` is created by the page when there is no response. */
export type CanonicalErrorCode = (typeof KEPT_CODES)[number] | 'network_error';

/**
 * Kept codes map to themselves, then come the aliases: '23505' is read as `conflit_unicite`. When
 * a key occurs twice the later entry wins, so a kept code that is also listed as an alias would
 * stop reaching the screens under its own name. `network_error` is no key here, because the page
 * creates it itself. The keys are typed `unknown` so that an unchecked value from a response body
 * can be looked up.
 */
const CANONICAL_CODES = new Map<unknown, CanonicalErrorCode>([
  ...KEPT_CODES.map((code) => [code, code] as const),
  ...codes_read_as('invalid_input', [
    '22023',
    '23514',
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
  ...codes_read_as('no_tenant', ['forbidden', '42501']),
  ...codes_read_as('auth_missing', ['auth_invalid', 'PGRST301']),
  ...codes_read_as('conflit_unicite', ['23505']),
  ...codes_read_as('not_found', ['P0002']),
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

/**
 * These are canonical codes, so an alias such as `env_missing` is covered only once it has been
 * read as `provider_unavailable`. Being listed does not settle the question alone: the tests
 * expect `service_busy` with `retryable: false` in its details not to be retryable, nor the
 * unknown `quota_atteint`, although that one is read as `internal_error`.
 */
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

/**
 * `satisfies` makes the compiler reject a key that is not a canonical code, while the map itself
 * accepts any string for lookup. A map also has no inherited names, so a code such as
 * 'constructor' finds nothing. Codes left out here, `lot_annule` for one, get the general refusal
 * of `invoke_error_message_key`.
 */
const MESSAGE_KEYS = new Map<string, TextKey>(
  Object.entries<TextKey>({
    service_busy: 'app.invoke_errors.service_busy',
    timeout: 'app.invoke_errors.service_busy',
    rate_limited: 'app.invoke_errors.service_busy',
    extraction_busy: 'app.invoke_errors.service_busy',
    extraction_transient: 'app.invoke_errors.service_busy',
    provider_unavailable: 'app.invoke_errors.service_busy',
    network_error: 'app.invoke_errors.network_default',
    internal_error: 'app.invoke_errors.server_failed',
    invalid_input: 'app.invoke_errors.invalid_request',
    payload_too_large: 'app.invoke_errors.payload_too_large',
    not_found: 'app.invoke_errors.not_found_generic',
    no_tenant: 'app.invoke_errors.forbidden_generic',
    auth_missing: 'app.invoke_errors.session_expired',
    auth_malformed: 'app.invoke_errors.session_expired',
    conflit_unicite: 'app.invoke_errors.conflict_generic',
    content_conflict: 'app.invoke_errors.conflict_generic',
  } satisfies Partial<Record<CanonicalErrorCode, TextKey>>),
);

/** What a failed call was about; refusals of a document name it. */
export type ErrorContext = 'generic' | 'document';

/**
 * The fields `generic` and `document` must be named exactly like the values of `ErrorContext`,
 * because `status_message_key` uses the context as the property name.
 */
type StatusMeaning = { code: CanonicalErrorCode; generic: TextKey; document: TextKey };

/**
 * The sentences belong to the status and can differ from those of `MESSAGE_KEYS` for the same
 * code: 502 and 503 both mean `provider_unavailable`, yet each has its own text here, and the code
 * alone would give `service_busy`.
 */
const STATUS_MEANINGS: Partial<Record<number, StatusMeaning>> = {
  400: {
    code: 'invalid_input',
    generic: 'app.invoke_errors.invalid_request',
    document: 'app.invoke_errors.invalid_request_document',
  },
  401: {
    code: 'auth_missing',
    generic: 'app.invoke_errors.session_expired',
    document: 'app.invoke_errors.session_expired',
  },
  403: {
    code: 'no_tenant',
    generic: 'app.invoke_errors.forbidden_generic',
    document: 'app.invoke_errors.forbidden_document',
  },
  404: {
    code: 'not_found',
    generic: 'app.invoke_errors.not_found_generic',
    document: 'app.invoke_errors.not_found_document',
  },
  409: {
    code: 'content_conflict',
    generic: 'app.invoke_errors.conflict_generic',
    document: 'app.invoke_errors.conflict_document',
  },
  413: {
    code: 'payload_too_large',
    generic: 'app.invoke_errors.payload_too_large',
    document: 'app.invoke_errors.payload_too_large',
  },
  415: {
    code: 'invalid_input',
    generic: 'app.invoke_errors.invalid_request',
    document: 'app.invoke_errors.invalid_request_document',
  },
  422: {
    code: 'restore_empty',
    generic: 'app.invoke_errors.unprocessable_generic',
    document: 'app.invoke_errors.unprocessable_document',
  },
  502: {
    code: 'provider_unavailable',
    generic: 'app.invoke_errors.provider_unavailable',
    document: 'app.invoke_errors.provider_unavailable',
  },
  503: {
    code: 'provider_unavailable',
    generic: 'app.invoke_errors.extraction_busy',
    document: 'app.invoke_errors.extraction_busy',
  },
};
/**
 * Stands in for a status without an entry, such as 500 or 504.
 */
const OTHER_STATUS: StatusMeaning = {
  code: 'internal_error',
  generic: 'app.invoke_errors.server_failed',
  document: 'app.invoke_errors.server_failed',
};

/** The client library's message for every non-2xx response. */
export const NON_2XX_GENERIC_MESSAGE = 'Edge Function returned a non-2xx status code';

/** Patterns of technical messages: code prefixes, status lines, database errors. */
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
  /^Input validation failed$/,
];

/**
 * One matching pattern is enough, and an empty text matches none. 'write_failed: x' is technical,
 * but 'note: à relire' is not, since a lowercase prefix needs an underscore.
 */
export function is_technical_message(text: string): boolean {
  // The patterns are shared between calls and must stay without the `g` and `y` flags: `test`
  // would then remember its last position and could miss a match on the next call.
  return TECHNICAL_MESSAGE_PATTERNS.some((pattern) => pattern.test(text));
}

/** Maps a back-end code to one that screens handle. */
export function canonical_error_code(code: unknown): CanonicalErrorCode {
  // Keys are compared without conversion: the string '42501' gives `no_tenant`, the number 42501
  // gives `internal_error`, and so does undefined.
  return CANONICAL_CODES.get(code) ?? 'internal_error';
}

/** The catalog key of the message that a code has by default. */
export function invoke_error_message_key(code: string): TextKey {
  return MESSAGE_KEYS.get(code) ?? 'app.invoke_errors.server_refused';
}

/** The message key for an HTTP status whose response had no message. */
export function status_message_key(status: number, text: string, context: ErrorContext): TextKey | undefined {
  // Only the library's exact generic sentence is replaced. For 403 in a document context it gives
  // `forbidden_document`; a text such as 'HTTP 500' gives undefined, and the caller decides what
  // to show.
  return text === NON_2XX_GENERIC_MESSAGE ? status_meaning(status)[context] : undefined;
}

/**
 * For answers whose body named no usable code: 415 gives `invalid_input`, 504 gives
 * `internal_error`.
 */
export function status_error_code(status: number): CanonicalErrorCode {
  return status_meaning(status).code;
}

function status_meaning(status: number): StatusMeaning {
  return STATUS_MEANINGS[status] ?? OTHER_STATUS;
}

/**
 * Must remain a function declaration: `CANONICAL_CODES` calls it while the module loads, before
 * this line is reached, which works only because declarations are hoisted.
 */
function codes_read_as(canonical: CanonicalErrorCode, codes: string[]): [string, CanonicalErrorCode][] {
  return codes.map((code) => [code, canonical]);
}
