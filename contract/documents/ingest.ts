import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { listed_name, text, trimmed_text } from '#contract/kit/text-limits.ts';
import {
  CLASSIFICATION_HARD_CAPS,
  ENTERED_DATE,
  RELATION_DIRECTION,
  TRIMMED_TYPE_CODE,
  UUID,
} from '#contract/kit/text-patterns.ts';
import { SOURCE_ROUTES } from '#renderer/manifest/registries/source-routes.ts';
import { DEPOSIT_CATEGORY_MAX, DOCUMENT_TAGS, DOCUMENT_TEXT, DOCUMENT_TITLE } from './document-fields.ts';

export const FILE_BASE64_MAX = 34_000_000;
export const RELATIONS_PER_DOCUMENT_MAX = 20;
export const DOUBLON_ACQUITTE_MAX = 5;
export const LOT_LABEL_MAX = 120;

/** Includes known but unsupported types, which the back end refuses with "source_not_routed". */
export const INGEST_MEDIA_TYPES: readonly string[] = [
  ...new Set(SOURCE_ROUTES.flatMap(({ media_types }) => media_types)),
];

/** Callers recognise this refusal by the message of its issue, and show it as it is. */
export const CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE =
  "INGEST_CATEGORIES_SECONDAIRES_ABANDONNEES : les catégories secondaires n'existent plus (décision du 2026-10-04) — le classement d'un document est la seule liste `categories_primary` (« Catégories », soumises au plafond du cabinet). Retirer `categories_secondary` de l'envoi.";

const ONE_SOURCE_MESSAGE =
  'Fournir EXACTEMENT une source : `content_markdown` (texte) OU `file_base64`+`file_mime` (type MIME déclaré).';

/** A relation between the deposited document and an entity that the firm already has. */
export const IngestRelation = closed(() => ({
  type_code: TRIMMED_TYPE_CODE,
  target_noeud_id: UUID,
  sens: RELATION_DIRECTION.optional(),
}));
export type IngestRelation = z.infer<typeof IngestRelation>;

/** Acknowledges that the user has seen and dismissed the documents of a duplicate verdict. */
export const DuplicateAcknowledgement = closed(() => ({
  documents_ecartes: z.array(UUID).min(1).max(DOUBLON_ACQUITTE_MAX),
}));
export type DuplicateAcknowledgement = z.infer<typeof DuplicateAcknowledgement>;

/** The import batch that a deposit belongs to. Its id is chosen by the client. */
export const ImportLotDeclaration = closed(() => ({
  id: UUID,
  libelle: trimmed_text(1, LOT_LABEL_MAX).optional(),
  /** How many files were announced. */
  taille_annoncee: z.int().min(1).max(100_000).optional(),
}));
export type ImportLotDeclaration = z.infer<typeof ImportLotDeclaration>;

export const IngestDocumentRequest = with_rules(
  closed(
    () => ({
      title: DOCUMENT_TITLE,
      content_markdown: DOCUMENT_TEXT.optional(),
      file_base64: text({ min: 1, max: FILE_BASE64_MAX }).optional(),
      file_mime: z.enum(INGEST_MEDIA_TYPES).optional(),
      /** The matter in which the document is filed. */
      dossier_id: UUID.optional(),
      tags: DOCUMENT_TAGS.default([]),
      document_date: ENTERED_DATE.optional(),
      /** Ignored: a date is always detected when none is given. */
      detect_date: z.boolean().default(false),
      /** Labels, not codes. */
      categories_primary: z
        .array(listed_name(DEPOSIT_CATEGORY_MAX))
        .max(CLASSIFICATION_HARD_CAPS.categories)
        .default([]),
      relations: z.array(IngestRelation).max(RELATIONS_PER_DOCUMENT_MAX).default([]),
      doublon_acquitte: DuplicateAcknowledgement.optional(),
      lot: ImportLotDeclaration.optional(),
    }),
    { categories_secondary: CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE },
  ),
  [{ holds: has_one_source, message: ONE_SOURCE_MESSAGE }],
);
export type IngestDocumentRequest = z.infer<typeof IngestDocumentRequest>;

type Source = { content_markdown?: string; file_base64?: string; file_mime?: string };

function has_one_source({ content_markdown, file_base64, file_mime }: Source): boolean {
  const has_file = file_base64 !== undefined;
  return has_file !== (content_markdown !== undefined) && has_file === (file_mime !== undefined);
}

/** The row reserved for an upload, which a deposit then fills. */
export const IngestReservationRef = closed(() => ({ reservation: closed({ document_id: UUID }) }));
export type IngestReservationRef = z.infer<typeof IngestReservationRef>;

/** A deposit as the back end receives it: the page adds the reservation after validating the request. */
export const ReservedIngestRequest = IngestDocumentRequest.extend(IngestReservationRef.partial().shape);
export type ReservedIngestRequest = z.infer<typeof ReservedIngestRequest>;

export const DocumentStatus = z.enum(['pending', 'processing', 'processed', 'failed', 'degraded']);
export type DocumentStatus = z.infer<typeof DocumentStatus>;

export const RefusedRelation = stripping(() => ({
  type_code: z.string(),
  target_noeud_id: UUID,
  sens: RELATION_DIRECTION.optional(),
  motif: z.string(),
}));
export type RefusedRelation = z.infer<typeof RefusedRelation>;

export const IngestDocumentResult = stripping(() => ({
  document_id: UUID,
  run_id: UUID,
  valeurs_conservees_sans_approbation: COUNT.default(0),
  relations_posees: COUNT.default(0),
  relations_refusees: z.array(RefusedRelation).max(RELATIONS_PER_DOCUMENT_MAX).default([]),
  chunks_count: COUNT,
  embeddings_count: COUNT,
  was_duplicate: z.boolean().default(false),
  structure_indeterminee: z.boolean().default(false),
  status: DocumentStatus.default('pending'),
  queued: z.boolean().default(false),
}));
export type IngestDocumentResult = z.infer<typeof IngestDocumentResult>;

export const INGEST_DOCUMENT_CALL = define_call({
  path: 'ingest-document',
  request: ReservedIngestRequest,
  response: IngestDocumentResult,
});
