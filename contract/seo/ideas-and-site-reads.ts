/*
 * Describes what articles cost and returned, the ideas for new articles, and raw row reads for a
 * site. An idea starts as a candidate of the preview; its `entite_noeud_id` is then sent to
 * generate one idea, which answers with a `SeoIdeaResult`. A campaign takes only a site and a
 * maximum, and returns the same kind of result in a list with totals. The returns call takes its
 * request from `h1-proof-and-returns.ts` and its answer from here. The row reads share one schema,
 * `SITE_ROWS`, and differ by path.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { GATE_VERDICTS } from './gate-and-intentions.ts';
import { ArticleInferenceBySource, ArticleRoiRequest } from './h1-proof-and-returns.ts';

/** Maximum number of ideas per campaign. */
export const SEO_IDEAS_CAMPAIGN_MAX = 50;
/** Maximum number of candidates per preview. */
export const SEO_IDEAS_PREVIEW_MAX = 2000;

/** Why an article is worth writing: a gap, pages that compete, a subject that nobody covers, a strength, or parity. */
export const SEO_POSITIONINGS = ['gap', 'cannibalisation', 'ocean_bleu', 'avantage', 'parite'] as const;
/**
 * Used for the brief fields only. `SeoIdeaResult` carries its positioning as plain text, so a
 * value from there must be checked before it is treated as this type.
 */
export type SeoPositioning = (typeof SEO_POSITIONINGS)[number];

/**
 * The three values match the counters `created`, `skipped` and `failed` of `SeoIdeasCampaign`; a
 * new outcome would need a counter there too.
 */
export const SEO_IDEA_OUTCOMES = ['created', 'skipped', 'failed'] as const;
export type SeoIdeaOutcome = (typeof SEO_IDEA_OUTCOMES)[number];

/**
 * Null is accepted but a missing key is not: a row must state that a figure is unknown.
 */
const INTEGER_OR_NULL = z.int().nullable();
const NUMBER_OR_NULL = z.number().nullable();

/**
 * The inference fields may be left out, while the search figures must be present, if only as null.
 * `inference_cost_eur` can therefore be absent, null or a number, and a reader must handle all
 * three. Numbers are not converted from text here, unlike in `ArticlePerformanceRow`: '12' is
 * rejected.
 */
export const ArticleReturnRow = stripping(() => ({
  document_id: UUID,
  page: z.string().nullable(),
  title: z.string().nullable(),
  inference_prompt_tokens: z.int().optional(),
  inference_completion_tokens: z.int().optional(),
  inference_cost_eur: z.number().nullish(),
  inference_by_source: z.array(ArticleInferenceBySource).optional(),
  /** A model that was used has no price. */
  missing_price: z.boolean().optional(),
  /** The cost is above the alert threshold. */
  cost_alert: z.boolean().optional(),
  baseline_clicks: INTEGER_OR_NULL,
  baseline_impressions: INTEGER_OR_NULL,
  baseline_position: NUMBER_OR_NULL,
  current_clicks: INTEGER_OR_NULL,
  current_impressions: INTEGER_OR_NULL,
  current_position: NUMBER_OR_NULL,
  delta_clicks: INTEGER_OR_NULL,
  delta_impressions: INTEGER_OR_NULL,
  delta_position: NUMBER_OR_NULL,
  window_start: z.string().nullable(),
  window_end: z.string().nullable(),
}));
export type ArticleReturnRow = z.infer<typeof ArticleReturnRow>;

/** What the search data bought for the site cost. */
export const SiteDataCost = stripping(() => ({
  site_id: UUID,
  data_cost_total: z.number(),
  provider_call_count: z.int(),
  first_call_at: z.string().nullable(),
  last_call_at: z.string().nullable(),
}));
export type SiteDataCost = z.infer<typeof SiteDataCost>;

/**
 * An empty `articles` list is valid. The threshold and the site's data cost can be missing, so
 * they must be tested before they are shown or compared.
 */
