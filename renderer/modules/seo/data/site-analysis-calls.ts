import { SEO_RIN_AUDIT_SITE_CALL, SEO_RIN_FINDINGS_CALL } from '#contract/seo/coverage-and-findings.ts';
import {
  type H1PairReviewRequest,
  SEO_H1_CONFRONTATION_CALL,
  SEO_H1_COUNTERS_CALL,
  SEO_H1_PAIR_REVIEW_CALL,
  SEO_H1_PHANTOM_CALL,
} from '#contract/seo/h1-proof-and-returns.ts';
import { SEO_ARTICLE_ROI_CALL } from '#contract/seo/ideas-and-site-reads.ts';
import { seo_invoker } from './seo-invoker.ts';

// No call sends a window, a threshold or a duration: the back end's defaults apply.
const invoke_seo_rin = seo_invoker('seo.api_rin.invalid_response');
const invoke_seo_h1 = seo_invoker('seo.api_h1.invalid_response');
const invoke_seo_roi = seo_invoker('seo.api_roi.invalid_response');

export const read_seo_rin_findings = (site_id: string) =>
  invoke_seo_rin(SEO_RIN_FINDINGS_CALL, { site_id }, 'seo.api_rin.network_findings');

export const rerun_seo_rin_audit = (site_id: string) =>
  invoke_seo_rin(SEO_RIN_AUDIT_SITE_CALL, { site_id, rerun: true }, 'seo.api_rin.network_rerun');

export const read_seo_h1_counters = (site_id: string) =>
  invoke_seo_h1(SEO_H1_COUNTERS_CALL, { site_id }, 'seo.api_h1.network_counters');

export const read_seo_h1_confrontation = (site_id: string) =>
  invoke_seo_h1(SEO_H1_CONFRONTATION_CALL, { site_id }, 'seo.api_h1.network_confrontation');

export const read_seo_h1_phantom = (site_id: string) =>
  invoke_seo_h1(SEO_H1_PHANTOM_CALL, { site_id }, 'seo.api_h1.network_phantom');

/** The lists show only pairs that nobody has set aside: there is no former decision that the person has seen. */
export const set_seo_h1_pair_review = (review: H1PairReviewRequest) =>
  invoke_seo_h1(SEO_H1_PAIR_REVIEW_CALL, review, 'seo.api_h1.network_review', { replaced_value: undefined });

export const read_seo_article_roi = (site_id: string) =>
  invoke_seo_roi(SEO_ARTICLE_ROI_CALL, { site_id }, 'seo.api_roi.network_read');
