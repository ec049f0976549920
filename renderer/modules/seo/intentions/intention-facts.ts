/*
 * Turns the loosely typed parts of intentions and briefs into values that the screens can render
 * without checks of their own. Values of the wrong type are dropped rather than reported, so a
 * malformed record shows less instead of breaking the screen.
 */
import type { SeoBrief } from '#contract/seo/briefs-and-publication.ts';
import type { SeoIntention } from '#contract/seo/gate-and-intentions.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

const text_or_none = (value: unknown) => (typeof value === 'string' ? value : undefined);

/** Reads what the screens use from the free-form parts of an intention. */
export function intention_facts(intention: SeoIntention) {
  const { mots_cles_candidats, mot_cle_retenu, volumetrie, redaction } = intention.metadata;
  // A value that is not an array counts as no candidates. Below, the Set keeps the first of equal
  // keywords, which matters because the keyword buttons use them as React keys.
  const listed: unknown[] = Array.isArray(mots_cles_candidats) ? mots_cles_candidats : [];
  return {
    is_idea: intention.source_entree === 'idee',
    candidates: [...new Set(listed.filter((keyword) => typeof keyword === 'string'))],
    retained_keyword: text_or_none(mot_cle_retenu),
    stored_volume: volumetrie,
    document_id: intention.document_id ?? undefined,
    is_being_checked: intention.is_being_checked ?? false,
    review: redaction,
  };
}

export function format_search_volume(record: unknown, t: Translate): string {
  // Object() turns null and undefined into an empty object, where destructuring them directly
  // would throw.
  const { volume, cpc, competition, kgr } = Object(record);
  // Testing the type and not the truth of each value keeps a volume of 0, which gives a non-empty
  // text and so survives the filter.
  const parts = [
    typeof volume === 'number' && t('seo.intentions_panel.volume_searches', { count: String(volume) }),
    typeof cpc === 'number' && t('seo.intentions_panel.volume_cpc', { value: String(cpc) }),
    typeof competition === 'number' && t('seo.intentions_panel.volume_competition', { value: String(competition) }),
    typeof kgr === 'number' && t('seo.intentions_panel.volume_kgr', { value: String(kgr) }),
  ];
  return parts.filter(Boolean).join(' · ') || t('seo.intentions_panel.volume_resolved');
}

/** The sentences that the article should put into words, each once. */
export function brief_verbalisations({ relations }: Pick<SeoBrief, 'relations'>): string[] {
  // A relation that is null, plain text or without a string sentence becomes '' here, and the next
  // line drops it.
  const texts = relations.map((relation) => text_or_none(Object(relation).verbalisation) ?? '');
  return [...new Set(texts.filter((text) => text.trim() !== ''))];
}
