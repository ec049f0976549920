/*
 * Sets the shapes and bounds of the calls that read documents and their passages: chunks by id,
 * searches by date or by words, one document, the passage around a chunk, and paged listings. A
 * call pairs a path with a request schema, which holds the bounds and defaults, and a response
 * schema. The chunk shapes are derived from `SearchHit`, so a field changed there also changes the
 * chunk, document and assembly responses. The two listings that page through passages take a
 * cursor made of a document and a rank, and share one check that both halves come together.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { DateSearchRequest, FullTextSearchRequest, SearchHit } from './search.ts';

export const CHUNKS_PER_CALL_MAX = 20;
export const PASSAGE_CHUNKS_MAX = 100;
const PASSAGE_CHUNKS_DEFAULT = 24;
export const PASSAGE_COSINE_TAU_DEFAULT = 0.78;
export const PASSAGE_PATIENCE_MAX = 10;
export const PASSAGE_PATIENCE_DEFAULT = 3;
export const FONDS_PAGE_MAX = 200;
const FONDS_PAGE_DEFAULT = 100;
/**
 * Bounds both the `limit` of the documents projection and the rows of any collection response. It
 * has to stay at least as large as `FONDS_PAGE_MAX`, or a full page of passages would fail the
 * response schema.
 */
export const RAG_DOCUMENTS_WINDOW = 1000;

/**
 * The chunk responses leave out the title that a search hit carries. For a single document it
 * stands once, on the `DocumentCard`.
 */
const UntitledHit = SearchHit.omit({ title: true });

export const ChunksRequest = closed(() => ({ chunk_ids: z.array(UUID).min(1).max(CHUNKS_PER_CALL_MAX) }));
export type ChunksRequest = z.infer<typeof ChunksRequest>;

/**
 * Fewer hits than ids pass, even none, so a caller should match them by `chunk_id` and not by
 * position.
 */
export const ChunksResponse = z.array(UntitledHit).max(CHUNKS_PER_CALL_MAX);
export type ChunksResponse = z.infer<typeof ChunksResponse>;

export const CHUNKS_CALL = define_call({
  path: 'documents-read/chunks',
  request: ChunksRequest,
  response: ChunksResponse,
});

export const DocumentCard = stripping(() => ({
  document_id: UUID,
  title: z.string(),
  summary: z.string().nullable(),
  validity_date: z.string().nullable(),
  status: z.string(),
  ingestion_origin: z.enum(['app', 'mcp']).optional(),
  created_at: z.string(),
  updated_at: z.string(),
  processed_at: z.string().nullable(),
}));
export type DocumentCard = z.infer<typeof DocumentCard>;

export const DATE_SEARCH_CALL = define_call({
  path: 'documents-read/dates',
  request: DateSearchRequest,
  response: z.array(DocumentCard),
});

/** A document with its best passage, if one contains the words. */
export const FullTextHit = stripping(() => ({
  ...DocumentCard.shape,
  chunk_id: z.string().nullable(),
  excerpt: z.string().nullable(),
}));

export const FULL_TEXT_SEARCH_CALL = define_call({
  path: 'documents-read/fts',
  request: FullTextSearchRequest,
  response: z.array(FullTextHit),
});

export const DocumentGetRequest = closed(() => ({ document_id: UUID, include_chunks: z.boolean().default(true) }));
/**
 * Inferred from the parsed value: `include_chunks` is a plain boolean here, although a sender may
 * leave it out and get true.
 */
export type DocumentGetRequest = z.infer<typeof DocumentGetRequest>;

/**
 * `chunks` is required even when `document` is null, so readers needn't test for its absence.
 */
export const DocumentGetResponse = stripping(() => ({
  document: DocumentCard.nullable(),
  chunks: z.array(UntitledHit),
}));
export type DocumentGetResponse = z.infer<typeof DocumentGetResponse>;

export const DOCUMENT_GET_CALL = define_call({
  path: 'documents-read/document',
  request: DocumentGetRequest,
  response: DocumentGetResponse,
});

/** Asks for the coherent passage around one chunk. */
export const PassageAssemblyRequest = closed(() => ({
  pivot_chunk_id: UUID,
  include_subsections: z.boolean().default(false),
  max_chunks: z.int().min(1).max(PASSAGE_CHUNKS_MAX).default(PASSAGE_CHUNKS_DEFAULT),
  /** Minimum cosine similarity to the pivot chunk. */
  cosine_tau: z.number().min(0).max(1).default(PASSAGE_COSINE_TAU_DEFAULT),
  patience: z.int().min(1).max(PASSAGE_PATIENCE_MAX).default(PASSAGE_PATIENCE_DEFAULT),
}));
export type PassageAssemblyRequest = z.infer<typeof PassageAssemblyRequest>;

/**
 * Both search scores are dropped, since these chunks are picked around a pivot and not by a query.
 * `cosine_to_pivot` takes their place and may be null, so it can't be used for sorting without a
 * fallback.
 */
