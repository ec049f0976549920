import type { DuplicateNeighbour, DuplicateVerdictDetails } from '#contract/documents/duplicate-verdict.ts';
import { DOUBLON_ACQUITTE_MAX, type DuplicateAcknowledgement } from '#contract/documents/ingest.ts';
import { read_date } from '#renderer/core/views/cells/date-typing.ts';
import { on_local_clock } from '#renderer/core/views/model/calendar-days.ts';
import { DEFAULT_DATE_PATTERN, format_display_date } from '#renderer/core/views/model/date-patterns.ts';
import { partial_date_text } from '#renderer/core/views/model/date-precision.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

const EXACT_TEXTS: Partial<Record<DuplicateVerdictDetails['verdict'], { description: TextKey; detail: TextKey }>> = {
  exact_actif: {
    description: 'documentation.duplicate_messages.description_exact_active',
    detail: 'documentation.duplicate_messages.detail_exact_active',
  },
  exact_en_cours: {
    description: 'documentation.duplicate_messages.description_exact_in_progress',
    detail: 'documentation.duplicate_messages.detail_exact_in_progress',
  },
  exact_en_corbeille: {
    description: 'documentation.duplicate_messages.description_exact_in_trash',
    detail: 'documentation.duplicate_messages.detail_exact_in_trash',
  },
};

/** The same content cannot be active twice; about any other duplicate the user decides. */
export function duplicate_state({ verdict }: DuplicateVerdictDetails): 'doublon_exact' | 'a_valider' {
  return verdict === 'exact_actif' || verdict === 'exact_en_cours' ? 'doublon_exact' : 'a_valider';
}

/** What a deposit must carry to be added despite this verdict; null when it cannot be added. */
export function duplicate_acknowledgement(details: DuplicateVerdictDetails): DuplicateAcknowledgement | null {
  const ids = details.voisins.map(({ document_id }) => document_id).filter(Boolean);
  if (duplicate_state(details) === 'doublon_exact' || ids.length === 0) return null;
  return { documents_ecartes: ids.slice(0, DOUBLON_ACQUITTE_MAX) };
}

export function format_percent(ratio: number | null | undefined): string | null {
  return typeof ratio === 'number' && Number.isFinite(ratio) ? `${Math.round(ratio * 100)} %` : null;
}

/** Texts that differ somewhere, or may do so further on, are never said to be the same. */
const LIKENESS_MAX = 0.99;

export function duplicate_title({ titre, document_date, cree_le }: DuplicateNeighbour): string {
  const day = document_date ?? on_local_clock(cree_le);
  const known = read_date(day);
  const partial = known && partial_date_text(known.first_day, known.precision);
  const date = partial ?? format_display_date(day, DEFAULT_DATE_PATTERN);
  return `« ${titre} » (${date})`;
}

export function duplicate_description({ verdict, voisins: [nearest] }: DuplicateVerdictDetails): string {
  const name = nearest ? duplicate_title(nearest) : translate('documentation.duplicate_messages.fallback_neighbour');
  const exact = EXACT_TEXTS[verdict];
  if (exact) return translate(exact.description, { name });
  const has_same_text = nearest?.similarite === 1 && !nearest.debut_seul;
  if (has_same_text) return translate('documentation.duplicate_messages.description_same_text', { name });
  const percent = format_percent(nearest?.similarite && Math.min(nearest.similarite, LIKENESS_MAX));
  if (!percent) return translate('documentation.duplicate_messages.description_resembles', { name });
  return nearest?.debut_seul
    ? translate('documentation.duplicate_messages.description_similar_beginning', { percent, name })
    : translate('documentation.duplicate_messages.description_similar', { percent, name });
}

/** The sentences that follow the description. */
export function duplicate_details({ verdict, seuil, voisins, mesure, fichier_origine }: DuplicateVerdictDetails) {
  const exact = EXACT_TEXTS[verdict];
  const others = voisins.slice(1).map(duplicate_title);
  return [
    verdict === 'quasi' &&
      translate('documentation.duplicate_messages.detail_threshold', { threshold: format_percent(seuil) ?? '' }),
    exact && translate(exact.detail),
    others.length > 0 &&
      translate('documentation.duplicate_messages.others_concerned', {
        count: others.length,
        names: others.join(', '),
      }),
    mesure.scan_plafonne && translate('documentation.duplicate_messages.detail_scan_capped'),
    fichier_origine === 'attache' && translate('documentation.duplicate_messages.detail_file_attached'),
  ].filter((sentence) => typeof sentence === 'string');
}

/** Null when every candidate is shown. */
export function duplicate_candidates_total(count: number, is_lower_bound: boolean, shown: number): string | null {
  if (is_lower_bound) return translate('documentation.duplicate_messages.candidates_total_at_least', { count });
  return count > shown ? translate('documentation.duplicate_messages.candidates_total', { count }) : null;
}
