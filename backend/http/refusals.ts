import { randomUUID } from 'node:crypto';
import { SPACE_NEEDED_MB } from '../database/disk-space.ts';
import { DatabaseUnavailable } from '../database/engine.ts';
import { AccessError } from '../database/open.ts';

/** Refusal codes and their HTTP status. Add new codes here. */
export const REFUSAL_STATUS = {
  // The request itself
  invalid_json: 400,
  invalid_input: 400,
  payload_too_large: 413,
  auth_missing: 401,
  auth_malformed: 401,
  auth_invalid: 401,
  no_tenant: 403,
  forbidden: 403,
  not_found: 404,
  content_conflict: 409,
  conflit_unicite: 409,
  refus_metier: 422,
  // Worth retrying later
  timeout: 504,
  service_busy: 503,
  rate_limited: 429,
  extraction_busy: 503,
  extraction_transient: 503,
  provider_unavailable: 503,
  provider_blocked: 422,
  // Documents
  source_not_routed: 415,
  source_mismatch: 415,
  document_doublon: 409,
  lot_annule: 409,
  restore_empty: 422,
  reservation_consommee: 409,
  reservation_limit: 429,
  pdf_invalid: 422,
  pdf_no_text_layer: 422,
  pdf_too_large: 413,
  html_invalid: 422,
  html_too_large: 413,
  docx_invalid: 422,
  docx_too_large: 413,
  doc_invalid: 422,
  doc_too_large: 413,
  INGEST_PLAFOND_ETIQUETTES_DEPASSE: 422,
  INGEST_PLAFOND_CATEGORIES_DEPASSE: 422,
  // Processes
  PROCESSUS_NON_DECLARE: 422,
  // biome-ignore lint/style/useNamingConvention: callers compare the code with its accent.
  PROCESSUS_NON_RELANÇABLE: 422,
  RELANCE_ENFANT_DOCUMENT_NON_TRAITE: 422,
  RELANCE_SELECTEURS_EXCLUSIFS: 400,
  RELANCE_RUN_CONCURRENT: 409,
  RELANCE_MODELE_RESERVEE_MEMBRE: 403,
  RELANCE_ENVOI_REQUIS: 422,
  // Directory and relations
  attribut_non_applicable: 422,
  nature_inconnue: 422,
  nature_hors_perimetre: 422,
  doublon_signale: 409,
  hors_contrat: 422,
  cible_introuvable: 404,
  mode_invalide: 400,
  sans_type: 422,
  relation_arretee: 409,
  entite_en_corbeille: 409,
  dossier_sans_arete: 422,
  ontology_relation_type_invalid: 422,
  ontology_relation_type_unavailable: 422,
  // Vocabulary
  concept_label_pack_language: 422,
  concept_label_refused: 403,
  concept_label_revision_conflict: 409,
  concept_label_not_proposed: 409,
  concept_label_invalid_input: 400,
  concept_label_slot_rejected: 409,
  concept_label_variants_limit: 422,
  VOCABULAIRE_TABLE_INCONNUE: 404,
  VOCABULAIRE_VALEUR_INCONNUE: 404,
  VOCABULAIRE_VALEUR_SYSTEME: 403,
  VOCABULAIRE_VALEUR_EXISTE: 409,
  VOCABULAIRE_LISTE_PLEINE: 422,
  // Classification
  RETRAIT_RESERVE_AUX_PERSONNES: 403,
  PLAFOND_CLASSEMENT_DEPASSE: 422,
  CLASSEMENT_QUOTA_DEPASSE: 422,
  CLASSEMENT_ASSIGNATION_INTROUVABLE: 404,
  RESSOURCE_EN_CORBEILLE: 409,
  CLASSEMENT_CONFLIT_REESSAYER: 409,
  ETIQUETTE_INTROUVABLE: 404,
  ETIQUETTE_FUSION_APERCU_PERIME: 409,
  ETIQUETTE_FUSION_COLLISION_EN_CORBEILLE: 409,
  ETIQUETTE_FUSION_EQUIVALENCE_CONFLIT: 409,
  ETIQUETTE_EQUIVALENCE_CONFLIT: 409,
  // The firm's own tables
  LIST_VALUE_EXISTS: 409,
  REQUIRED_VALUE: 422,
  NOTEBOOK_QUOTA_REACHED: 422,
  // PostgreSQL codes, for callers that expect them
  '22023': 400,
  '23505': 409,
  '23514': 400,
  '42501': 403,
  P0002: 400,
  PGRST301: 401,
  // Failures of this server
  disk_full: 503,
  internal_error: 500,
} as const;

