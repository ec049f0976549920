/**
 * Tailwind class strings for the track and the thumb of a switch, in two tables keyed by the same
 * size, so a new size needs an entry in both.
 */
export type SwitchSize = 'md' | 'sm';

/** Tracks at rest, shared with the decorative switch of menu items. */
export const SWITCH_TRACK_CLASSES: Record<SwitchSize, string> = {
  md: 'inline-flex h-(--switch-h) w-(--switch-w) shrink-0 items-center rounded-full border border-border-strong bg-surface-sunken p-0.5 transition-colors duration-base',
  sm: 'inline-flex h-(--switch-h-sm) w-(--switch-w-sm) shrink-0 items-center rounded-full border border-border-strong bg-surface-sunken p-0.5 transition-colors duration-base',
};

/**
 * Height less 6 px, for 2 px of padding and 1 px of border at either side: 20 gives 14.
 */
export const SWITCH_THUMB_CLASSES: Record<SwitchSize, string> = {
  md: 'block size-[calc(var(--switch-h)-6px)] rounded-full bg-surface-elevated forced-colors:bg-[CanvasText] shadow-sm transition-transform duration-base',
  sm: 'block size-[calc(var(--switch-h-sm)-6px)] rounded-full bg-surface-elevated forced-colors:bg-[CanvasText] shadow-sm transition-transform duration-base',
};
