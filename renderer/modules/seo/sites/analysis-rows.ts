/*
 * Turns the SEO answers of the back end into flat rows and texts that the site panels can hand to
 * their tables. The functions are pure: they get the translation function as an argument and keep
 * no state, so panels can memoize their results. Row builders give each row an id, and the row
 * types are derived from what the builders return, so a changed field shows up in the type at
 * once.
 */
import type { RinDetector, RinFinding, RinForbiddenType } from '#contract/seo/coverage-and-findings.ts';
import type { GscConflict, GscPhantomPair } from '#contract/seo/h1-proof-and-returns.ts';
import type { ArticleReturnRow } from '#contract/seo/ideas-and-site-reads.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export const RIN_PROHIBITION_LABELS: Record<RinForbiddenType, TextKey> = {
  superlatif: 'seo.rin_fields.superlative',
  promesse_resultat: 'seo.rin_fields.result_promise',
  temoignage_nominatif: 'seo.rin_fields.named_testimonial',
  specialiste_sans_certificat: 'seo.rin_fields.specialist_to_verify',
  manipulation_classement: 'seo.rin_fields.ranking_manipulation',
};

/**
 * Being a Record over the contract's union, this table stops compiling if a detector is added
 * there without a label.
 */
const RIN_DETECTOR_LABELS: Record<RinDetector, TextKey> = {
  regle: 'seo.rin_fields.rule',
  llm: 'seo.rin_fields.ai_analysis',
};

/** A finding is never erased, even once its passage is no longer in the text. */
export const is_current = (finding: RinFinding) => finding.is_current !== false;

export type RinFindingRow = ReturnType<typeof rin_finding_row>;
/**
 * A finding whose passage is gone keeps its row, but its label is wrapped in the 'removed' text.
 * An article with a null or empty title is named by the first eight characters of its id.
 */
export function rin_finding_row(finding: RinFinding, t: Translate) {
  const { id, interdit_type, detecteur, extrait, document_id, document_title } = finding;
  const prohibition = t(RIN_PROHIBITION_LABELS[interdit_type]);
  return {
    id,
    interdit_label: is_current(finding) ? prohibition : t('seo.rin_fields.removed', { prohibition }),
    detecteur_label: t(RIN_DETECTOR_LABELS[detecteur]),
    extrait,
    article: document_title || `${document_id.slice(0, 8)}…`,
  };
}

/** The types come in the order of their first finding. */
export function count_findings(findings: readonly Pick<RinFinding, 'interdit_type' | 'document_id'>[]) {
  // A Map iterates in insertion order, which gives the order promised above. For superlatif,
  // promesse_resultat, superlatif it yields superlatif 2, then promesse_resultat 1. Articles are
  // counted once each, through the Set of their ids.
  const by_type = new Map<RinForbiddenType, number>();
  for (const { interdit_type } of findings) by_type.set(interdit_type, (by_type.get(interdit_type) ?? 0) + 1);
  return { by_type: [...by_type], articles: new Set(findings.map(({ document_id }) => document_id)).size };
}

/**
 * Takes a fraction, not a percentage: 0.125 gives 13%. Zero is a known value and shows 0%, while
 * null and undefined show a dash. Nothing is clamped, so 1.2 gives 120%.
 */
export function format_ratio_percent(ratio: number | null | undefined): string {
  if (ratio === null || ratio === undefined) return '—';
  // 0.285 * 100 is slightly below 28.5, and a half must round up.
  return `${Math.round(Number((ratio * 100).toFixed(6)))}%`;
}

export type H1ConflictRow = ReturnType<typeof conflict_row>;
/**
 * The query identifies the conflict, so it serves both as the row id and as the pair_key that is
 * sent when the conflict is dismissed.
 */
export function conflict_row({ query, pages, is_faux_negatif }: GscConflict, t: Translate) {
  return {
    id: query,
    statut_label: t(is_faux_negatif ? 'seo.h1_panel.false_negative' : 'seo.h1_panel.anticipated'),
    query,
    pages_label: pages.join(', '),
    is_faux_negatif,
    pair_key: query,
  };
}

export type H1PhantomRow = ReturnType<typeof phantom_pair_row>;
export function phantom_pair_row(pair: GscPhantomPair) {
  // The order of the two ids matters: the same documents swapped would give another key, and this
  // key is what a dismissal sends.
  const pair_key = `${pair.document_id_a}|${pair.document_id_b}`;
  return {
    id: pair_key,
    similarity_label: format_ratio_percent(pair.similarity),
    page_a: pair.page_a ?? '—',
    page_b: pair.page_b ?? '—',
    pair_key,
  };
}

/**
 * Rounds to a millionth of a euro and keeps an unknown amount as null, so it cannot pass for a
 * cost of zero.
 */
export function round_eur_micro(amount: number | null | undefined): number | null {
  return amount === null || amount === undefined ? null : Math.round(amount * 1e6) / 1e6;
}

export type ArticleRoiRow = ReturnType<typeof article_roi_row>;
/** A delta stays null when one side has no search data: a zero would claim that nothing changed. */
export function article_roi_row(article: ArticleReturnRow, t: Translate) {
  // Only null or undefined titles and pages are replaced. The two etat fields hold fixed words
  // that do not go through t, and are empty when there is nothing to report.
  return {
    id: article.document_id,
    title: article.title ?? t('seo.roi_panel.untitled'),
    page: article.page ?? '—',
    inference_cost_eur: round_eur_micro(article.inference_cost_eur),
    delta_clicks: article.delta_clicks,
    delta_impressions: article.delta_impressions,
    delta_position: article.delta_position,
    etat_cout: article.cost_alert ? 'alerte' : '',
    etat_tarif: article.missing_price ? 'manquant' : '',
  };
}
