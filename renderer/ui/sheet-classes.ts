/** The background of sheet bodies. */
export const ELEVATED_SURFACE_CLASS = 'bg-surface-elevated';

/** The frame of a record sheet with labels at the left and values at the right. */
export const TRANSPOSED_SHEET_CLASSES = {
  /** A section's body. A grid in it may run under the padding by a negative margin of `--transposed-bleed`. */
  conteneur: `${ELEVATED_SURFACE_CLASS} px-(--transposed-gutter) [--transposed-bleed:var(--transposed-gutter)]`,
  /** A line under a band whose text starts where the band's title starts. */
  sous_titre: `${ELEVATED_SURFACE_CLASS} ps-[calc(var(--transposed-gutter)+var(--section-band-text-inset))] pe-(--transposed-gutter)`,
  /** Extends to the edges of a padded row panel, and to its top when the sheet comes first. Nested sheets don't. */
  racine:
    '-mx-(--row-panel-bleed) mt-[calc(var(--row-panel-bleed)*var(--row-panel-opening)*-1)] [--sheet-top-rule:calc(1px*(1-var(--row-panel-opening)))] *:[--row-panel-bleed:0px] *:[--row-panel-opening:0]',
};