export type RefusalCode = keyof typeof REFUSAL_STATUS;

export class Refusal extends Error {
  readonly code: RefusalCode;
  readonly details: unknown;
  constructor(code: RefusalCode, message: string, details?: unknown) {
    super(message);
    this.code = code;
    this.details = details;
  }
  get status() {
    return REFUSAL_STATUS[this.code];
  }
}

/** `throw refuse('not_found', 'Ce document n’existe plus.')`: the message is shown to the user unchanged. */
export const refuse = (code: RefusalCode, message: string, details?: unknown) => new Refusal(code, message, details);

const disk_full = () =>
  refuse('disk_full', `Le disque est plein : il faut au moins ${SPACE_NEEDED_MB} Mo de libres pour enregistrer.`);
const unstorable = () =>
  refuse('invalid_input', 'Un texte de la demande contient un caractère qui ne s’enregistre pas.');
const impossible_date = () => refuse('invalid_input', 'Une date de la demande n’existe pas.');

/** Database and system errors that the caller can act on, by code. */
const SYSTEM_REFUSALS: Readonly<Record<string, () => Refusal>> = {
  23505: () => refuse('conflit_unicite', 'Cet élément existe déjà.'),
  23503: () => refuse('not_found', 'Un élément nommé dans la demande n’existe pas.'),
  // A NUL character, in text and in JSON
  22021: unstorable,
  '22P05': unstorable,
  // No date at all, a day such as 30 February or in the year 0, a time zone beyond 15 hours
  22007: impossible_date,
  22008: impossible_date,
  22009: impossible_date,
  // A read's audit log line conflicted with an update of the firm's row
  40001: () => refuse('service_busy', 'Le cabinet vient d’être modifié. Réessayez.'),
  // Disk full: for a table, for a file, or the embedded engine has turned read-only
  53100: disk_full,
  ENOSPC: disk_full,
  EDQUOT: disk_full,
  25006: disk_full,
};

const code_of = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '');

/** The refusal that an error is, or stands for; undefined for an unexpected one. */
export const known_refusal = (error: unknown): Refusal | undefined =>
  error instanceof Refusal ? error : SYSTEM_REFUSALS[code_of(error)]?.();

/**
 * Converts any error into the refusal sent to the caller. Database and internal messages are only logged, under an id.
 */
export function refusal_of(error: unknown, where: string): Refusal {
  if (error instanceof Refusal) return error;
  if (error instanceof AccessError) {
    return error.reason === 'no_firm'
      ? refuse('no_tenant', 'Votre compte n’est rattaché à aucun cabinet.')
      : refuse('auth_missing', 'Votre session est terminée. Reconnectez-vous.');
  }
  if (error instanceof DatabaseUnavailable) {
    console.error(`${where}: ${error.message}`);
    return refuse('service_busy', 'La base de données ne répond pas. Réessayez dans un instant.');
  }
  const known = known_refusal(error);
  // The caller only reads that it is so: whoever runs the server has to make room.
  if (known?.code === 'disk_full') console.error(`${where}: the disk is full (${Object(error).message})`);
  if (known) return known;

  const id = randomUUID();
  const text = error instanceof Error ? (error.stack ?? error.message) : String(error);
  console.error(`${where} (${id}) ${code_of(error)} ${text}`);
  return refuse('internal_error', `Le traitement a échoué côté serveur (correlation_id=${id}).`);
}
