/*
 * Turns coverage lines into table rows and describes the columns that show them. `coverage_row`
 * keeps the raw fields, which the decisions need, and adds translated `_affiche` fields, which the
 * columns point to by key. `awaits_decision` is the single rule behind both the decision label and
 * the row buttons, so the two cannot disagree.
 */
import { FANOUT_THEMES_MAX, type SeoCoverageLine } from '#contract/seo/coverage-and-findings.ts';
import type { SeoGateStage, SeoIntentionStatus } from '#contract/seo/gate-and-intentions.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { INTENTION_STATUS_LABELS, SEO_VERDICT_TONES } from '../data/intention-labels.ts';
import { status_with_post } from '../data/publication-state.ts';

/**
 * The third group must start with 1 to 5 and the fourth with 8, 9, a or b, so a group such as
 * `7abc` in third place is refused. Letters may be in either case.
 */
export const DOCUMENT_UUID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

const COVERAGE_STAGE_LABELS: Record<SeoGateStage, TextKey> = {
  ontologie: 'seo.coverage_plan_panel.stage_ontology',
  serp_similaire: 'seo.coverage_plan_panel.stage_serp_similar',
  embeddings: 'seo.coverage_plan_panel.stage_embeddings',
};

/**
 * The three entries must follow the spread, or the general labels would overwrite them.
 */
const COVERAGE_STATUS_LABELS: Record<SeoIntentionStatus, TextKey> = {
  ...INTENTION_STATUS_LABELS,
  idee: 'seo.coverage_plan_panel.status_to_arbitrate',
  briefe: 'seo.coverage_plan_panel.status_kept',
  abandonne: 'seo.coverage_plan_panel.status_discarded',
};

const COMPACT_TEXT = { type: 'text', columnWidth: 'compact' } as const;

export type CoverageRow = ReturnType<typeof coverage_row>;

/**
 * Both conditions matter: an `idee` whose line ended in `erreur` has no judgement to decide on.
 */
export const awaits_decision = ({ statut, statut_intention }: SeoCoverageLine) =>
  statut_intention === 'idee' && statut === 'juge';

export function coverage_row(line: SeoCoverageLine, t: Translate) {
  // A line without a verdict gets `erreur`, which has its own entry in the verdict column's
  // `enumValues`. A line without a deciding stage shows a dash.
  return {
    ...line,
    verdict_affiche: line.verdict ?? 'erreur',
    etage_affiche: line.etage_decisionnaire ? t(COVERAGE_STAGE_LABELS[line.etage_decisionnaire]) : '—',
    statut_affiche: status_with_post(
      t(COVERAGE_STATUS_LABELS[line.statut_intention]),
      { statut: line.statut_intention, wp_status: line.wp_status },
      t,
    ),
    decision_affiche: t(decision_label(line)),
  };
}

/**
 * For example, `idee` with `juge` is pending, `idee` with `erreur` is a failed traversal, and
 * `briefe` with `juge` is already decided.
 */
function decision_label(line: SeoCoverageLine): TextKey {
  if (awaits_decision(line)) return 'seo.coverage_plan_panel.pending_decision';
  if (line.statut === 'erreur') return 'seo.coverage_plan_panel.traversal_failed';
  return 'seo.coverage_plan_panel.already_decided';
}

export function coverage_columns(t: Translate): FieldDescriptor[] {
  const enumValues: FieldDescriptor['enumValues'] = [
    { value: 'creer', label: t('seo.coverage_plan_panel.verdict_create'), tone: SEO_VERDICT_TONES.creer },
    { value: 'enrichir', label: t('seo.coverage_plan_panel.verdict_enrich'), tone: SEO_VERDICT_TONES.enrichir },
    { value: 'conflit', label: t('seo.coverage_plan_panel.verdict_conflict'), tone: SEO_VERDICT_TONES.conflit },
    { value: 'erreur', label: t('seo.coverage_plan_panel.verdict_error'), tone: 'neutral' },
  ];
  return [
    { key: 'theme', label: t('seo.coverage_plan_panel.column_theme'), type: 'text' },
    { key: 'verdict_affiche', label: t('seo.coverage_plan_panel.column_verdict'), type: 'enum', enumValues },
    { key: 'etage_affiche', label: t('seo.coverage_plan_panel.column_stage'), ...COMPACT_TEXT },
    { key: 'statut_affiche', label: t('seo.coverage_plan_panel.column_status'), ...COMPACT_TEXT },
    { key: 'decision_affiche', label: t('seo.coverage_plan_panel.column_decision'), ...COMPACT_TEXT },
  ];
}

/** The typed number of themes, brought within its bounds. A text that is no number keeps the previous one. */
export function typed_leads(text: string, previous: number): number {
  // `parseInt` reads leading digits, so `3.7` gives 3. A typed 0 becomes 1, a number above the
  // maximum becomes the maximum, and an emptied field keeps the previous value.
  const value = Number.parseInt(text, 10);
  return Number.isFinite(value) ? Math.min(Math.max(value, 1), FANOUT_THEMES_MAX) : previous;
}
