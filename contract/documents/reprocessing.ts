/*
 * Describes three operations on a selection of documents: estimating the cost of reprocessing
 * them, launching it, and interrupting runs. All three calls go to the same path, and a flag that
 * must be literally true (`reprocess_estimate`, `reprocess_bulk` or `interrupt_runs`) tells them
 * apart. The two reprocessing requests list pairs of document and process, and
 * `reprocess_selection_check` adds the limits that an array length can't express. Answers are
 * given per document, with `status` choosing between the successful shape and a refusal with its
 * code, so one response can mix both; ids that weren't found are listed apart.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, type ValueRule, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { PROCESS_ID_TEXT, UUID } from '#contract/kit/text-patterns.ts';
import { PIPELINE_STAGE } from './document-fields.ts';

/** Callers split a larger selection into calls within these limits. */
export const ESTIMATE_DOCUMENTS_MAX = 1000;
/**
 * This can be reached before the document limit: at 64 processes each, 187 documents make 11,968
 * items, and a 188th would bring them to 12,032.
 */
export const ESTIMATE_ITEMS_MAX = 12_000;
export const BULK_DOCUMENTS_MAX = 100;
/**
 * The same ratio as for estimates, 12 items per document on average. At 64 processes each, 18
 * documents make 1152 items and a 19th no longer fits.
 */
export const BULK_ITEMS_MAX = 1200;
export const PROCESSES_PER_DOCUMENT_MAX = 64;

/**
 * The `as const` keeps the literal strings, so that the enum in `REFUSAL_PART` and the type below
 * both follow from this one list.
 */
export const REPROCESS_REFUSAL_CODES = [
  'DOCUMENT_IN_TRASH',
  'RUN_IN_PROGRESS',
  'DOCUMENT_NOT_PROCESSED',
  'PROCESS_NOT_DECLARED',
  'PROCESS_NOT_RELAUNCHABLE',
  'MODEL_PROCESS_MEMBER_ONLY',
  'ENQUEUE_FAILED',
  'TIME_BUDGET_EXCEEDED',
  'LAUNCH_TIMEOUT',
  'RELANCE_ENVOI_REQUIS',
] as const;
export type ReprocessRefusalCode = (typeof REPROCESS_REFUSAL_CODES)[number];

/**
 * Kept apart from the reprocessing codes, with which it shares only `TIME_BUDGET_EXCEEDED`.
 */
export const INTERRUPT_REFUSAL_CODES = [
  'DOCUMENT_IDENTITY_REQUIRED',
  'RUN_NOT_ACTIVE',
  'RUN_CHANGED',
  'FORBIDDEN',
  'TIME_BUDGET_EXCEEDED',
  'INTERRUPTION_TIMEOUT',
  'INTERRUPTION_FAILED',
] as const;
export type InterruptRefusalCode = (typeof INTERRUPT_REFUSAL_CODES)[number];

/** Why a cost is given or not. */
export const COST_STATUSES = [
  'priced',
  'no_model_call',
  'no_model',
  'not_in_grid',
  'volume_unknown',
  'keys_unknown',
  'plan_uncertain',
] as const;

export const ReprocessItem = closed(() => ({ document_id: UUID, process_id: PROCESS_ID_TEXT }));
export type ReprocessItem = z.infer<typeof ReprocessItem>;

/** Where the reprocessing of a document starts. */
export const ReprocessSelector = z.union([
  closed(() => ({ from_stage: PIPELINE_STAGE })),
  closed(() => ({ process_id: PROCESS_ID_TEXT })),
]);
export type ReprocessSelector = z.infer<typeof ReprocessSelector>;

/** Checks the limits of a selection other than its length. */
export function reprocess_selection_check(documents_max: number): ValueRule<{ items: ReprocessItem[] }> {
  // The limit on documents is a parameter because estimates and launches differ in it, 1000
  // against 100. The fault is a code, not a sentence, and undefined means that the selection
  // passes.
  return {
    fault_of: ({ items }) => {
      const message = selection_fault(items, documents_max);
      return message ? { message } : undefined;
    },
  };
}

