import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { byte_bounded_text } from './byte-bounded-text.ts';

/** What to do with a target: improve a page, write one, or settle which of several pages answers it. */
export const GATE_VERDICTS = ['enrichir', 'creer', 'conflit'] as const;
export type SeoVerdict = (typeof GATE_VERDICTS)[number];

/** The stage that decided: the site's map, similar search results, or the passages of its pages. */
export const GATE_STAGES = ['ontologie', 'serp_similaire', 'embeddings'] as const;
export type SeoGateStage = (typeof GATE_STAGES)[number];

export const INTENTION_STATUSES = ['idee', 'briefe', 'en_redaction', 'qa', 'deploye', 're_check', 'abandonne'] as const;
export type SeoIntentionStatus = (typeof INTENTION_STATUSES)[number];

/** The statuses that can be requested; the others follow from work on the article. */
export const INTENTION_TRANSITION_TARGETS = ['idee', 'abandonne', 'briefe', 'deploye'] as const;

export const INTENTION_SOURCES = ['mot_cle', 'idee', 'document', 'ontologie'] as const;
export type SeoIntentionSource = (typeof INTENTION_SOURCES)[number];

/** Applies to both characters and bytes. */
export const GATE_TARGET_MAX = 2000;
export const INTENTION_TARGET_MAX = 2000;

/** The most intentions of a list without `limit`. It is above what a request may name: the screen has no paging. */
export const INTENTIONS_LIST_DEFAULT = 2000;

const LIMIT = z.int().min(1).max(200).optional();

/** A page of the site that competes for the target. */
export const GatePage = stripping(() => ({
  document_id: UUID.nullable(),
  page_url: z.string().nullable(),
  page_title: z.string().nullable(),
  score: z.number(),
}));
export type GatePage = z.infer<typeof GatePage>;

/** The passages of one document that support the verdict. */
export const GateEvidence = stripping(() => ({
  document_id: UUID,
  chunk_ids: z.array(UUID),
  score_max: z.number(),
  density: z.int(),
  chunks_truncated: z.boolean().optional(),
  chunks_original: z.int().optional(),
}));
export type GateEvidence = z.infer<typeof GateEvidence>;

/** A competing page on another site of the firm. */
export const GateCrossSite = stripping(() => ({
  site_id: UUID,
  document_id: UUID,
  page_url: z.string().nullable(),
  score: z.number(),
}));
export type GateCrossSite = z.infer<typeof GateCrossSite>;

/** Among the signals of a verdict without a competing page: the one that comes nearest, which a person should look at. */
export const NEAREST_PAGE = 'page_proche';

export function nearest_page({ verdict, signaux }: Pick<SeoGateVerdict, 'verdict' | 'signaux'>): GatePage | undefined {
  return verdict === 'creer' ? GatePage.safeParse(signaux[NEAREST_PAGE]).data : undefined;
}

const VERDICT_GROUNDS = {
  pages: z.array(GatePage),
  preuves: z.array(GateEvidence),
  /** What was measured. */
  signaux: open(() => ({})),
  cross_site: z.array(GateCrossSite),
};

export const SeoGateVerdict = stripping(() => ({
  verdict_id: UUID,
  verdict: z.enum(GATE_VERDICTS),
  etage: z.enum(GATE_STAGES),
  cible: z.string(),
  site_id: UUID,
  ...VERDICT_GROUNDS,
  latence_ms: z.int(),
}));
export type SeoGateVerdict = z.infer<typeof SeoGateVerdict>;

export const StoredGateVerdict = open(() => ({
  id: UUID,
  site_id: UUID,
  cible: z.string(),
  verdict: z.enum(GATE_VERDICTS),
  etage_decisionnaire: z.enum(GATE_STAGES),
  ...VERDICT_GROUNDS,
  latence_ms: z.number().nullable(),
  created_at: z.string(),
}));
export type StoredGateVerdict = z.infer<typeof StoredGateVerdict>;

export const SeoGateCheckRequest = closed(() => ({
  site_id: UUID,
  cible: byte_bounded_text('cible', GATE_TARGET_MAX, { trim: true, min: 1 }),
  intention_id: UUID.optional(),
  options: closed({ top_k: LIMIT, threshold: z.number().min(0).max(1).optional() }).optional(),
}));
export type SeoGateCheckRequest = z.infer<typeof SeoGateCheckRequest>;

export const SeoVerdictListRequest = closed(() => ({ site_id: UUID, limit: LIMIT }));
export type SeoVerdictListRequest = z.infer<typeof SeoVerdictListRequest>;

export const SeoVerdictList = stripping(() => ({ site_id: UUID, verdicts: z.array(StoredGateVerdict) }));
export type SeoVerdictList = z.infer<typeof SeoVerdictList>;

export const SeoVerdictGetRequest = closed(() => ({ verdict_id: UUID }));
export type SeoVerdictGetRequest = z.infer<typeof SeoVerdictGetRequest>;