export const AssembledChunk = UntitledHit.omit({ score: true, rrf_score: true }).extend({
  /** How the passage was delimited: by the document's outline alone, or widened by similarity. */
  coverage_mode: z.enum(['plan_strict', 'cosine_expanded', 'degraded']),
  /** The assembly stopped at `max_chunks`. */
  capped: z.boolean(),
  is_pivot: z.boolean(),
  cosine_to_pivot: z.number().nullable(),
});
export type AssembledChunk = z.infer<typeof AssembledChunk>;

export const PASSAGE_ASSEMBLY_CALL = define_call({
  path: 'documents-read/passage',
  request: PassageAssemblyRequest,
  response: z.array(AssembledChunk),
});

/**
 * Fields may be absent or null, so that one check serves both the nullish cursor of
 * `FondsPageRequest` and the nullable one of `RagCollectionRequest`.
 */
type Cursor = { apres_document?: string | null; apres_rang?: number | null };

/**
 * The loose `== null` matches null and undefined alike but not 0, so rank 0 counts as given. A
 * document with rank 0 compares false with false and passes; a document without a rank compares
 * false with true and is refused; two nulls pass as the first page.
 */
function is_whole_cursor({ apres_document, apres_rang }: Cursor): boolean {
  return (apres_document == null) === (apres_rang == null);
}

/** A page of every passage of the firm; without a cursor, the first one. */
export const FondsPageRequest = with_rules(
  closed(() => ({
    apres_document: UUID.nullish(),
    apres_rang: COUNT.nullish(),
    limite: z.int().min(1).max(FONDS_PAGE_MAX).default(FONDS_PAGE_DEFAULT),
  })),
  [
    {
      holds: is_whole_cursor,
      message:
        'Curseur incomplet : `apres_document` et `apres_rang` vont ensemble (ou aucun des deux, pour la première page).',
    },
  ],
);
export type FondsPageRequest = z.infer<typeof FondsPageRequest>;

export const FondsPassage = stripping(() => ({
  chunk_id: UUID,
  document_id: UUID,
  titre: z.string(),
  rang: z.int(),
  page: z.int().nullable(),
  chemin: z.array(z.string()),
  longueur: z.int(),
  jetons: z.int().nullable(),
  extrait: z.string(),
  version_embedding: z.string().nullable(),
  date_validite: z.string().nullable(),
  cree_le: z.string(),
}));
export type FondsPassage = z.infer<typeof FondsPassage>;

/**
 * The next cursor names its halves `document_id` and `rang`, while the request expects
 * `apres_document` and `apres_rang`, so a caller must rename them before asking for the following
 * page.
 */
export const FondsPage = stripping(() => ({
  passages: z.array(FondsPassage),
  suite: z.boolean(),
  /** Where the next page starts; null at the end. */
  curseur_suivant: stripping({ document_id: UUID, rang: z.int() }).nullable(),
  limite: z.int(),
}));
export type FondsPage = z.infer<typeof FondsPage>;

export const FONDS_PAGE_CALL = define_call({
  path: 'documents-read/fonds',
  request: FondsPageRequest,
  response: FondsPage,
});

/** The state of the vectorised library, its documents, or its passages. */
export const RagCollectionRequest = z.discriminatedUnion('projection', [
  closed(() => ({ projection: z.literal('state') })),
  closed(() => ({
    projection: z.literal('documents'),
    offset: COUNT.max(1_000_000),
    limit: z.int().min(1).max(RAG_DOCUMENTS_WINDOW),
  })),
  with_rules(
    closed(() => ({
      projection: z.literal('fonds_page'),
      apres_document: UUID.nullable(),
      apres_rang: COUNT.nullable(),
      limit: z.int().min(1).max(FONDS_PAGE_MAX),
    })),
    [{ holds: is_whole_cursor }],
  ),
]);
export type RagCollectionRequest = z.infer<typeof RagCollectionRequest>;

/** One record for the state, else rows. */
export const RagCollectionResponse = z.union([open(() => ({})), z.array(open(() => ({}))).max(RAG_DOCUMENTS_WINDOW)]);
export type RagCollectionResponse = z.infer<typeof RagCollectionResponse>;

/**
 * The response type doesn't depend on the projection that was asked for, so the caller has to tell
 * the single record from the rows itself.
 */
export const RAG_COLLECTION_CALL = define_call({
  path: 'documents-read/rag-collection-read',
  request: RagCollectionRequest,
  response: RagCollectionResponse,
});

/**
 * Unlike `limite` in `FondsPageRequest`, this `limit` has no default and must be sent.
 */
export const RagDocumentPassagesRequest = closed(() => ({ document_id: UUID, limit: z.int().min(1).max(100) }));
export type RagDocumentPassagesRequest = z.infer<typeof RagDocumentPassagesRequest>;

export const RagDocumentPassagesResponse = closed(() => ({
  passages: z.array(open({})).max(100),
  served: z.boolean(),
}));
export type RagDocumentPassagesResponse = z.infer<typeof RagDocumentPassagesResponse>;

export const RAG_DOCUMENT_PASSAGES_CALL = define_call({
  path: 'documents-read/rag-document-passages',
  request: RagDocumentPassagesRequest,
  response: RagDocumentPassagesResponse,
});
