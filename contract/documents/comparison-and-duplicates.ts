import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different, all_different_ids } from '#contract/kit/distinct.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, type ValueRule, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { DOCUMENT_TEXT_MAX } from './document-fields.ts';
import { DUPLICATE_VERDICTS, DuplicateMeasure, DuplicateNeighbour } from './duplicate-verdict.ts';

export const COMPARISON_LIMITS = { records: 10, fields: 40, label: 500 } as const;
/** Limits: files per call, files sent with their text, candidates per file, and length of the text sent. */
export const DUPLICATES_PRECHECK_LIMITS = { items: 50, text_items: 10, candidates: 10, text_prefix: 8000 } as const;

export const FIELD_CODE_PATTERN = /^[a-z][a-z0-9_]{0,62}$/;
const FIELD_CODE = text({ pattern: FIELD_CODE_PATTERN });

export const SHA256_HEX = text({ pattern: /^[0-9a-f]{64}$/ });
const REVISION = text({ max: 128 });

/** How a merge treats a field: one record's value, the document's content, all values together, or no change. */
export const MERGE_MODES = ['choice', 'content', 'union', 'read_only'] as const;
export const VALUE_ORIGINS = ['person', 'agent', 'process', 'system', 'unknown'] as const;

/** The same file, the same text, nearly the same text, or chosen by a person. */
const MATCH_KIND = z.enum(['binary', 'text', 'near', 'chosen']);

export const DuplicatesPrecheckItem = closed(() => ({
  /** The caller's key of the file. */
  client_key: text({ pattern: /^[A-Za-z0-9_-]{1,64}$/ }),
  /** Hash of the file's bytes. */
  file_sha256: SHA256_HEX,
  text: closed({
    sha256: SHA256_HEX,
    prefix: text({ max: DUPLICATES_PRECHECK_LIMITS.text_prefix }),
    /** Length of the whole text. */
    length: COUNT.max(DOCUMENT_TEXT_MAX),
  }).optional(),
}));
export type DuplicatesPrecheckItem = z.infer<typeof DuplicatesPrecheckItem>;

export const DuplicatesPrecheckRequest = closed(() => ({
  items: with_rules(z.array(DuplicatesPrecheckItem).min(1).max(DUPLICATES_PRECHECK_LIMITS.items), [
    {
      holds: (items) => all_different(items.map((item) => item.client_key)),
      message: 'client_key dupliquée',
    },
    {
      holds: (items) => items.filter((item) => item.text).length <= DUPLICATES_PRECHECK_LIMITS.text_items,
      message: 'au plus 10 éléments avec texte',
    },
  ]),
}));
export type DuplicatesPrecheckRequest = z.infer<typeof DuplicatesPrecheckRequest>;

export const DuplicateCandidate = DuplicateNeighbour.extend({ match: MATCH_KIND });
export type DuplicateCandidate = z.infer<typeof DuplicateCandidate>;

export const DuplicatesPrecheckResult = closed(() => ({
  client_key: z.string(),
  verdict: z.enum(DUPLICATE_VERDICTS),
  measure: DuplicateMeasure,
  candidates: z.array(DuplicateCandidate).max(DUPLICATES_PRECHECK_LIMITS.candidates),
  candidates_total: COUNT,
  /** The count stopped at a cap. */
  candidates_total_is_lower_bound: z.boolean(),
  /** There are more candidates than listed. */
  candidates_truncated: z.boolean(),
}));
export type DuplicatesPrecheckResult = z.infer<typeof DuplicatesPrecheckResult>;

export const DuplicatesPrecheckResponse = closed(() => ({
  /** The firm's similarity threshold for near-duplicates. */
  threshold: z.number(),
  items: z.array(DuplicatesPrecheckResult),
}));
export type DuplicatesPrecheckResponse = z.infer<typeof DuplicatesPrecheckResponse>;

export const DUPLICATES_PRECHECK_CALL = define_call({
  path: 'documents-read/duplicates-precheck',
  request: DuplicatesPrecheckRequest,
  response: DuplicatesPrecheckResponse,
});

export const ComparisonRequest = closed(() => ({
  document_ids: with_rules(z.array(UUID).min(1).max(COMPARISON_LIMITS.records), [
    { holds: all_different_ids, message: 'document_ids en double' },
  ]),
}));
export type ComparisonRequest = z.infer<typeof ComparisonRequest>;

export const ComparisonField = closed(() => ({ code: FIELD_CODE, merge_mode: z.enum(MERGE_MODES) }));
export type ComparisonField = z.infer<typeof ComparisonField>;