/** Ids are compared case-insensitively. */
function selection_fault(items: ReprocessItem[], documents_max: number): string | undefined {
  // Groups the items by document, which lets one pass find duplicates, count processes per
  // document and count documents, whatever order the items come in.
  const processes_of = new Map<string, Set<string>>();
  for (const { document_id, process_id } of items) {
    // Without this, one UUID written in two cases would count as two documents and hide a
    // duplicate. `process_id` is compared as it stands.
    const key = document_id.toLowerCase();
    const processes = processes_of.get(key) ?? new Set();
    // Tested before the size, so that repeating a process of a document that already has 64 is
    // reported as a duplicate and not as one too many.
    if (processes.has(process_id)) return 'REPROCESS_SELECTION_DUPLICATE_ITEM';
    // Equality is enough because a set grows by one item at a time: the 64th process finds 63 and
    // is added, the 65th finds 64 and is refused.
    if (processes.size === PROCESSES_PER_DOCUMENT_MAX) return 'REPROCESS_SELECTION_TOO_MANY_PROCESSES';
    // `Set.add` returns the set itself, so this line both records the process and stores a newly
    // made set.
    processes_of.set(key, processes.add(process_id));
  }
  // Counted after the loop, so a fault in the items is reported first. With a maximum of 100, 100
  // distinct documents pass however many items they have, and 101 don't.
  return processes_of.size > documents_max ? 'REPROCESS_SELECTION_TOO_MANY_DOCUMENTS' : undefined;
}

const ESTIMATE_ITEMS = z.array(ReprocessItem).min(1).max(ESTIMATE_ITEMS_MAX);
const PROCESS_IDS = z.array(PROCESS_ID_TEXT).min(1).max(PROCESSES_PER_DOCUMENT_MAX);

/** A document and the processes asked for it. */
const DOCUMENT_PART = { document_id: UUID, requested: PROCESS_IDS };
/** What will run. The three flags tell why it may be more than was asked. */
const PLAN_PART = {
  selector: ReprocessSelector,
  processes: PROCESS_IDS,
  widened: z.boolean(),
  extended_by_data: z.boolean(),
  plan_uncertain: z.boolean(),
};
/**
 * `process_id` is optional because a refusal may concern the whole document, as
 * `DOCUMENT_IN_TRASH` does, and not one process.
 */
const REFUSAL_PART = {
  status: z.literal('refused'),
  reason_code: z.enum(REPROCESS_REFUSAL_CODES),
  process_id: PROCESS_ID_TEXT.optional(),
};
/**
 * A missing or null cost isn't a cost of 0, which the schema also accepts. Code that adds up or
 * shows costs must keep the two apart.
 */
const COST_PART = {
  cost_eur: z.number().min(0).nullish(),
  cost_status: z.enum(COST_STATUSES).optional(),
};

export const ReprocessEstimateRequest = with_rules(
  closed(() => ({ reprocess_estimate: z.literal(true), items: ESTIMATE_ITEMS })),
  [reprocess_selection_check(ESTIMATE_DOCUMENTS_MAX)],
);
export type ReprocessEstimateRequest = z.infer<typeof ReprocessEstimateRequest>;

/** The same selection without the flag that chooses the operation. */
export const ReprocessSelection = with_rules(
  closed(() => ({ items: ESTIMATE_ITEMS })),
  [reprocess_selection_check(ESTIMATE_DOCUMENTS_MAX)],
);
export type ReprocessSelection = z.infer<typeof ReprocessSelection>;

/** What one process would read and cost for one document. */
export const ProcessEstimateLine = closed(() => ({
  process_id: PROCESS_ID_TEXT,
  characters: COUNT.nullable(),
  input_tokens: COUNT.nullish(),
  model: closed({ provider: text({ max: 100 }), model: text({ max: 300 }) }).nullish(),
  ...COST_PART,
}));
export type ProcessEstimateLine = z.infer<typeof ProcessEstimateLine>;

/**
 * Both shapes repeat `requested`, so even a refused document can be matched with what was asked
 * for it.
 */
export const ReprocessEstimateDocument = z.discriminatedUnion('status', [
  closed(() => ({
    ...DOCUMENT_PART,
    ...PLAN_PART,
    status: z.literal('estimated'),
    characters: COUNT.nullable(),
    file_bytes: COUNT.nullable(),
    process_lines: z.array(ProcessEstimateLine).max(PROCESSES_PER_DOCUMENT_MAX),
    ...COST_PART,
  })),
  closed(() => ({ ...DOCUMENT_PART, ...REFUSAL_PART })),
]);
export type ReprocessEstimateDocument = z.infer<typeof ReprocessEstimateDocument>;

