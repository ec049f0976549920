import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { SHA256_HEX } from './comparison-and-duplicates.ts';
import { DOCUMENT_TITLE } from './document-fields.ts';
import { DUPLICATE_VERDICTS } from './duplicate-verdict.ts';
import { DOUBLON_ACQUITTE_MAX, ImportLotDeclaration } from './ingest.ts';

const UPLOADS_PER_CALL_MAX = 200;

/** The codes that every back end knows, a hosted one too. */
const COMMON_FAILURE_CODES = [
  'ENVOI_RESEAU',
  'ENVOI_DELAI',
  'ENVOI_REPONSE_ILLISIBLE',
  'ENVOI_REFUSE_TAILLE',
  'ENVOI_REFUSE_FORMAT',
  'ENVOI_NON_ABOUTI',
  'ENVOI_EXTRACTION',
  'ENVOI_SERVICE',
  'ENVOI_CLASSIFICATION',
  'ENVOI_LOT_ANNULE',
  'DOUBLON_A_CONFIRMER',
] as const;

/** Why a reserved upload did not become a document. */
export const UPLOAD_FAILURE_CODES = [
  ...COMMON_FAILURE_CODES,
  // The file arrived, but its text can't be read: sending it again would change nothing.
  'FICHIER_PROTEGE',
  'FICHIER_IMAGES',
  'FICHIER_ENDOMMAGE',
  'FICHIER_VIDE',
  'FICHIER_TROP_ANCIEN',
  'FICHIER_IMBRIQUE',
  'FICHIER_AUTRE_TYPE',
  'FICHIER_TROP_LONG',
  'FICHIER_ENCODAGE',
  'FICHIER_NOM_COURT',
  // The file is good, but the server could not take or read it. Trying again later may help.
  'DISQUE_PLEIN',
  'STOCKAGE_EN_ECHEC',
  'SERVEUR_OCCUPE',
  /** The user doesn't want the file after all: its row is removed, unless somebody has worked on it. */
  'ENVOI_ECARTE',
] as const;
export type UploadFailureCode = (typeof UPLOAD_FAILURE_CODES)[number];

/** For each fault that the text extraction finds in a file, the code that is kept. */
const UNREADABLE_FILE_CODES = new Map<unknown, UploadFailureCode>([
  ['locked', 'FICHIER_PROTEGE'],
  ['scanned', 'FICHIER_IMAGES'],
  ['damaged', 'FICHIER_ENDOMMAGE'],
  ['empty', 'FICHIER_VIDE'],
  ['too_old', 'FICHIER_TROP_ANCIEN'],
  ['embedded', 'FICHIER_IMBRIQUE'],
  ['mislabelled', 'FICHIER_AUTRE_TYPE'],
  ['too_heavy', 'ENVOI_REFUSE_TAILLE'],
  ['too_long', 'FICHIER_TROP_LONG'],
  ['inflating', 'FICHIER_TROP_LONG'],
  ['too_slow', 'FICHIER_TROP_LONG'],
]);

/** Undefined unless `details` are those of a refusal for an unreadable file. */
export function unreadable_file_code(details: unknown): UploadFailureCode | undefined {
  return UNREADABLE_FILE_CODES.get(Object(details).fault);
}

const SERVER_FAILURE_CODES = new Map<string, UploadFailureCode>([
  ['disk_full', 'DISQUE_PLEIN'],
  ['extraction_busy', 'SERVEUR_OCCUPE'],
  ['service_busy', 'SERVEUR_OCCUPE'],
  ['rate_limited', 'SERVEUR_OCCUPE'],
]);

/** The `fault` in the details of a refusal by the firm's own file store. */
export const STORE_FAULT = 'store';

/** The code that is kept when it was the server that failed. Undefined for other refusals. */
export const server_failure_code = ({ code, details }: { code: string; details?: unknown }) =>
  Object(details).fault === STORE_FAULT ? 'STOCKAGE_EN_ECHEC' : SERVER_FAILURE_CODES.get(code);

/** The nearest code that every back end knows. */
export function common_failure_code(code: UploadFailureCode): UploadFailureCode {
  if (code === 'ENVOI_ECARTE') return 'ENVOI_NON_ABOUTI';
  const is_common = COMMON_FAILURE_CODES.some((common) => common === code);
  return is_common ? code : code.startsWith('FICHIER_') ? 'ENVOI_EXTRACTION' : 'ENVOI_SERVICE';
}

/** Creates one document row for each file before the uploads start. */
export const UploadReservationRequest = closed(() => ({
  reserve_uploads: z.literal(true),
  items: z
    .array(
      closed({
        title: DOCUMENT_TITLE,
        size_bytes: COUNT,
        file_mime: trimmed_text(1, 255),
        /** Tells the file from others of the same name and length, such as statements made from one template. */
        hash: SHA256_HEX.optional(),
        /** The client's key of the file. */
        cle: UUID,
      }),
    )
    .min(1)
    .max(UPLOADS_PER_CALL_MAX),
  lot: ImportLotDeclaration,
}));
export type UploadReservationRequest = z.infer<typeof UploadReservationRequest>;

/** One id for each item, in the order of the request. */
export const UploadReservationResponse = closed(() => ({
  document_ids: z.array(UUID).min(1).max(UPLOADS_PER_CALL_MAX),
}));
export type UploadReservationResponse = z.infer<typeof UploadReservationResponse>;

export const UPLOAD_RESERVATION_CALL = define_call({
  path: 'ingest-document',
  request: UploadReservationRequest,
  response: UploadReservationResponse,
});

export const UploadReport = z.discriminatedUnion('etat', [
  /** Still in progress: keeps the reservation. */
  closed(() => ({ document_id: UUID, etat: z.literal('vivant') })),
  closed(() => ({
    document_id: UUID,
    etat: z.literal('echec'),
    code: z.enum(UPLOAD_FAILURE_CODES),
    doublon: closed({
      verdict: z.enum(DUPLICATE_VERDICTS).exclude(['aucun']),
      documents: z.array(UUID).min(1).max(DOUBLON_ACQUITTE_MAX),
    }).optional(),
  })),
]);
export type UploadReport = z.infer<typeof UploadReport>;

export const UploadReportRequest = closed(() => ({
  report_uploads: z.literal(true),
  items: z.array(UploadReport).min(1).max(UPLOADS_PER_CALL_MAX),
}));
export type UploadReportRequest = z.infer<typeof UploadReportRequest>;

export const UploadReportResponse = closed(() => ({ reported: COUNT.max(UPLOADS_PER_CALL_MAX) }));
export type UploadReportResponse = z.infer<typeof UploadReportResponse>;

export const UPLOAD_REPORT_CALL = define_call({
  path: 'ingest-document',
  request: UploadReportRequest,
  response: UploadReportResponse,
});