/** How a record matches the new one. */
export const RecordMatch = closed(() => ({ kind: MATCH_KIND, similarity: z.number().min(0).max(1).nullable() }));
export type RecordMatch = z.infer<typeof RecordMatch>;

/** One field of one record. */
export const ComparisonCell = closed(() => ({
  state: z.enum(['value', 'empty', 'pending_processing', 'not_readable']),
  value: z.unknown().optional(),
  /** How many values a list has. */
  total: COUNT.optional(),
  /** The value was truncated. */
  truncated: z.boolean().optional(),
  origin: z.enum(VALUE_ORIGINS).nullable(),
  /** Set or approved by a person. */
  human: z.boolean(),
}));
export type ComparisonCell = z.infer<typeof ComparisonCell>;

export const ComparisonRecord = closed(() => ({
  role: z.enum(['new', 'existing']),
  record_id: UUID.nullable(),
  label: text({ max: COMPARISON_LIMITS.label }),
  meta: closed({ size_bytes: COUNT.nullable(), date: z.string().nullable() }),
  status: z.string().nullable(),
  in_trash: z.boolean(),
  match: RecordMatch.nullable(),
  /** Lets a merge detect that the record has changed since the comparison. */
  revision: REVISION.nullable(),
  cells: z.record(FIELD_CODE, ComparisonCell),
}));
export type ComparisonRecord = z.infer<typeof ComparisonRecord>;

export const ComparisonResponse = closed(() => ({
  version: z.literal(1),
  fields: z.array(ComparisonField).min(1).max(COMPARISON_LIMITS.fields),
  records: z.array(ComparisonRecord).min(1).max(COMPARISON_LIMITS.records),
}));
export type ComparisonResponse = z.infer<typeof ComparisonResponse>;

export const COMPARISON_CALL = define_call({
  path: 'documents-read/comparison',
  request: ComparisonRequest,
  response: ComparisonResponse,
});

/** Whose value a field takes. */
export const MergeChoice = z.discriminatedUnion('from', [
  closed(() => ({ from: z.literal('new'), value: z.unknown().optional() })),
  closed(() => ({ from: z.literal('existing'), record_id: UUID })),
]);
export type MergeChoice = z.infer<typeof MergeChoice>;

const MERGE_PART = {
  kept_record_id: UUID,
  trashed_record_ids: with_rules(z.array(UUID).max(COMPARISON_LIMITS.records - 1), [
    { holds: all_different_ids, message: 'trashed_record_ids en double' },
  ]),
  /** The revisions that the caller saw, by record. */
  revisions: z.record(UUID, REVISION),
  /** By field code. */
  choices: z.record(FIELD_CODE, MergeChoice),
};

const KEPT_IS_NOT_TRASHED: ValueRule<{ kept_record_id: string; trashed_record_ids: string[] }> = {
  path: ['trashed_record_ids'],
  holds: ({ kept_record_id, trashed_record_ids }) => all_different_ids([kept_record_id, ...trashed_record_ids]),
  message: 'kept_record_id parmi trashed_record_ids',
};

/** Keeps one record, moves the others to the trash and takes each field's value from the chosen one. */
export const MergeRequest = with_rules(
  closed(() => ({
    ...MERGE_PART,
    content: z.discriminatedUnion('source', [
      closed({ source: z.literal('kept') }),
      closed({ source: z.literal('new_file'), reservation_id: UUID.optional() }),
    ]),
    /** The proposal that this merge carries out. */
    proposal_id: UUID.optional(),
  })),
  [KEPT_IS_NOT_TRASHED],
);
export type MergeRequest = z.infer<typeof MergeRequest>;

export const MergeResult = closed(() => ({
  kept_record_id: UUID,
  trashed_record_ids: z.array(UUID),
  audit_id: UUID,
  reprocess: z.enum(['queued', 'not_needed']),
}));
export type MergeResult = z.infer<typeof MergeResult>;

/** Proposes a merge for an administrator to approve. */
export const MergeProposalRequest = with_rules(
  closed(() => ({ ...MERGE_PART, justification: text({ min: 1, max: 500 }) })),
  [KEPT_IS_NOT_TRASHED],
);
export type MergeProposalRequest = z.infer<typeof MergeProposalRequest>;

export const MergeProposalResult = closed(() => ({
  proposal_id: UUID,
  status: z.literal('proposed'),
  expires_at: z.string(),
  /** A proposal for these records was open already. */
  already_open: z.boolean(),
}));
export type MergeProposalResult = z.infer<typeof MergeProposalResult>;