export const SeoArticleRoiResponse = stripping(() => ({
  window_days: z.int(),
  cost_alert_threshold_eur: z.number().optional(),
  site_data_cost: SiteDataCost.optional(),
  articles: z.array(ArticleReturnRow),
}));
export type SeoArticleRoiResponse = z.infer<typeof SeoArticleRoiResponse>;

/**
 * A limit of 2000 passes and 2001 is rejected; it is not lowered to the maximum. The same goes for
 * `max` in a campaign, with 50 as its bound.
 */
export const SeoIdeasPreviewRequest = closed(() => ({
  site_id: UUID,
  limit: z.int().min(1).max(SEO_IDEAS_PREVIEW_MAX).optional(),
}));
export type SeoIdeasPreviewRequest = z.infer<typeof SeoIdeasPreviewRequest>;

/** A subject of the site's map that could become an article. */
export const SeoIdeaCandidate = stripping(() => ({
  entite_noeud_id: UUID,
  cluster_noeud_id: UUID,
  label: z.string(),
  /** A page covers it already. */
  covered: z.boolean(),
  secondary_count: z.int(),
  relations_count: z.int(),
}));
export type SeoIdeaCandidate = z.infer<typeof SeoIdeaCandidate>;

/**
 * `generatable_count` is a number of its own: the schema does not compare it with the length of
 * `candidates`, nor with their `covered` flags.
 */
export const SeoIdeasPreview = stripping(() => ({
  site_id: UUID,
  candidates: z.array(SeoIdeaCandidate),
  generatable_count: z.int(),
  truncated: z.boolean(),
}));
export type SeoIdeasPreview = z.infer<typeof SeoIdeasPreview>;

export const SeoIdeaGenerateRequest = closed(() => ({ site_id: UUID, entite_noeud_id: UUID }));
export type SeoIdeaGenerateRequest = z.infer<typeof SeoIdeaGenerateRequest>;

/**
 * One shape serves every outcome, and the schema does not tie the nullable fields to `status`.
 * Even when the status is `created`, the type still allows a null `intention_id` or `brief_id`, so
 * test the ids themselves.
 */
export const SeoIdeaResult = stripping(() => ({
  entite_noeud_id: UUID,
  label: z.string().nullable(),
  status: z.enum(SEO_IDEA_OUTCOMES),
  intention_id: UUID.nullable(),
  verdict: z.enum(GATE_VERDICTS).nullable(),
  brief_id: UUID.nullable(),
  positionnement: z.string().nullable(),
  reason: z.string().nullable(),
}));
export type SeoIdeaResult = z.infer<typeof SeoIdeaResult>;

export const SeoIdeasCampaignRequest = closed(() => ({
  site_id: UUID,
  max: z.int().min(1).max(SEO_IDEAS_CAMPAIGN_MAX).optional(),
}));
export type SeoIdeasCampaignRequest = z.infer<typeof SeoIdeasCampaignRequest>;

/**
 * The counters are checked one by one and not against `results`, so parsing succeeds even if they
 * do not add up.
 */
export const SeoIdeasCampaign = stripping(() => ({
  site_id: UUID,
  /** The bound that was applied. */
  cap: z.int(),
  scanned: z.int(),
  created: z.int(),
  skipped: z.int(),
  failed: z.int(),
  truncated: z.boolean(),
  /** One for each idea tried. */
  results: z.array(SeoIdeaResult),
}));
export type SeoIdeasCampaign = z.infer<typeof SeoIdeasCampaign>;

/** The fields of a brief that an idea brings with it. */
export const SeoIdeaBriefFields = closed(() => ({
  secondary: z.array(z.string()),
  relations: z.array(open({ source_noeud_id: UUID, target_noeud_id: UUID, verbalisation: z.string() })),
  positionnement: z.enum(SEO_POSITIONINGS),
  priorite: z.string(),
  profondeur_cible: z.string(),
})).partial();
/**
 * `partial()` makes each field optional, so an empty object is valid. It reaches only the first
 * level: a relation that is present still needs both node ids and its sentence.
 */
