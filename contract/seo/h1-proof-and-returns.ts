/*
 * Checks what is sent to and received from `seo-h1`, where the gate's verdicts are compared with
 * what the search data shows. Four calls share that path and are told apart by `body_action`; each
 * pairs a request schema with the schema of its answer. The conflict and phantom calls return
 * lists, the counters call returns one summary, and the review call records a decision on one
 * pair. The cost and performance rows accept numbers sent as text and turn them into real numbers.
 * `ArticleRoiRequest` and `ArticleInferenceBySource` are used by `ideas-and-site-reads.ts`, which
 * defines another call on the same path.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { byte_bounded_text } from './byte-bounded-text.ts';

/**
 * Bounds the window of conflicts and counters through `H1_WINDOW`. The window for article returns
 * has its own, longer bound, `ROI_WINDOW_DAYS_MAX`.
 */
export const H1_WINDOW_DAYS_MAX = 180;
/** Applies to both characters and bytes. */
export const PAIR_KEY_MAX = 512;
export const PAIR_NOTE_MAX = 2000;
export const PAIR_REVIEW_TTL_DAYS_MAX = 365;
export const ROI_WINDOW_DAYS_MAX = 3650;

/** Pages that compete in the search data, or that are so similar that they would. */
export const PAIR_KINDS = ['gsc_conflit', 'fantome'] as const;
/**
 * The union comes from the array, so a new kind is added in one place. It needs `as const`:
 * without it the type would widen to `string`.
 */
export type PairKind = (typeof PAIR_KINDS)[number];

/**
 * Used by both the review request and the stored review, so a new value must be handled when
 * writing and when reading.
 */
export const PAIR_DISPOSITIONS = ['ecarte', 'confirme'] as const;

/**
 * Accepts whole days from 1 to 180: 0, 181 and 7.5 are rejected. No default is filled in, so an
 * omitted window stays `undefined` after parsing.
 */
const H1_WINDOW = z.int().min(1).max(H1_WINDOW_DAYS_MAX).optional();

export const H1ConfrontationRequest = closed(() => ({
  site_id: UUID,
  window_days: H1_WINDOW,
  impressions_min: COUNT.optional(),
}));
export type H1ConfrontationRequest = z.infer<typeof H1ConfrontationRequest>;

/** A query for which several pages of the site compete. */
export const GscConflict = open(() => ({
  site_id: UUID,
  query: z.string(),
  page_count: z.int(),
  pages: z.array(z.string()),
  /** The gate had foreseen it. */
  anticipated: z.boolean(),
  matched_verdict_id: UUID.nullable(),
  /** The gate had missed it. */
  is_faux_negatif: z.boolean(),
  window_start: z.string().nullable(),
  window_end: z.string().nullable(),
}));
export type GscConflict = z.infer<typeof GscConflict>;

export const GscConflicts = stripping(() => ({ conflicts: z.array(GscConflict) }));
export type GscConflicts = z.infer<typeof GscConflicts>;

/**
 * Both ends of the threshold are allowed, so 0 and 1 pass. The `similarity` that comes back is
 * only checked to be a number, not to lie in that range.
 */
export const H1PhantomRequest = closed(() => ({
  site_id: UUID,
  threshold: z.number().min(0).max(1).optional(),
  top_k: z.int().min(1).max(200).optional(),
}));
export type H1PhantomRequest = z.infer<typeof H1PhantomRequest>;

/**
 * Either page address may be null, but both document ids are required, so the ids are what can be
 * relied on to identify a pair.
 */
export const GscPhantomPair = open(() => ({
  site_id: UUID,
  document_id_a: UUID,
  document_id_b: UUID,
  similarity: z.number(),
  page_a: z.string().nullable(),
  page_b: z.string().nullable(),
}));
export type GscPhantomPair = z.infer<typeof GscPhantomPair>;

export const GscPhantomPairs = stripping(() => ({ pairs: z.array(GscPhantomPair) }));
export type GscPhantomPairs = z.infer<typeof GscPhantomPairs>;

export const H1CountersRequest = closed(() => ({ site_id: UUID, window_days: H1_WINDOW }));
export type H1CountersRequest = z.infer<typeof H1CountersRequest>;

/**
 * The two nullable rates can be null as well as 0, so a reader must not treat the two as the same.
 */
export const GscCounters = open(() => ({
  site_id: UUID,
  window_days: z.int(),
  conflits_anticipes: z.int(),
  conflits_reels: z.int(),
  faux_negatifs: z.int(),
  /** The share of briefs written despite the verdict. */
  taux_forcage: z.number().nullable(),
  phantom_count: z.int(),
  serp_exploitabilite: z.number().nullable(),
}));
export type GscCounters = z.infer<typeof GscCounters>;

/**
 * `pair_kind` and `pair_key` are checked independently: the schema does not say what form a key
 * takes for each kind.
 */
export const H1PairReviewRequest = closed(() => ({
  site_id: UUID,
  pair_kind: z.enum(PAIR_KINDS),
  pair_key: byte_bounded_text('pair_key', PAIR_KEY_MAX, { min: 1 }),
  disposition: z.enum(PAIR_DISPOSITIONS),
  note: byte_bounded_text('note', PAIR_NOTE_MAX).optional(),
  /** How long the decision holds. */
  ttl_days: z.int().min(1).max(PAIR_REVIEW_TTL_DAYS_MAX).optional(),
}));
export type H1PairReviewRequest = z.infer<typeof H1PairReviewRequest>;

