/*
 * Zod schemas for what the workspace shows about process runs: a run with its models and costs,
 * the last run for a row, the models a process uses, and a summary over many runs. The small
 * schemas at the top are shared, so a status, a version or a model name obeys the same limits in
 * the shapes that use them. Reads that can fail or be unsupported are unions on `state`, which has
 * to be tested before the other fields can be used. The static types are inferred from the
 * schemas, so the two can't drift apart.
 */
import { z } from 'zod';
import { KEY_KIND, PROCESS_MODEL_VERDICTS } from '#contract/ai/process-models.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { TIMESTAMP_WITH_OFFSET, UUID } from '#contract/kit/text-patterns.ts';
import { AI_USAGES } from '#renderer/manifest/registries/ai-providers.ts';
import { AttributionRef, SHOWN_TEXT, WRITING_CHANNEL } from './provenance-fields.ts';

/**
 * Checked by length and not against a list of known codes, so a new process needs no change here.
 */
export const PROCESS_CODE = text({ max: 100 });
/**
 * Null is a valid version, but the key itself must be there: leaving it out is refused.
 */
export const PROCESS_VERSION = text({ max: 100 }).nullable();
const RUN_STATUS = z.enum(['running', 'success', 'failed']);
/** Whether the last run was one of the process's current version. */
const FRESHNESS = z.enum(['current', 'outdated', 'unknown']);
/**
 * One bound for the names in past runs and for those in the model choices.
 */
const MODEL_TEXT = text({ max: 200 });

/** An amount estimated at current prices. */
const ESTIMATED_AMOUNT = {
  currency: text({ max: 10 }),
  amount: z.number().min(0),
  basis: z.literal('current_tariff_estimate'),
};

/**
 * `finished_at` must be given even when it is null, whereas `error_code` may be null, left out, or
 * the one literal. Token counts are optional, so a count that isn't known can be told from a count
 * of 0.
 */
export const ProvenanceRun = closed(() => ({
  id: UUID,
  process_code: PROCESS_CODE,
  process_version: PROCESS_VERSION,
  status: RUN_STATUS,
  error_code: z.literal('PROVIDER_QUOTA_EXHAUSTED').nullish(),
  created_at: TIMESTAMP_WITH_OFFSET,
  finished_at: TIMESTAMP_WITH_OFFSET.nullable(),
  channel: WRITING_CHANNEL,
  actor: AttributionRef,
  credential: AttributionRef,
  models: z
    .array(
      closed({
        provider: MODEL_TEXT.nullable(),
        model: MODEL_TEXT.nullable(),
        prompt_tokens: COUNT.optional(),
        completion_tokens: COUNT.optional(),
      }),
    )
    .max(200),
  costs: z.array(closed(ESTIMATED_AMOUNT)).max(20).optional(),
  cost_status: z.enum(['complete', 'incomplete', 'unknown']),
}));
export type ProvenanceRun = z.infer<typeof ProvenanceRun>;

/** A run with the record that it worked on. */
export const RecordRun = ProvenanceRun.extend({
  record: closed(() => ({
    table: text({ pattern: /^[a-z][a-z0-9_]{0,62}$/ }),
    row_id: UUID,
    label: SHOWN_TEXT.nullable(),
  })),
});
/**
 * Has every field of a `ProvenanceRun` as well as `record`, so a value of this type can be passed
 * where that type is expected.
 */
export type RecordRun = z.infer<typeof RecordRun>;

/** The last run of a process for one row. */
export const LatestProcessRun = closed(() => ({
  process_code: PROCESS_CODE,
  latest_run_id: UUID,
  latest_status: RUN_STATUS,
  latest_version: PROCESS_VERSION,
  started_at: TIMESTAMP_WITH_OFFSET.optional(),
  completed_at: TIMESTAMP_WITH_OFFSET.nullable(),
  degraded: z.boolean(),
  reason_code: text({ pattern: /^[A-Z][A-Z0-9_]{2,80}$/ }).optional(),
}));
/**
 * `completed_at` is required but may be null, while `started_at` and `reason_code` may be left
 * out. A reason code has 3 to 81 characters: one capital letter, then 2 to 80 more characters.
 */