export type SeoIdeaBriefFields = z.infer<typeof SeoIdeaBriefFields>;

/** The most rows of one read. A list of exactly this length may be cut. */
export const SEO_SITE_ROWS_MAX = 1000;
/**
 * A list of 1000 rows passes, but 1001 rows make the whole answer fail; nothing is cut here. The
 * four row reads use this same schema, so a change to it affects them all.
 */
const SITE_ROWS = z.array(open(() => ({}))).max(SEO_SITE_ROWS_MAX);

export const SeoSitesReadRequest = closed(() => ({}));
export type SeoSitesReadRequest = z.infer<typeof SeoSitesReadRequest>;

export const SeoSitesReadResponse = SITE_ROWS;
export type SeoSitesReadResponse = z.infer<typeof SeoSitesReadResponse>;

/**
 * The resource is named by the path alone, without a `body_action`, and the request is an empty
 * object because no site has to be chosen.
 */
export const SEO_SITES_READ_CALL = define_call({
  path: 'seo-read/seo-sites',
  request: SeoSitesReadRequest,
  response: SeoSitesReadResponse,
});

/** Names the site for each of the reads below. */
export const SeoSiteReadRequest = closed(() => ({ site_id: UUID }));
export type SeoSiteReadRequest = z.infer<typeof SeoSiteReadRequest>;

export const SeoSiteArticlesResponse = SITE_ROWS;
export type SeoSiteArticlesResponse = z.infer<typeof SeoSiteArticlesResponse>;

/**
 * The only one of the row reads that also accepts null or no answer. Callers must handle that case
 * separately from an empty list.
 */
export const SEO_SITE_ARTICLES_CALL = define_call({
  path: 'seo-read/seo-site-articles',
  request: SeoSiteReadRequest,
  response: SeoSiteArticlesResponse.nullish(),
});

export const SeoSiteObservationsResponse = SITE_ROWS;
export type SeoSiteObservationsResponse = z.infer<typeof SeoSiteObservationsResponse>;

export const SEO_SITE_OBSERVATIONS_CALL = define_call({
  path: 'seo-read/seo-site-observations',
  request: SeoSiteReadRequest,
  response: SeoSiteObservationsResponse,
});

export const SeoSiteKeywordMetricsResponse = SITE_ROWS;
export type SeoSiteKeywordMetricsResponse = z.infer<typeof SeoSiteKeywordMetricsResponse>;

export const SEO_SITE_KEYWORD_METRICS_CALL = define_call({
  path: 'seo-read/seo-site-keyword-metrics',
  request: SeoSiteReadRequest,
  response: SeoSiteKeywordMetricsResponse,
});

/**
 * Shares the path `seo-h1` with the calls of `h1-proof-and-returns.ts`, so its `body_action` must
 * stay different from theirs.
 */
export const SEO_ARTICLE_ROI_CALL = define_call({
  path: 'seo-h1',
  body_action: 'article_roi',
  request: ArticleRoiRequest,
  response: SeoArticleRoiResponse,
});

export const SEO_IDEAS_PREVIEW_CALL = define_call({
  path: 'seo-ideas',
  body_action: 'preview',
  request: SeoIdeasPreviewRequest,
  response: SeoIdeasPreview,
});

export const SEO_IDEA_GENERATE_CALL = define_call({
  path: 'seo-ideas',
  body_action: 'generate_one',
  request: SeoIdeaGenerateRequest,
  response: SeoIdeaResult,
});

export const SEO_IDEAS_CAMPAIGN_CALL = define_call({
  path: 'seo-ideas',
  body_action: 'generate_campaign',
  request: SeoIdeasCampaignRequest,
  response: SeoIdeasCampaign,
});
