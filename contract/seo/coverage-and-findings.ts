import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { GATE_STAGES, GATE_VERDICTS, GatePage, INTENTION_STATUSES } from './gate-and-intentions.ts';

/** How many article themes are drawn from a document. */
export const FANOUT_THEMES_DEFAULT = 8;
export const FANOUT_THEMES_MAX = 12;
export const FANOUT_THEME_LENGTH_MAX = 160;
/** A model response with more themes than this is refused; a shorter one is truncated. */
export const FANOUT_THEMES_ACCEPTED_MAX = 100;

export const RIN_FINDINGS_KEPT_MAX = 50;
export const RIN_FINDINGS_ACCEPTED_MAX = 200;
export const RIN_EXTRACT_MAX = 400;

/** What the rules of the profession forbid on a lawyer's website. */
export const RIN_FORBIDDEN_TYPES = [
  'superlatif',
  'promesse_resultat',
  'temoignage_nominatif',
  'specialiste_sans_certificat',
  'manipulation_classement',
] as const;
export type RinForbiddenType = (typeof RIN_FORBIDDEN_TYPES)[number];

/** The types that a model may report; fixed rules find the others. */
export const RIN_MODEL_TYPES = ['promesse_resultat', 'temoignage_nominatif'] as const;

export const RIN_DETECTORS = ['regle', 'llm'] as const;
export type RinDetector = (typeof RIN_DETECTORS)[number];

/** The gate judged the theme, or the theme failed. */
export const COVERAGE_LINE_STATUSES = ['juge', 'erreur'] as const;

export const SeoCoverageLine = open(() => ({
  intention_id: UUID,
  theme: z.string(),
  cible: z.string(),
  statut_intention: z.enum(INTENTION_STATUSES),
  /** The status of the article's WordPress post. Null when it has none. */
  wp_status: z.string().nullish(),
  statut: z.enum(COVERAGE_LINE_STATUSES),
  verdict: z.enum(GATE_VERDICTS).nullable(),
  etage_decisionnaire: z.enum(GATE_STAGES).nullable(),
  pages_en_cause: z.array(GatePage),
  volumetrie: open({}).nullable(),
  raison: z.string().nullable(),
}));
export type SeoCoverageLine = z.infer<typeof SeoCoverageLine>;

/** How many lines of each kind. */
export const CoverageSummary = stripping(() => ({
  a_creer: z.int(),
  a_enrichir: z.int(),
  en_conflit: z.int(),
  en_erreur: z.int(),
  total: z.int(),
}));
export type CoverageSummary = z.infer<typeof CoverageSummary>;

/** Draws article themes from a document and puts each through the gate. */
export const SeoFanoutRequest = closed(() => ({
  document_id: UUID,
  site_id: UUID,
  /** How many themes; never more than `FANOUT_THEMES_MAX` are kept. */
  cap: z.int().min(1).max(1000).optional(),
  /** Runs even if the document was already analysed. */
  rerun: z.boolean().optional(),
}));
export type SeoFanoutRequest = z.infer<typeof SeoFanoutRequest>;

/** One run, or the latest of a document on a site. */
export const SeoCoveragePlanRequest = z.union([
  closed(() => ({ coverage_run_id: UUID })),
  closed(() => ({ document_id: UUID, site_id: UUID })),
]);
export type SeoCoveragePlanRequest = z.infer<typeof SeoCoveragePlanRequest>;

export const SeoCoverageRun = stripping(() => ({
  coverage_run_id: UUID,
  source_document_id: UUID,
  site_id: UUID,
  synthese: CoverageSummary,
  lignes: z.array(SeoCoverageLine),
}));
export type SeoCoverageRun = z.infer<typeof SeoCoverageRun>;

