import { QUIET_HOVER_CLASSES } from './button.tsx';
import { merge_classes } from './merge-classes.ts';

/** A band is a header strip: the header row of a table, the title of a section of a record sheet. */
export const BAND_STYLES = {
  fond: 'bg-surface-structure',
  filet: 'border-b border-border-subtle',
  /** Grows when its content wraps. */
  hauteur_flux: 'min-h-(--row-h)',
  /** Never grows. */
  hauteur_piste: 'h-(--row-h)',
  typo: 'font-semibold text-meta uppercase tracking-wide',
};

export const BAND_TEXT_TONES = {
  titre: 'text-text-primary',
  colonne: 'text-text-secondary',
};

/** The font weight of a band, for measuring text: the token, and its fallback value. */
export const FONT_WEIGHT_SEMIBOLD = { jeton: '--font-weight-semibold', repli: 600 };

export function band_row_classes(kind: 'flux' | 'piste' = 'flux'): string {
  const height = kind === 'piste' ? BAND_STYLES.hauteur_piste : BAND_STYLES.hauteur_flux;
  return merge_classes(height, BAND_STYLES.fond, BAND_STYLES.filet);
}

export function band_text_classes(part: keyof typeof BAND_TEXT_TONES): string {
  return merge_classes(BAND_STYLES.typo, BAND_TEXT_TONES[part]);
}

/** The parts of a section band. */
export const SECTION_BAND_CLASSES = {
  rangee: merge_classes(band_row_classes(), 'px-(--transposed-gutter)'),
  ecart: 'gap-(--section-band-gap)',
  icone: 'size-(--section-band-icon) shrink-0 text-text-primary',
  titre: merge_classes('min-w-0 truncate', band_text_classes('titre')),
  suffixe: 'shrink-0 font-normal text-meta text-text-secondary normal-case tracking-normal',
  fleche: 'size-(--section-band-icon) shrink-0 text-text-secondary',
  survol: QUIET_HOVER_CLASSES,
};

/** The title of a foldable block: a quiet section heading, or the same lettering as the rows around it. */
export function disclosure_title_classes(variant: 'section' | 'row' = 'section', nested = false): string {
  if (variant === 'row') return 'truncate text-body text-text-primary';
  if (nested) return 'truncate font-medium text-small text-text-secondary';
  return 'truncate font-medium text-meta text-text-secondary uppercase tracking-wide';
}