export const ReprocessEstimateResponse = closed(() => ({
  documents: z.array(ReprocessEstimateDocument).max(ESTIMATE_DOCUMENTS_MAX),
  not_found: z.array(UUID).max(ESTIMATE_DOCUMENTS_MAX),
  processes: z
    .array(
      closed({
        process_id: PROCESS_ID_TEXT,
        documents: COUNT,
        characters: COUNT.nullable(),
        input_tokens: COUNT.nullish(),
        ...COST_PART,
      }),
    )
    .max(PROCESSES_PER_DOCUMENT_MAX),
  total: closed({ documents: COUNT, refused: COUNT, input_tokens: COUNT.nullish(), ...COST_PART }),
  /** Prices may be shown to this user. */
  pricing_visible: z.boolean(),
}));
export type ReprocessEstimateResponse = z.infer<typeof ReprocessEstimateResponse>;

export const REPROCESS_ESTIMATE_CALL = define_call({
  path: 'ingest-document',
  request: ReprocessEstimateRequest,
  response: ReprocessEstimateResponse,
});

/**
 * The item shape and the check are those of an estimate, but the limits are lower, so a selection
 * that could be estimated in one call may need several to launch.
 */
export const ReprocessBulkRequest = with_rules(
  closed(() => ({ reprocess_bulk: z.literal(true), items: z.array(ReprocessItem).min(1).max(BULK_ITEMS_MAX) })),
  [reprocess_selection_check(BULK_DOCUMENTS_MAX)],
);
export type ReprocessBulkRequest = z.infer<typeof ReprocessBulkRequest>;

/**
 * Testing `status` gives access to `run_id` when queued or to `reason_code` when refused; neither
 * exists on the other shape.
 */
export const ReprocessBulkDocument = z.discriminatedUnion('status', [
  closed(() => ({ ...DOCUMENT_PART, ...PLAN_PART, status: z.literal('queued'), run_id: UUID })),
  closed(() => ({ ...DOCUMENT_PART, ...REFUSAL_PART })),
]);
export type ReprocessBulkDocument = z.infer<typeof ReprocessBulkDocument>;

export const ReprocessBulkResponse = closed(() => ({
  documents: z.array(ReprocessBulkDocument).max(BULK_DOCUMENTS_MAX),
  not_found: z.array(UUID).max(BULK_DOCUMENTS_MAX),
  queued: COUNT,
  refused: COUNT,
}));
export type ReprocessBulkResponse = z.infer<typeof ReprocessBulkResponse>;

export const REPROCESS_BULK_CALL = define_call({
  path: 'ingest-document',
  request: ReprocessBulkRequest,
  response: ReprocessBulkResponse,
});

/** Stops the runs in progress of these documents. */
export const InterruptRunsRequest = closed(() => ({
  interrupt_runs: z.literal(true),
  document_ids: z.array(UUID).min(1).max(BULK_DOCUMENTS_MAX),
}));
export type InterruptRunsRequest = z.infer<typeof InterruptRunsRequest>;

/**
 * The refusal is spelled out here instead of reusing `REFUSAL_PART`, whose codes and `process_id`
 * belong to reprocessing.
 */
export const InterruptRunsDocument = z.discriminatedUnion('status', [
  closed(() => ({ document_id: UUID, status: z.literal('interrupted'), run_id: UUID })),
  closed(() => ({ document_id: UUID, status: z.literal('refused'), reason_code: z.enum(INTERRUPT_REFUSAL_CODES) })),
]);
export type InterruptRunsDocument = z.infer<typeof InterruptRunsDocument>;

export const InterruptRunsResponse = closed(() => ({
  documents: z.array(InterruptRunsDocument).max(BULK_DOCUMENTS_MAX),
  not_found: z.array(UUID).max(BULK_DOCUMENTS_MAX),
  interrupted: COUNT,
  refused: COUNT,
}));
export type InterruptRunsResponse = z.infer<typeof InterruptRunsResponse>;

export const INTERRUPT_RUNS_CALL = define_call({
  path: 'ingest-document',
  request: InterruptRunsRequest,
  response: InterruptRunsResponse,
});
