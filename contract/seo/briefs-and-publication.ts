import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { GATE_STAGES, GATE_VERDICTS, GatePage, SeoIntention, SeoIntentionRef } from './gate-and-intentions.ts';

/** What to do after the verdict: follow it, write anyway, or abandon the intention. */
export const ROUTES = ['suivre', 'forcer', 'abandonner'] as const;
export type SeoRoute = (typeof ROUTES)[number];

export const ROUTE_OUTCOMES = ['brief_created', 'no_op', 'abandoned', 'already_briefed'] as const;
export type SeoRouteOutcome = (typeof ROUTE_OUTCOMES)[number];

/** The statuses of a WordPress post that a publication may ask for. */
export const WP_PUBLISH_STATUSES = ['draft', 'publish', 'future'] as const;
/** The `wp_status` of a publication whose post was online, and has been taken down in WordPress. */
export const WITHDRAWN_POST = 'withdrawn';

export const BRIEF_SECONDARY_MAX = 20;
export const BRIEF_KEYWORD_MAX = 120;
export const BRIEF_SHORT_FIELD_MAX = 200;
export const BRIEF_NOTES_MAX = 4000;
export const SCHEDULE_DATE_MAX = 40;
export const PUBLICATIONS_LIST_MAX = 200;
export const INTENTION_KEYWORDS_MAX = 12;
export const INTENTION_KEYWORD_LENGTH_MAX = 120;

export const BriefPage = open(GatePage.shape);
export type BriefPage = z.infer<typeof BriefPage>;

/** The verdict that a brief rests on, as `verdict_ref` holds it. */
export const BriefVerdictRef = open(() => ({
  verdict_id: UUID,
  verdict: z.enum(GATE_VERDICTS),
  etage_decisionnaire: z.enum(GATE_STAGES),
  /** The brief was written despite the verdict. */
  force: z.boolean(),
}));
export type BriefVerdictRef = z.infer<typeof BriefVerdictRef>;

/** A snapshot of the verdict, with its target and pages. */
export const BriefVerdictSnapshot = open(() => ({
  id: UUID,
  site_id: UUID,
  cible: z.string(),
  verdict: z.enum(GATE_VERDICTS),
  etage_decisionnaire: z.enum(GATE_STAGES),
  pages: z.array(BriefPage),
  force: z.boolean(),
}));
export type BriefVerdictSnapshot = z.infer<typeof BriefVerdictSnapshot>;

/** What to write for an intention. */
export const SeoBrief = open(() => ({
  id: UUID,
  site_id: UUID,
  intention_id: UUID,
  primary: z.string(),
  secondary: z.array(z.string()),
  pages_en_cause: z.array(BriefPage),
  volumetrie: open({}),
  verdict_ref: open({}),
  relations: z.array(z.unknown()),
  profondeur_cible: z.string().nullable(),
  positionnement: z.string().nullable(),
  priorite: z.string().nullable(),
  notes: z.string().nullable(),
  created_at: z.string(),
  updated_at: z.string(),
}));
export type SeoBrief = z.infer<typeof SeoBrief>;

const SHORT_FIELD = trimmed_text(0, BRIEF_SHORT_FIELD_MAX);

/** The columns of a brief that a person may write. */
export const BriefOverrides = closed(() => ({
  secondary: z.array(trimmed_text(1, BRIEF_KEYWORD_MAX)).max(BRIEF_SECONDARY_MAX),
  profondeur_cible: SHORT_FIELD,
  positionnement: SHORT_FIELD,
  priorite: SHORT_FIELD,
  notes: trimmed_text(0, BRIEF_NOTES_MAX),
})).partial();
export type BriefOverrides = z.infer<typeof BriefOverrides>;

export const SeoIntentionRouteRequest = closed(() => ({ intention_id: UUID, route: z.enum(ROUTES) }));
export type SeoIntentionRouteRequest = z.infer<typeof SeoIntentionRouteRequest>;

export const SeoIntentionRouteResponse = stripping(() => ({
  route: z.enum(ROUTES),
  outcome: z.enum(ROUTE_OUTCOMES),
  intention: SeoIntention,
  brief: SeoBrief.nullable(),
}));
export type SeoIntentionRouteResponse = z.infer<typeof SeoIntentionRouteResponse>;

export const SeoBriefCreateRequest = closed(() => ({ intention_id: UUID, overrides: BriefOverrides.optional() }));
export type SeoBriefCreateRequest = z.infer<typeof SeoBriefCreateRequest>;

export const SeoBriefUpdateRequest = closed(() => ({
  brief_id: UUID,
  patch: with_rules(BriefOverrides, [
    {
      // Keys set to undefined are dropped by JSON.
      holds: (patch) => Object.values(patch).some((value) => value !== undefined),
      message: 'patch vide : au moins une colonne éditable requise',
    },
  ]),
}));
export type SeoBriefUpdateRequest = z.infer<typeof SeoBriefUpdateRequest>;

export const SeoBriefRef = closed(() => ({ brief_id: UUID }));
export type SeoBriefRef = z.infer<typeof SeoBriefRef>;

export const SeoBriefListRequest = closed(() => ({
  site_id: UUID.optional(),
  intention_id: UUID.optional(),
  limit: z.int().min(1).max(200).optional(),
}));
export type SeoBriefListRequest = z.infer<typeof SeoBriefListRequest>;

