/*
 * Sets out what is sent and received for documents that are already stored: a new version of the
 * text, another run of the processing or of the date detection, trash, restore and purge, and the
 * import batches. Each operation ties a request schema to a result schema through `define_call`.
 * Several operations share a path. On `ingest-document` the fields of the body differ, such as a
 * literal `reprocess` or `redetect_date`, while on `document-lifecycle` a `body_action` goes with
 * the call. Batches are read page by page, the cursor of one answer serving as `avant` in the next
 * request.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { ENTERED_DATE, ISO_TIMESTAMP, UUID } from '#contract/kit/text-patterns.ts';
import { DOCUMENT_TAGS, DOCUMENT_TEXT, DOCUMENT_TITLE, PIPELINE_STAGE } from './document-fields.ts';
import { IngestDocumentResult } from './ingest.ts';

/**
 * An upper bound that is checked, not applied: a request for 201 batches is refused rather than
 * cut down to 200.
 */
export const LOTS_PAGE_MAX = 200;
export const LOTS_PAGE_DEFAULT = 50;

/** A new version of a document's text. */
export const DocumentRepublishRequest = closed(() => ({
  document_id: UUID,
  content_markdown: DOCUMENT_TEXT,
  title: DOCUMENT_TITLE.optional(),
  tags: DOCUMENT_TAGS.optional(),
  dossier_id: UUID.optional(),
  document_date: ENTERED_DATE.optional(),
}));
export type DocumentRepublishRequest = z.infer<typeof DocumentRepublishRequest>;

/**
 * Extends the result of an ingestion, so both can be read by the same code. An answer without
 * `no_change` is read as false, that is, as a text that was processed.
 */
export const DocumentRepublishResult = IngestDocumentResult.extend({
  /** The text was the current one, so nothing was processed again. */
  no_change: z.boolean().default(false),
});
export type DocumentRepublishResult = z.infer<typeof DocumentRepublishResult>;

export const DOCUMENT_REPUBLISH_CALL = define_call({
  path: 'ingest-document',
  request: DocumentRepublishRequest,
  response: DocumentRepublishResult,
  replaces: true,
});

/** Processes the whole document again. */
export const DocumentReprocessRequest = closed(() => ({ document_id: UUID, reprocess: z.literal(true) }));
export type DocumentReprocessRequest = z.infer<typeof DocumentReprocessRequest>;

export const DocumentReprocessResult = stripping(() => ({
  document_id: UUID,
  run_id: UUID,
  status: z.string(),
  queued: z.boolean(),
}));
export type DocumentReprocessResult = z.infer<typeof DocumentReprocessResult>;

/**
 * Shares its path and the `reprocess` marker with the call that starts from a stage. The bodies
 * can't be confused: `{ document_id, reprocess: true }` has no selector, which the other request
 * requires, and a selector is an unknown key for this one.
 */
export const DOCUMENT_REPROCESS_CALL = define_call({
  path: 'ingest-document',
  request: DocumentReprocessRequest,
  response: DocumentReprocessResult,
});

/** Processes the document again from a stage, or one declared process. */
export const DocumentReprocessFromRequest = with_rules(
  closed(() => ({
    document_id: UUID,
    reprocess: z.literal(true),
    from_stage: PIPELINE_STAGE.optional(),
    process_id: text({ min: 1, max: 100 }).optional(),
  })),
  [
    { holds: ({ from_stage, process_id }) => !from_stage || !process_id, message: 'RELANCE_SELECTEURS_EXCLUSIFS' },
    { holds: ({ from_stage, process_id }) => Boolean(from_stage || process_id), message: 'PROCESSUS_NON_DECLARE' },
  ],
);
/**
 * The two rules exist only when a value is parsed, because in this type both selectors are plain
 * optional fields. A stage alone or a process alone passes. Both together give
 * `RELANCE_SELECTEURS_EXCLUSIFS`, and neither gives `PROCESSUS_NON_DECLARE`.
 */
