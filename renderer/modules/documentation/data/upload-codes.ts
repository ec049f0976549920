import { server_failure_code, type UploadFailureCode, unreadable_file_code } from '#contract/documents/uploads.ts';
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';

/** The failures after which the same file may be sent again. A refused size or format is not among them. */
export const UPLOAD_INTERRUPTION_CODES: readonly string[] = [
  'ENVOI_RESEAU',
  'ENVOI_DELAI',
  'ENVOI_REPONSE_ILLISIBLE',
  'ENVOI_NON_ABOUTI',
  'ENVOI_EXTRACTION',
  'ENVOI_SERVICE',
  'ENVOI_CLASSIFICATION',
  'ENVOI_LOT_ANNULE',
  'DISQUE_PLEIN',
  'STOCKAGE_EN_ECHEC',
  'SERVEUR_OCCUPE',
] satisfies UploadFailureCode[];

const FAILURE_CODES = new Map<string, UploadFailureCode | null>([
  ['document_doublon', null],
  ['reservation_consommee', null],
  ['network_error', 'ENVOI_RESEAU'],
  ['timeout', 'ENVOI_DELAI'],
  ['payload_too_large', 'ENVOI_REFUSE_TAILLE'],
  ['invalid_input', 'ENVOI_REFUSE_FORMAT'],
  ['source_not_routed', 'ENVOI_REFUSE_FORMAT'],
  ['source_mismatch', 'ENVOI_REFUSE_FORMAT'],
  ['lot_annule', 'ENVOI_LOT_ANNULE'],
  // A category or matter that was chosen for it is gone, or there are too many: the file itself is good.
  ['not_found', 'ENVOI_CLASSIFICATION'],
  ['INGEST_PLAFOND_ETIQUETTES_DEPASSE', 'ENVOI_CLASSIFICATION'],
  ['INGEST_PLAFOND_CATEGORIES_DEPASSE', 'ENVOI_CLASSIFICATION'],
  ['PLAFOND_CLASSEMENT_DEPASSE', 'ENVOI_CLASSIFICATION'],
]);

/** The code to report for a failed send; null when the back end has already settled the reserved row. */
export function upload_failure_code(error: CapabilityErrorInfo): UploadFailureCode | null {
  const { code, message_ref, details, is_business_refusal } = error;
  if (code === 'internal_error' && message_ref?.cle === 'app.ingest.empty_response') return 'ENVOI_REPONSE_ILLISIBLE';
  const fault = unreadable_file_code(details) ?? server_failure_code(error);
  // Of these, the back end words only what is wrong with the choices made for the file.
  const known = fault ?? (is_business_refusal ? 'ENVOI_CLASSIFICATION' : FAILURE_CODES.get(code));
  return known === undefined ? 'ENVOI_SERVICE' : known;
}
