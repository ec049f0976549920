import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';

export type { BadgeTone };

export type BadgeSize = 'default' | 'compact';

export const BADGE_BASE_CLASSES =
  'inline-flex items-center gap-1 whitespace-nowrap rounded-sm border text-meta font-normal leading-none';

export const BADGE_DEFAULT_SIZE_CLASSES = 'h-[22px] px-2';

/** Follows the row height, but never falls below 18 px. */
export const BADGE_COMPACT_HEIGHT_CLASSES = 'h-[max(calc(var(--row-h)-4px),18px)] shrink-0';
export const BADGE_COMPACT_PADDING_CLASSES = 'px-[calc(var(--spacing-1)*1.5)]';

export function badge_size_classes(size: BadgeSize = 'default'): string {
  if (size !== 'compact') return BADGE_DEFAULT_SIZE_CLASSES;
  return `${BADGE_COMPACT_HEIGHT_CLASSES} ${BADGE_COMPACT_PADDING_CLASSES}`;
}

/** Pale background, text and border of the tone. */
export const BADGE_TONE_CLASSES: Record<BadgeTone, string> = {
  success: 'border-(--badge-border-success) bg-(--badge-bg-success) text-(--badge-text-success)',
  warning: 'border-(--badge-border-warning) bg-(--badge-bg-warning) text-(--badge-text-warning)',
  error: 'border-(--badge-border-error) bg-(--badge-bg-error) text-(--badge-text-error)',
  info: 'border-(--badge-border-info) bg-(--badge-bg-info) text-(--badge-text-info)',
  confidential: 'border-(--badge-border-confidential) bg-(--badge-bg-confidential) text-(--badge-text-confidential)',
  candidate: 'border-(--badge-border-candidate) bg-(--badge-bg-candidate) text-(--badge-text-candidate)',
  neutral: 'border-(--badge-border-neutral) bg-(--badge-bg-neutral) text-(--badge-text-neutral)',
};

/** The full colour of the tone under light text. */
export const BADGE_SOLID_TONE_CLASSES: Record<BadgeTone, string> = {
  success: 'border-success bg-success text-text-inverse',
  warning: 'border-warning bg-warning text-text-inverse',
  error: 'border-error bg-error text-text-inverse',
  info: 'border-info bg-info text-text-inverse',
  confidential: 'border-confidential bg-confidential text-text-inverse',
  candidate: 'border-candidate bg-candidate text-text-inverse',
  neutral: 'border-text-secondary bg-text-secondary text-text-inverse',
};

/** A proposed value; used together with a transparent background. */
export const BADGE_PROPOSED_CLASSES = 'border-dashed border-(length:--badge-border-proposed-width)';

/** A process that waits or runs. */
export const BADGE_PROCESS_CLASSES = 'border-dashed border-(length:--badge-process-border-width)';

/** The buttons laid over the end of a chip, which must be a positioned element. */
export const BADGE_ACTIONS_CLASSES =
  'absolute inset-y-0 end-0 flex items-center gap-(--badge-action-gap) rounded-e-sm border-s border-current/40 bg-surface-raised ps-(--badge-action-sep-pad) pe-px';

export const BADGE_ACTION_BUTTON_CLASSES =
  'inline-flex size-[calc(var(--row-btn-size)-4px)] shrink-0 cursor-pointer items-center justify-center rounded-full text-inherit transition-colors duration-fast hover:bg-text-primary/8 [&_svg]:size-[calc(var(--row-btn-glyph)*0.8)]';