export const SeoBriefList = stripping(() => ({ briefs: z.array(SeoBrief) }));
export type SeoBriefList = z.infer<typeof SeoBriefList>;

/** Nothing reaches WordPress unless `dry_run` is false. */
export const SeoPublishRequest = closed(() => ({
  intention_id: UUID,
  dry_run: z.boolean().default(true),
  status: z.enum(WP_PUBLISH_STATUSES).default('draft'),
  schedule_date: trimmed_text(1, SCHEDULE_DATE_MAX).optional(),
}));
export type SeoPublishRequest = z.infer<typeof SeoPublishRequest>;

/** What is sent to WordPress, or would be. */
export const WpPayload = closed(() => ({
  title: z.string(),
  content: z.string(),
  slug: z.string(),
  status: z.enum(WP_PUBLISH_STATUSES),
  date: z.string().nullable(),
  /** Fields of the Rank Math extension. */
  meta: z.record(z.string(), z.string()),
}));
export type WpPayload = z.infer<typeof WpPayload>;

/** The text that the article's post has in WordPress, when it isn't the one that was last sent. */
export const EditedPost = closed(() => ({
  /** Sent back as `replaced_text` by a person who agrees to replace that text. */
  mark: z.string(),
  /** Those that the article lacks. */
  replaced_passages: z.array(z.string()),
  more_passages: COUNT,
}));
export type EditedPost = z.infer<typeof EditedPost>;

export const SeoPublicationResult = closed(() => ({
  intention_id: UUID,
  dry_run: z.boolean(),
  wp_status: z.enum([...WP_PUBLISH_STATUSES, 'error', 'simulated']),
  wp_post_id: z.string().nullable(),
  wp_link: z.string().nullable(),
  /** The post existed and was updated. */
  is_update: z.boolean(),
  /** The post has fields of the Rank Math extension. */
  rank_math: z.boolean(),
  content_hash: z.string(),
  payload: WpPayload.optional(),
  /** The publication changed the intention's status. */
  transitioned: z.boolean(),
  /** For a simulation: what a real sending would replace. */
  edited_post: EditedPost.optional(),
}));
export type SeoPublicationResult = z.infer<typeof SeoPublicationResult>;

export const SeoPublication = open(() => ({
  id: UUID,
  site_id: UUID,
  intention_id: UUID,
  wp_post_id: z.string().nullable(),
  wp_link: z.string().nullable(),
  wp_status: z.string(),
  dry_run: z.boolean(),
  content_hash: z.string().nullable(),
  published_at: z.string().nullable(),
  created_at: z.string(),
  updated_at: z.string(),
}));
export type SeoPublication = z.infer<typeof SeoPublication>;

export const SeoPublicationListRequest = closed(() => ({
  site_id: UUID.optional(),
  limit: z.int().min(1).max(PUBLICATIONS_LIST_MAX).optional(),
}));
export type SeoPublicationListRequest = z.infer<typeof SeoPublicationListRequest>;

export const SeoPublicationList = stripping(() => ({ publications: z.array(SeoPublication) }));
export type SeoPublicationList = z.infer<typeof SeoPublicationList>;

/** Output of the model that extracts keywords from an idea. */
export const IntentionKeywordsOutput = stripping(() => ({
  mots_cles: z.array(trimmed_text(1, INTENTION_KEYWORD_LENGTH_MAX)).max(INTENTION_KEYWORDS_MAX),
}));
export type IntentionKeywordsOutput = z.infer<typeof IntentionKeywordsOutput>;

export const SEO_INTENTION_ROUTE_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'route',
  request: SeoIntentionRouteRequest,
  response: SeoIntentionRouteResponse,
});

export const SEO_BRIEF_CREATE_CALL = define_call({
  path: 'seo-briefs',
  body_action: 'create',
  request: SeoBriefCreateRequest,
  response: SeoBrief,
});

export const SEO_BRIEF_UPDATE_CALL = define_call({
  path: 'seo-briefs',
  body_action: 'update',
  request: SeoBriefUpdateRequest,
  response: SeoBrief,
  replaces: true,
});

export const SEO_BRIEF_GET_CALL = define_call({
  path: 'seo-briefs',
  body_action: 'get',
  request: SeoBriefRef,
  response: SeoBrief,
});

export const SEO_BRIEFS_LIST_CALL = define_call({
  path: 'seo-briefs',
  body_action: 'list',
  request: SeoBriefListRequest,
  response: SeoBriefList,
});

export const SEO_PUBLICATION_PREVIEW_CALL = define_call({
  path: 'seo-publish',
  body_action: 'preview',
  request: SeoIntentionRef,
  response: SeoPublicationResult,
});

export const SEO_PUBLISH_CALL = define_call({
  path: 'seo-publish',
  body_action: 'publish',
  request: SeoPublishRequest,
  response: SeoPublicationResult,
});

export const SEO_PUBLICATION_GET_CALL = define_call({
  path: 'seo-publish',
  body_action: 'get',
  request: SeoIntentionRef,
  response: SeoPublication.nullable(),
});

export const SEO_PUBLICATION_LIST_CALL = define_call({
  path: 'seo-publish',
  body_action: 'list',
  request: SeoPublicationListRequest,
  response: SeoPublicationList,
});