export type LatestProcessRun = z.infer<typeof LatestProcessRun>;

/**
 * Unlike in `LatestProcessRun`, the id and the status of the last run may be null, so a process
 * without a run can be described too.
 */
export const ProcessExecutionState = closed(() => ({
  process_code: PROCESS_CODE,
  latest_run_id: UUID.nullable(),
  current_version: z.string().nullable(),
  latest_status: RUN_STATUS.nullable(),
  latest_version: z.string().nullable(),
  freshness: FRESHNESS,
  completeness: z.enum(['complete', 'unknown']),
}));
export type ProcessExecutionState = z.infer<typeof ProcessExecutionState>;

/**
 * Both names are required, so a nullable `MODEL` is either a full pair or null. In the models of a
 * run, each name can be null by itself.
 */
const MODEL = closed(() => ({ provider: MODEL_TEXT, model: MODEL_TEXT }));

/** The model that a process uses for one purpose. */
export const ProcessModelLine = closed(() => ({
  usage: z.enum(AI_USAGES),
  /** What the firm chose. */
  choice: MODEL.nullable(),
  effective: MODEL.nullable(),
  /** Whose key pays for it. */
  origin: KEY_KIND.nullable(),
  verdict: z.enum(PROCESS_MODEL_VERDICTS),
  locked: z.boolean(),
  lock_reason: text({ max: 500 }).nullable(),
  reason: z.enum(['resolved', 'locked', 'provider_not_configured', 'not_required']),
}));
export type ProcessModelLine = z.infer<typeof ProcessModelLine>;

/**
 * `lines` exists only in the state "available" and `code` only in "error". An empty list of lines
 * is a valid answer, distinct from "unsupported".
 */
export const ProcessModelLines = z.discriminatedUnion('state', [
  closed(() => ({ state: z.literal('available'), lines: z.array(ProcessModelLine).max(20) })),
  closed(() => ({ state: z.literal('error'), code: z.enum(['CHOIX_MODELES_ILLISIBLE', 'MODEL_CONTEXT_UNAVAILABLE']) })),
  closed(() => ({ state: z.literal('unsupported') })),
]);
export type ProcessModelLines = z.infer<typeof ProcessModelLines>;

/**
 * `denominator` is a whole number from 1 up, so dividing by it is always defined, and an average
 * over nothing has to be left out. `history_completeness` has one possible value, so a summary
 * can't claim that the history is complete. The three `latest_` fields accept null, which leaves
 * room for a process without runs.
 */
export const ProcessRunSummary = z.discriminatedUnion('state', [
  closed(() => ({ state: z.literal('unsupported') })),
  closed(() => ({ state: z.literal('error'), code: z.literal('SUMMARY_UNAVAILABLE') })),
  closed(() => ({
    state: z.literal('available'),
    retained_count: COUNT,
    running_count: COUNT,
    /** Runs that the averages leave out. */
    excluded_cost_count: COUNT.optional(),
    averages: z
      .array(closed({ ...ESTIMATED_AMOUNT, numerator: z.number().min(0), denominator: z.int().min(1) }))
      .max(20)
      .optional(),
    latest_run_id: UUID.nullable(),
    latest_status: RUN_STATUS.nullable(),
    latest_at: TIMESTAMP_WITH_OFFSET.nullable(),
    freshness: FRESHNESS,
    current_version: PROCESS_VERSION,
    coverage: z.literal('retained_authorized'),
    history_completeness: z.literal('unknown'),
    read_at: TIMESTAMP_WITH_OFFSET,
    high: z.tuple([z.string(), z.string()]).nullable(),
    tariff_version: text({ max: 100 }).optional(),
  })),
]);
export type ProcessRunSummary = z.infer<typeof ProcessRunSummary>;
