import { capitalized } from '#contract/kit/letter-forms.ts';
import type { SeoPositioning } from '#contract/seo/ideas-and-site-reads.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

export const POSITIONING_LABELS: ReadonlyMap<string, TextKey> = new Map<SeoPositioning, TextKey>([
  ['gap', 'seo.idea_fields.positioning_gap'],
  ['cannibalisation', 'seo.idea_fields.positioning_cannibalization'],
  ['ocean_bleu', 'seo.idea_fields.positioning_blue_ocean'],
  ['avantage', 'seo.idea_fields.positioning_advantage'],
  ['parite', 'seo.idea_fields.positioning_parity'],
]);

/** In the current language. A person may write any positioning into a brief: it is then shown as written. */
export function positioning_label(code: string | null | undefined): string {
  if (!code) return '—';
  const key = POSITIONING_LABELS.get(code);
  return key ? translate(key) : capitalized(code);
}
