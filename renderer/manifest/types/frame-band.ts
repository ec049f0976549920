export type FrameBandTone = 'structure' | 'sidebar';

const TONE_CLASSES: Record<FrameBandTone, string> = {
  structure: 'bg-surface-structure',
  sidebar: 'bg-surface-sidebar',
};

/** The header band of a pane, a widget or a toolbar: as high as the bars of the frame, at every density. */
export function frame_band_classes({ tone }: { tone?: FrameBandTone } = {}): string {
  return `flex min-h-(--frame) shrink-0 items-center gap-2 border-border-subtle border-b ${frame_band_tone_class(tone)}`;
}

export function frame_band_tone_class(tone: FrameBandTone = 'structure'): string {
  return TONE_CLASSES[tone];
}