export type DocumentReprocessFromRequest = z.infer<typeof DocumentReprocessFromRequest>;

/**
 * Adds to the plain result what was selected and what it led to. An answer with an empty
 * `stages_invalidated` doesn't parse, since at least one stage is required.
 */
export const DocumentReprocessFromResult = DocumentReprocessResult.extend({
  from_stage: PIPELINE_STAGE.optional(),
  process_id: z.string().optional(),
  /** The stages that are recomputed. */
  stages_invalidated: z.array(PIPELINE_STAGE).min(1),
});
export type DocumentReprocessFromResult = z.infer<typeof DocumentReprocessFromResult>;

export const DOCUMENT_REPROCESS_FROM_CALL = define_call({
  path: 'ingest-document',
  request: DocumentReprocessFromRequest,
  response: DocumentReprocessFromResult,
});

export const DateRedetectRequest = closed(() => ({
  document_id: UUID,
  redetect_date: z.literal(true),
  /** Whether a date entered by a person may be replaced. */
  ecraser_date_saisie: z.boolean().default(false),
}));
/**
 * The type describes the request after parsing, so `ecraser_date_saisie` is required here although
 * a sender may leave it out. Left out, it becomes false, and a date entered by a person is kept.
 */
export type DateRedetectRequest = z.infer<typeof DateRedetectRequest>;

/**
 * The three nullable fields must be present even when there is nothing to tell: null is accepted,
 * a missing key is not. The dates are plain strings, so their format isn't checked here.
 */
export const DateRedetectResult = closed(() => ({
  document_id: UUID,
  /** The detected date was written. */
  applique: z.boolean(),
  date_detectee: z.string().nullable(),
  date_precedente: z.string().nullable(),
  source_precedente: z.enum(['user', 'llm']).nullable(),
  /** It replaced an existing date. */
  ecrasement: z.boolean(),
  motif: z.enum(['applique', 'aucune_date_detectee', 'date_implausible']),
}));
export type DateRedetectResult = z.infer<typeof DateRedetectResult>;

export const DATE_REDETECT_CALL = define_call({
  path: 'ingest-document',
  request: DateRedetectRequest,
  response: DateRedetectResult,
});

/** Moves a document to the trash, restores it or purges it, as the action sent with it says. */
export const DocumentLifecycleRequest = closed(() => ({ document_id: UUID }));
export type DocumentLifecycleRequest = z.infer<typeof DocumentLifecycleRequest>;

/** A purge with a reason must include the confirmation issued by the back end. */
export const DocumentPurgeRequest = with_rules(
  closed(() => ({
    document_id: UUID,
    confirmation: UUID.optional(),
    motif: trimmed_text(10, 500).optional(),
  })),
  [
    {
      // Compares two absences, so the fields come together or not at all. With neither, true
      // equals true and the purge passes; with a reason alone, true differs from false and it is
      // refused.
      holds: ({ confirmation, motif }) => (confirmation === undefined) === (motif === undefined),
      message: 'MOTIF_ET_CONFIRMATION_REQUIS',
    },
  ],
);
export type DocumentPurgeRequest = z.infer<typeof DocumentPurgeRequest>;

/**
 * A missing `deleted` is read as true, but an explicit false parses too and stays false.
 */
export const DocumentDeleteResult = stripping(() => ({
  document_id: UUID,
  deleted_at: z.string(),
  deleted: z.boolean().default(true),
}));
export type DocumentDeleteResult = z.infer<typeof DocumentDeleteResult>;

export const DOCUMENT_DELETE_CALL = define_call({
  path: 'document-lifecycle',
  body_action: 'delete',
  request: DocumentLifecycleRequest,
  response: DocumentDeleteResult,
});

export const DocumentRestoreResult = IngestDocumentResult.extend({ restored: z.boolean().default(true) });
export type DocumentRestoreResult = z.infer<typeof DocumentRestoreResult>;

/**
 * Sends the same body as the deletion, a lone `document_id`. Only `body_action` separates the two,
 * so a wrong value there would turn one into the other.
 */