/** Output of the model that finds the themes. */
export const FanoutThemesOutput = stripping(() => ({
  themes: z
    .array(trimmed_text(1, FANOUT_THEME_LENGTH_MAX))
    .max(FANOUT_THEMES_ACCEPTED_MAX)
    .transform((themes) => themes.slice(0, FANOUT_THEMES_MAX)),
}));
export type FanoutThemesOutput = z.infer<typeof FanoutThemesOutput>;

/** The position of the extract in the page's text. */
export const RinFindingLocation = open(() => ({ start: z.int(), end: z.int() }));
export type RinFindingLocation = z.infer<typeof RinFindingLocation>;

/** A finding before it is stored. */
export const RinFindingInput = closed(() => ({
  interdit_type: z.enum(RIN_FORBIDDEN_TYPES),
  detecteur: z.enum(RIN_DETECTORS),
  extrait: text({ max: RIN_EXTRACT_MAX }),
  localisation: RinFindingLocation,
  regle_ref: text({ max: 120 }).optional(),
}));
export type RinFindingInput = z.infer<typeof RinFindingInput>;

export const RinFinding = open(() => ({
  id: UUID,
  site_id: UUID,
  document_id: UUID,
  scan_run_id: UUID,
  content_hash: z.string(),
  interdit_type: z.enum(RIN_FORBIDDEN_TYPES),
  detecteur: z.enum(RIN_DETECTORS),
  extrait: z.string(),
  localisation: open({}),
  regle_ref: z.string().nullable(),
  document_title: z.string().optional(),
  /** False once the passage is no longer in the text. */
  is_current: z.boolean().optional(),
  created_at: z.string(),
}));
export type RinFinding = z.infer<typeof RinFinding>;

/** Output of the model that reviews a page. */
export const RinModelOutput = stripping(() => ({
  findings: z
    .array(stripping({ interdit_type: z.enum(RIN_MODEL_TYPES), extrait: trimmed_text(1, RIN_EXTRACT_MAX) }))
    .max(RIN_FINDINGS_ACCEPTED_MAX)
    .transform((findings) => findings.slice(0, RIN_FINDINGS_KEPT_MAX)),
}));
export type RinModelOutput = z.infer<typeof RinModelOutput>;

export const RinDocumentAuditRequest = closed(() => ({ document_id: UUID, site_id: UUID }));
export type RinDocumentAuditRequest = z.infer<typeof RinDocumentAuditRequest>;

export const RinSiteAuditRequest = closed(() => ({ site_id: UUID, rerun: z.boolean().optional() }));
export type RinSiteAuditRequest = z.infer<typeof RinSiteAuditRequest>;

export const SeoRinAuditQueued = stripping(() => ({
  site_id: UUID,
  queued: z.boolean(),
  reason: z.string().optional(),
}));
export type SeoRinAuditQueued = z.infer<typeof SeoRinAuditQueued>;

/** The findings of a site, or of one of its pages. */
export const RinFindingsRequest = closed(() => ({ site_id: UUID, document_id: UUID.optional() }));
export type RinFindingsRequest = z.infer<typeof RinFindingsRequest>;

export const SeoRinFindings = stripping(() => ({ findings: z.array(RinFinding) }));
export type SeoRinFindings = z.infer<typeof SeoRinFindings>;

export const SEO_FANOUT_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'fanout',
  request: SeoFanoutRequest,
  response: SeoCoverageRun,
});

export const SEO_COVERAGE_PLAN_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'coverage_plan',
  request: SeoCoveragePlanRequest,
  response: SeoCoverageRun,
});

export const SEO_RIN_AUDIT_SITE_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'rin_audit_site',
  request: RinSiteAuditRequest,
  response: SeoRinAuditQueued,
});

export const SEO_RIN_AUDIT_DOCUMENT_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'rin_audit_document',
  request: RinDocumentAuditRequest,
  response: SeoRinFindings,
});

export const SEO_RIN_FINDINGS_CALL = define_call({
  path: 'seo-intentions',
  body_action: 'rin_findings_read',
  request: RinFindingsRequest,
  response: SeoRinFindings,
});
