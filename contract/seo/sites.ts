/*
 * Defines the zod schemas for connecting a site, refreshing it, reading its keyword data and
 * asking for the provider's remaining credit. A schema and its inferred type share one name, so a
 * single import serves both for checking at run time and for typing. The connect, refresh and
 * credit exchanges are then bound to a path with define_call, which pairs a request schema with
 * its response schema. Requests are closed objects, answers are stripping ones, and the keyword
 * rows inside an answer are open.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { https_address } from '#contract/kit/https-address.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** What a test of the site's WordPress account found. */
export const SITE_CHECK_VERDICTS = ['ok', 'invalid_credentials', 'unreachable', 'not_configured', 'blocked'] as const;
/**
 * Derived from the list, which "as const" keeps as literals, so a verdict added there reaches this
 * type and the wp_check enum together.
 */
export type SiteCheckVerdict = (typeof SITE_CHECK_VERDICTS)[number];

/**
 * Null or a left-out key is accepted where this is used with nullish, but an empty string is
 * refused by the minimum of 1.
 */
const SECRET = text({ min: 1, max: 8000 });
/**
 * Accepts a number, null or no key at all, so readers have to handle both null and undefined.
 */
const NUMBER = z.number().nullish();
const FLAG = z.boolean().nullish();

/**
 * The two credential fields are booleans: an answer tells whether a credential exists, and has no
 * field for the secret itself.
 */
export const SeoSite = stripping(() => ({
  site_id: UUID,
  url: z.string(),
  name: z.string(),
  /** Picks the colour of the site in charts. */
  serie: z.int().min(1).max(8),
  has_wp_credential: z.boolean(),
  has_gsc_credential: z.boolean(),
  gsc_property: z.string().nullable(),
  updated_at: z.string(),
}));
export type SeoSite = z.infer<typeof SeoSite>;

/** Connects a site, or updates the one that has this address. */
export const SeoSiteConnectRequest = closed(() => ({
  url: https_address('url'),
  name: trimmed_text(1, 200),
  wp_username: trimmed_text(1, 200).nullish(),
  wp_application_password: SECRET.nullish(),
  gsc_oauth_refresh_token: SECRET.nullish(),
  gsc_property: trimmed_text(0, 500).nullish(),
}));
/**
 * gsc_property may be an empty string, since its minimum is 0, whereas wp_username needs at least
 * one character after trimming.
 */
export type SeoSiteConnectRequest = z.infer<typeof SeoSiteConnectRequest>;

export const SeoSiteConnectResponse = stripping(() => ({
  site: SeoSite,
  wp_check: z.enum(SITE_CHECK_VERDICTS),
  /** A sentence for the user, where the verdict alone would name the wrong cause. */
  wp_reason: z.string().optional(),
}));
export type SeoSiteConnectResponse = z.infer<typeof SeoSiteConnectResponse>;

/**
 * Both flags are set because one call can either add a site or change an existing one.
 */
export const SEO_SITE_CONNECT_CALL = define_call({
  path: 'seo-site-connect',
  request: SeoSiteConnectRequest,
  response: SeoSiteConnectResponse,
  creates: true,
  replaces: true,
});

export const SeoSiteRefreshRequest = closed(() => ({ site_id: UUID }));
export type SeoSiteRefreshRequest = z.infer<typeof SeoSiteRefreshRequest>;

/**
 * No rule links reason to queued, so queued is the field to decide on; a refusal may come without
 * a reason.
 */
export const SeoSiteRefreshResponse = stripping(() => ({
  site_id: UUID,
  queued: z.boolean(),
  /** Not queued: the last refresh is too recent. */
  reason: z.literal('cooldown').optional(),
}));
export type SeoSiteRefreshResponse = z.infer<typeof SeoSiteRefreshResponse>;

export const SEO_SITE_REFRESH_CALL = define_call({
  path: 'seo-site-refresh',
  request: SeoSiteRefreshRequest,
  response: SeoSiteRefreshResponse,
});

/**
 * Only keyword, source and fetched_at are required. A row with just these three passes, with each
 * metric and intent unset.
 */
export const SeoKeywordMetric = open(() => ({
  keyword: z.string(),
  similarity: NUMBER,
  score: NUMBER,
  volume: NUMBER,
  cpc: NUMBER,
  competition: NUMBER,
  kgr: NUMBER,
  kvi: NUMBER,
  word_count: NUMBER,
  /** The search intent: informational, commercial or transactional. */
  intent_info: FLAG,
  intent_comm: FLAG,
  intent_trans: FLAG,
  source: z.string(),
  fetched_at: z.string(),
}));
export type SeoKeywordMetric = z.infer<typeof SeoKeywordMetric>;

/**
 * A row carries one keyword, so a group of several keywords arrives as several rows with the same
 * group_key.
 */
export const SeoKeywordGroup = open(() => ({
  group_key: z.string(),
  keyword: z.string(),
  modularity_class: NUMBER,
  source: z.string(),
  fetched_at: z.string(),
}));
export type SeoKeywordGroup = z.infer<typeof SeoKeywordGroup>;

/**
 * Unlike the metrics above, position can't be null. It need not be whole either: 7.5 passes.
 */
export const SeoSearchPosition = open(() => ({
  query: z.string(),
  page: z.string(),
  position: z.number(),
  source: z.string(),
  fetched_at: z.string(),
}));
export type SeoSearchPosition = z.infer<typeof SeoSearchPosition>;

/**
 * limit has no default here, so it can be undefined after parsing; 0 and 1001 are refused.
 */
export const SeoKeywordDataRequest = closed(() => ({ site_id: UUID, limit: z.int().min(1).max(1000).optional() }));
export type SeoKeywordDataRequest = z.infer<typeof SeoKeywordDataRequest>;

/**
 * The arrays may be empty but not left out, and latest_fetched_at is then free to be null.
 */
export const SeoKeywordData = stripping(() => ({
  site_id: UUID,
  keyword_metrics: z.array(SeoKeywordMetric),
  keyword_groups: z.array(SeoKeywordGroup),
  positions: z.array(SeoSearchPosition),
  latest_fetched_at: z.string().nullable(),
}));
export type SeoKeywordData = z.infer<typeof SeoKeywordData>;

export const SeoProviderCreditRequest = closed(() => ({}));
export type SeoProviderCreditRequest = z.infer<typeof SeoProviderCreditRequest>;

/** The remaining credit at the keyword-data provider. */
export const SeoProviderCredit = stripping(() => ({
  available: z.boolean(),
  credits: z.record(z.string(), z.number()),
  checked_at: z.string(),
  reason: z.enum(['no_credential', 'invalid_credential', 'rate_limited', 'provider_error', 'throttled']).optional(),
}));
/**
 * credits may be an empty object, which leaves room for an answer with available false and a
 * reason. Its values must be numbers: "1" is refused.
 */
export type SeoProviderCredit = z.infer<typeof SeoProviderCredit>;

export const SEO_PROVIDER_CREDIT_CALL = define_call({
  path: 'seo-provider-credit',
  request: SeoProviderCreditRequest,
  response: SeoProviderCredit,
});
