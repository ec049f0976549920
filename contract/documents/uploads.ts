import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { DOCUMENT_TITLE } from './document-fields.ts';
import { DUPLICATE_VERDICTS } from './duplicate-verdict.ts';
import { DOUBLON_ACQUITTE_MAX, ImportLotDeclaration } from './ingest.ts';

const UPLOADS_PER_CALL_MAX = 200;

/** Why a reserved upload did not become a document. */
export const UPLOAD_FAILURE_CODES = [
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
export type UploadFailureCode = (typeof UPLOAD_FAILURE_CODES)[number];

/** Creates one document row for each file before the uploads start. */
export const UploadReservationRequest = closed(() => ({
  reserve_uploads: z.literal(true),
  items: z
    .array(
      closed({
        title: DOCUMENT_TITLE,
        size_bytes: COUNT,
        file_mime: trimmed_text(1, 255),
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
