/*
 * Reduces the WordPress status of a post and the simulation flag to one of six display states,
 * each with a label and a tone. `status_with_post` uses the same reduction to add the state of the
 * post to the label of a deployed intention.
 */
import { WITHDRAWN_POST } from '#contract/seo/briefs-and-publication.ts';
import type { SeoIntentionStatus } from '#contract/seo/gate-and-intentions.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';

export type PublicationState = 'simulation' | 'publie' | 'programme' | 'erreur' | 'brouillon' | 'retire';

export const PUBLICATION_STATE_LABELS: Record<PublicationState, TextKey> = {
  simulation: 'seo.publication_fields.state_simulation',
  publie: 'seo.publication_fields.state_published',
  programme: 'seo.publication_fields.state_scheduled',
  erreur: 'seo.publication_fields.state_error',
  brouillon: 'seo.publication_fields.state_draft',
  retire: 'seo.publication_fields.state_withdrawn',
};

export const PUBLICATION_STATE_TONES: Record<PublicationState, BadgeTone> = {
  simulation: 'info',
  publie: 'success',
  programme: 'info',
  erreur: 'error',
  brouillon: 'warning',
  retire: 'warning',
};

/**
 * Keyed by plain string, so that any stored status can be looked up without a cast.
 */
const STATES_BY_STATUS = new Map<string, PublicationState>([
  ['simulated', 'simulation'],
  ['publish', 'publie'],
  ['future', 'programme'],
  ['error', 'erreur'],
  [WITHDRAWN_POST, 'retire'],
]);

/**
 * The flag wins over the status: 'publish' with `dry_run` gives 'simulation'. Otherwise a status
 * missing from the map, such as 'pending', counts as 'brouillon', so an unknown status is never
 * shown as published.
 */
export function publication_state(wp_status: string, dry_run: boolean): PublicationState {
  return dry_run ? 'simulation' : (STATES_BY_STATUS.get(wp_status) ?? 'brouillon');
}

/** "Déployé" alone would say that visitors can read the article, while its post may still be a draft. */
export function status_with_post(
  label: string,
  { statut, wp_status }: { statut: SeoIntentionStatus; wp_status?: unknown },
  t: Translate,
): string {
  // `wp_status` is unknown to the type checker, so this test also narrows it to a string. Without
  // one the label stays as it is.
  if (statut !== 'deploye' || typeof wp_status !== 'string') return label;
  const state = publication_state(wp_status, false);
  // A published post needs no detail. For 'future', the scheduled state's label is joined to the
  // status label.
  return state === 'publie'
    ? label
    : t('core.common.label_detail', { label, detail: t(PUBLICATION_STATE_LABELS[state]) });
}