/**
 * `pair_key` and `note` are read back as plain text, without the length limits of the request.
 * `expires_at` may be null, so code that compares dates must handle a decision with no end date.
 */
export const GscPairReview = open(() => ({
  id: UUID,
  company_id: UUID,
  site_id: UUID,
  pair_kind: z.enum(PAIR_KINDS),
  pair_key: z.string(),
  disposition: z.enum(PAIR_DISPOSITIONS),
  note: z.string().nullable(),
  reviewed_by: z.string().nullable(),
  created_at: z.string(),
  expires_at: z.string().nullable(),
}));
export type GscPairReview = z.infer<typeof GscPairReview>;

/** What each article cost and brought. */
export const ArticleRoiRequest = closed(() => ({
  site_id: UUID,
  window_days: z.int().min(1).max(ROI_WINDOW_DAYS_MAX).optional(),
}));
export type ArticleRoiRequest = z.infer<typeof ArticleRoiRequest>;

/** The database returns some numbers as strings. */
const from_numeric = <S extends z.ZodType>(schema: S) =>
  z.preprocess((value) => (typeof value === 'string' && value.trim() !== '' ? Number(value) : value), schema);
/**
 * Text is converted before the check: '12.5' becomes 12.5, while 'abc' becomes NaN, which
 * `z.number()` rejects. Blank text is left as it is and rejected too, because `Number('')` would
 * turn it into a false 0.
 */
const NUMERIC = from_numeric(z.number());
/**
 * '42' is read as 42, but '42.5' fails. `z.int()` also refuses values beyond the safe integer
 * range, so a count too large for exact arithmetic is an error and not a rounded number.
 */
const NUMERIC_INTEGER = from_numeric(z.int());

export const ArticleInferenceDetail = open(() => ({
  /** The purpose of the call, as named in the usage ledger. */
  source: z.string(),
  model: z.string(),
  prompt_tokens: NUMERIC_INTEGER,
  completion_tokens: NUMERIC_INTEGER,
}));
export type ArticleInferenceDetail = z.infer<typeof ArticleInferenceDetail>;

/**
 * `.nullable()` wraps the conversion, so null is accepted before the number check runs and stays
 * null; it never becomes 0.
 */
export const ArticleCostRow = open(() => ({
  document_id: UUID,
  page: z.string().nullable(),
  title: z.string().nullable(),
  inference_prompt_tokens: NUMERIC_INTEGER.nullable(),
  inference_completion_tokens: NUMERIC_INTEGER.nullable(),
  inference_detail: z.array(ArticleInferenceDetail).nullable(),
  first_cost_at: z.string().nullable(),
  last_cost_at: z.string().nullable(),
}));
/**
 * `z.infer` gives the type after parsing: the token counts are `number | null` here, even when the
 * raw row held strings.
 */
export type ArticleCostRow = z.infer<typeof ArticleCostRow>;

/**
 * The total and the call count may arrive as text but not as null, so a site without any call
 * needs zeros. Only the two dates can be null.
 */
export const SiteDataCostRow = open(() => ({
  site_id: UUID,
  data_cost_total: NUMERIC,
  provider_call_count: NUMERIC_INTEGER,
  first_call_at: z.string().nullable(),
  last_call_at: z.string().nullable(),
}));
export type SiteDataCostRow = z.infer<typeof SiteDataCostRow>;

/** Clicks, impressions and position before the article changed and now. */
export const ArticlePerformanceRow = open(() => ({
  document_id: UUID,
  page: z.string().nullable(),
  baseline_clicks: NUMERIC_INTEGER.nullable(),
  baseline_impressions: NUMERIC_INTEGER.nullable(),
  baseline_position: NUMERIC.nullable(),
  current_clicks: NUMERIC_INTEGER.nullable(),
  current_impressions: NUMERIC_INTEGER.nullable(),
  current_position: NUMERIC.nullable(),
  delta_clicks: NUMERIC_INTEGER.nullable(),
  delta_impressions: NUMERIC_INTEGER.nullable(),
  delta_position: NUMERIC.nullable(),
  window_start: z.string().nullable(),
  window_end: z.string().nullable(),
}));
export type ArticlePerformanceRow = z.infer<typeof ArticlePerformanceRow>;

/**
 * Token counts must already be numbers here: '1200' passes in `ArticleInferenceDetail` but fails
 * in this schema.
 */
export const ArticleInferenceBySource = stripping(() => ({
  source: z.string(),
  prompt_tokens: z.int(),
  completion_tokens: z.int(),
  /** Null for a model without a price. */
  cost_eur: z.number().nullable(),
}));
export type ArticleInferenceBySource = z.infer<typeof ArticleInferenceBySource>;

export const SEO_H1_CONFRONTATION_CALL = define_call({
  path: 'seo-h1',
  body_action: 'h1_confrontation',
  request: H1ConfrontationRequest,
  response: GscConflicts,
});

export const SEO_H1_PHANTOM_CALL = define_call({
  path: 'seo-h1',
  body_action: 'h1_phantom',
  request: H1PhantomRequest,
  response: GscPhantomPairs,
});

export const SEO_H1_COUNTERS_CALL = define_call({
  path: 'seo-h1',
  body_action: 'h1_counters',
  request: H1CountersRequest,
  response: GscCounters,
});

/**
 * The only one of these four calls that sets `replaces`; the other three leave it out.
 */
export const SEO_H1_PAIR_REVIEW_CALL = define_call({
  path: 'seo-h1',
  body_action: 'h1_pair_review_set',
  request: H1PairReviewRequest,
  response: GscPairReview,
  replaces: true,
});
