/*
 * Reduces a WordPress status and the dry-run flag to one of five display states, whose label and
 * badge tone are then looked up in the two records.
 */
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';

export type PublicationState = 'simulation' | 'publie' | 'programme' | 'erreur' | 'brouillon';

export const PUBLICATION_STATE_LABELS: Record<PublicationState, TextKey> = {
  simulation: 'seo.publication_fields.state_simulation',
  publie: 'seo.publication_fields.state_published',
  programme: 'seo.publication_fields.state_scheduled',
  erreur: 'seo.publication_fields.state_error',
  brouillon: 'seo.publication_fields.state_draft',
};

export const PUBLICATION_STATE_TONES: Record<PublicationState, BadgeTone> = {
  simulation: 'info',
  publie: 'success',
  programme: 'info',
  erreur: 'error',
  brouillon: 'warning',
};

/**
 * "draft" has no entry because it is covered by the fallback below.
 */
const STATES_BY_STATUS = new Map<string, PublicationState>([
  ['simulated', 'simulation'],
  ['publish', 'publie'],
  ['future', 'programme'],
  ['error', 'erreur'],
]);

/**
 * The dry-run flag wins: "publish" with dry_run true is a simulation. An unlisted status counts as
 * a draft, never as published.
 */
export function publication_state(wp_status: string, dry_run: boolean): PublicationState {
  return dry_run ? 'simulation' : (STATES_BY_STATUS.get(wp_status) ?? 'brouillon');
}