/** What was measured on the last saved text of an article. */
export const ArticleReview = stripping(() => ({ mots: z.number(), mots_min: z.number(), signalements: z.number() }));
export type ArticleReview = z.infer<typeof ArticleReview>;

/** A target that the firm may want to cover on one of its sites. */
export const SeoIntention = open(() => ({
  id: UUID,
  site_id: UUID,
  source_entree: z.string(),
  cible: z.string(),
  statut: z.enum(INTENTION_STATUSES),
  verdict_id: UUID.nullable(),
  brief_id: UUID.nullable(),
  /** Its node on the site's map. */
  noeud_id: UUID.nullable(),
  /** The document in which its article is written. */
  document_id: UUID.nullish(),
  /** The article's last text is still being reviewed. */
  is_being_checked: z.boolean().optional(),
  /** The status of its WordPress post. Null when it has none. */
  wp_status: z.string().nullish(),
  metadata: open({ redaction: ArticleReview.optional().catch(undefined) }),
  created_at: z.string(),
  updated_at: z.string(),
}));
export type SeoIntention = z.infer<typeof SeoIntention>;

export const SeoIntentionCreateRequest = closed(() => ({
  site_id: UUID,
  source_entree: z.enum(INTENTION_SOURCES),
  cible: byte_bounded_text('cible', INTENTION_TARGET_MAX, { trim: true, min: 1 }),
}));
export type SeoIntentionCreateRequest = z.infer<typeof SeoIntentionCreateRequest>;

export const SeoIntentionTransitionRequest = closed(() => ({
  intention_id: UUID,
  to_statut: z.enum(INTENTION_TRANSITION_TARGETS),
}));
export type SeoIntentionTransitionRequest = z.infer<typeof SeoIntentionTransitionRequest>;

/** Asks the provider of keyword data how often the keyword is searched. */
export const SeoIntentionResolveRequest = closed(() => ({
  intention_id: UUID,
  /** Only returns the estimated cost. */
  preflight: z.boolean().optional(),
  mot_cle: byte_bounded_text('mot_cle', INTENTION_TARGET_MAX, { trim: true, min: 1 }).optional(),
}));
export type SeoIntentionResolveRequest = z.infer<typeof SeoIntentionResolveRequest>;

/** The `reason` of a back end that asks no provider for search volumes. */
export const NO_KEYWORD_PROVIDER = 'no_keyword_provider';

export const SeoIntentionResolveResponse = stripping(() => ({
  intention_id: UUID,
  mode: z.enum(['preflight', 'execute']),
  ok: z.boolean(),
  credits: z.record(z.string(), z.number()).optional(),
  estimated_cost: z.number().optional(),
  volumetrie: open({}).optional(),
  reason: z.string().optional(),
  checked_at: z.string(),
}));
export type SeoIntentionResolveResponse = z.infer<typeof SeoIntentionResolveResponse>;

/** Names an intention for its gate check, its reading or its publication. */
export const SeoIntentionRef = closed(() => ({ intention_id: UUID }));
export type SeoIntentionRef = z.infer<typeof SeoIntentionRef>;

export const SeoIntentionListRequest = closed(() => ({
  site_id: UUID.optional(),
  statut: z.enum(INTENTION_STATUSES).optional(),
  limit: LIMIT,
}));
export type SeoIntentionListRequest = z.infer<typeof SeoIntentionListRequest>;

export const SeoIntentionList = stripping(() => ({ intentions: z.array(SeoIntention) }));
export type SeoIntentionList = z.infer<typeof SeoIntentionList>;

export const SEO_GATE_CHECK_CALL = define_call({
  path: 'seo-gate-check',
  request: SeoGateCheckRequest,
  response: SeoGateVerdict,
});

export const SEO_VERDICTS_LIST_CALL = define_call({
  path: 'seo-verdicts/list',
  request: SeoVerdictListRequest,
  response: SeoVerdictList,
});

export const SEO_VERDICT_GET_CALL = define_call({
  path: 'seo-verdicts/get',
  request: SeoVerdictGetRequest,
  response: StoredGateVerdict,
});

export const SEO_INTENTIONS_LIST_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'list',
  request: SeoIntentionListRequest,
  response: SeoIntentionList,
});

export const SEO_INTENTION_GET_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'get',
  request: SeoIntentionRef,
  response: SeoIntention,
});

export const SEO_INTENTION_CREATE_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'create',
  request: SeoIntentionCreateRequest,
  response: SeoIntention,
  creates: true,
});

export const SEO_INTENTION_TRANSITION_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'transition',
  request: SeoIntentionTransitionRequest,
  response: SeoIntention,
  replaces: true,
});

export const SEO_INTENTION_RESOLVE_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'resolve',
  request: SeoIntentionResolveRequest,
  response: SeoIntentionResolveResponse,
});

export const SEO_INTENTION_CHECK_GATE_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'check_gate',
  request: SeoIntentionRef,
  response: SeoGateVerdict,
});
