/*
 * Turns the codes of intentions (status, source and verdict) into text keys and badge tones for
 * display. Statuses and verdicts are closed unions, so their tables are read directly by code. A
 * source arrives as a free string and goes through `intention_source`, which checks it against the
 * known list before it reads the tables.
 */
import {
  INTENTION_SOURCES,
  type SeoIntentionSource,
  type SeoIntentionStatus,
  type SeoVerdict,
} from '#contract/seo/gate-and-intentions.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';

/**
 * The `Record` over the union makes the type checker refuse a status without an entry, so a status
 * added to the contract must be added here and in the tones below.
 */
export const INTENTION_STATUS_LABELS: Record<SeoIntentionStatus, TextKey> = {
  idee: 'seo.intention_fields.status_idea',
  briefe: 'seo.intention_fields.status_briefed',
  en_redaction: 'seo.intention_fields.status_writing',
  qa: 'seo.intention_fields.status_qa',
  deploye: 'seo.intention_fields.status_deployed',
  re_check: 'seo.intention_fields.status_recheck',
  abandonne: 'seo.intention_fields.status_abandoned',
};

export const INTENTION_STATUS_TONES: Record<SeoIntentionStatus, BadgeTone> = {
  idee: 'neutral',
  briefe: 'info',
  en_redaction: 'info',
  qa: 'warning',
  deploye: 'success',
  re_check: 'warning',
  abandonne: 'neutral',
};

export const INTENTION_SOURCE_LABELS: Record<SeoIntentionSource, TextKey> = {
  mot_cle: 'seo.intention_fields.source_keyword',
  idee: 'seo.intention_fields.source_idea',
  document: 'seo.intention_fields.source_document',
  ontologie: 'seo.intention_fields.source_ontology',
};

const INTENTION_SOURCE_TONES: Record<SeoIntentionSource, BadgeTone> = {
  mot_cle: 'neutral',
  idee: 'neutral',
  document: 'neutral',
  ontologie: 'info',
};

export const SEO_VERDICT_TONES: Record<SeoVerdict, BadgeTone> = {
  creer: 'success',
  enrichir: 'info',
  conflit: 'warning',
};

const INTENTION_VERDICT_LABELS: Record<SeoVerdict, TextKey> = {
  creer: 'seo.intentions_panel.verdict_create',
  enrichir: 'seo.intentions_panel.verdict_enrich',
  conflit: 'seo.intentions_panel.verdict_conflict',
};

/**
 * Needs no fallback, since `verdict` is typed as one of the three keys of the table.
 */
export const intention_verdict_label = (verdict: SeoVerdict, t: Translate) => t(INTENTION_VERDICT_LABELS[verdict]);

/** A source that this version doesn't know is shown as it is stored. */
export function intention_source(code: string, t: Translate): { label: string; tone: BadgeTone } {
  // `find` returns the typed member of the list, which narrows the free string to a key that both
  // tables accept. With 'ontologie' in the list, that code gives its translated label and the
  // 'info' tone; an unlisted 'flux' gives the label 'flux' and 'neutral'.
  const source = INTENTION_SOURCES.find((known) => known === code);
  if (!source) return { label: code, tone: 'neutral' };
  return { label: t(INTENTION_SOURCE_LABELS[source]), tone: INTENTION_SOURCE_TONES[source] };
}