export const DOCUMENT_RESTORE_CALL = define_call({
  path: 'document-lifecycle',
  body_action: 'restore',
  request: DocumentLifecycleRequest,
  response: DocumentRestoreResult,
});

export const DocumentPurgeResult = stripping(() => ({ document_id: UUID, purged: z.boolean().default(true) }));
export type DocumentPurgeResult = z.infer<typeof DocumentPurgeResult>;

/**
 * Has a request of its own because of the reason and its confirmation. A `document_id` alone still
 * fits it.
 */
export const DOCUMENT_PURGE_CALL = define_call({
  path: 'document-lifecycle',
  body_action: 'purge',
  request: DocumentPurgeRequest,
  response: DocumentPurgeResult,
});

export const LotsListRequest = closed(() => ({
  /** Only the batches opened before this instant. */
  avant: ISO_TIMESTAMP.optional(),
  limite: z.int().min(1).max(LOTS_PAGE_MAX).default(LOTS_PAGE_DEFAULT),
}));
/**
 * After parsing, `limite` is always set: left out it is 50, while 0, 2.5 and 201 are refused.
 */
export type LotsListRequest = z.infer<typeof LotsListRequest>;

/** An import batch. */
export const ImportLot = stripping(() => ({
  id: UUID,
  ouvert_le: z.string(),
  ouvert_par: UUID.nullable(),
  canal: z.enum(['app', 'mcp']),
  libelle: z.string().nullable(),
  taille_annoncee: z.int().nullable(),
  annule_le: z.string().nullable(),
  annule_par: UUID.nullable(),
  documents_total: COUNT,
  documents_actifs: COUNT,
}));
/**
 * Nullable doesn't mean optional: a batch without a label must still carry `libelle: null`, or the
 * page that holds it fails to parse.
 */
export type ImportLot = z.infer<typeof ImportLot>;

/**
 * The cursor is any string or null here, but `avant` takes an ISO timestamp or nothing. A null
 * cursor must therefore be left out of the next request, not passed on.
 */
export const LotsPage = stripping(() => ({
  lots: z.array(ImportLot),
  /** More batches follow; the next page is asked with the cursor as `avant`. */
  suite: z.boolean(),
  curseur_suivant: z.string().nullable(),
  limite: z.int(),
}));
export type LotsPage = z.infer<typeof LotsPage>;

export const LOTS_LIST_CALL = define_call({
  path: 'documents-read/lots',
  request: LotsListRequest,
  response: LotsPage,
});

export const LotCancelRequest = closed(() => ({ lot_id: UUID }));
export type LotCancelRequest = z.infer<typeof LotCancelRequest>;

export const LotCancelResult = stripping(() => ({
  lot_id: UUID,
  /** How many documents were moved to the trash. */
  documents: COUNT,
  annule_le: z.string(),
}));
export type LotCancelResult = z.infer<typeof LotCancelResult>;

export const LOT_CANCEL_CALL = define_call({
  path: 'document-lifecycle',
  body_action: 'annuler-lot',
  request: LotCancelRequest,
  response: LotCancelResult,
});

export const LotRestoreRequest = closed(() => ({ lot_id: UUID }));
export type LotRestoreRequest = z.infer<typeof LotRestoreRequest>;

/**
 * With 8 documents restored and 2 failures, the batch is not fully back, so `cloture` is false by
 * its definition. The schema itself doesn't compare the counts with the flag.
 */
export const LotRestoreResult = stripping(() => ({
  lot_id: UUID,
  restaures: COUNT,
  echecs: COUNT,
  documents_actifs: COUNT,
  /** Every document of the batch is back; after a partial restore it can be resumed. */
  cloture: z.boolean(),
}));
export type LotRestoreResult = z.infer<typeof LotRestoreResult>;

export const LOT_RESTORE_CALL = define_call({
  path: 'document-lifecycle',
  body_action: 'restaurer-lot',
  request: LotRestoreRequest,
  response: LotRestoreResult,
});
