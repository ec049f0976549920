/*
 * Draws a small label as a `span` whose colours come from a tone and a variant, and whose border
 * tells of a proposal or a process. The class lists come from `badge-tones.ts`; the component only
 * picks and orders them. It keeps no state.
 */
import type { ComponentProps } from 'react';
import {
  BADGE_BASE_CLASSES,
  BADGE_PROCESS_CLASSES,
  BADGE_PROPOSED_CLASSES,
  BADGE_SOLID_TONE_CLASSES,
  BADGE_TONE_CLASSES,
  type BadgeSize,
  type BadgeTone,
  badge_size_classes,
} from './badge-tones.ts';
import type { GlyphComponent } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';

export type BadgeProps = ComponentProps<'span'> & {
  tone?: BadgeTone;
  variant?: 'soft' | 'solid';
  size?: BadgeSize;
  /**
   * Null draws no icon, just as leaving it out does.
   */
  icon?: GlyphComponent | null;
  /** "proposed" draws a hollow, dashed badge. */
  state?: string | null;
  /** Any value draws a dashed border, "running" makes it move. */
  processState?: string | null;
};

export function Badge({
  tone = 'neutral',
  variant = 'soft',
  size = 'default',
  icon: Glyph,
  state,
  processState,
  className,
  children,
  ...attributes
}: BadgeProps) {
  // Other states change no class and show up only in `data-approbation`.
  const proposed = state === 'proposed';
  // Light text would vanish on the transparent background of a proposal.
  const tones = variant === 'solid' && !proposed ? BADGE_SOLID_TONE_CLASSES : BADGE_TONE_CLASSES;
  // Later classes are meant to override earlier ones: `bg-transparent` follows the tone, the solid
  // border of "running" follows the dashed one, and the caller's `className` comes last. An empty
  // `processState` adds no dashes. The attributes are spread after the `data-` ones, so a caller
  // can replace those.
  return (
    <span
      data-slot="badge"
      data-tone={tone}
      data-size={size}
      data-approbation={state ?? undefined}
      data-process-state={processState ?? undefined}
      className={merge_classes(
        BADGE_BASE_CLASSES,
        badge_size_classes(size),
        tones[tone],
        proposed && [BADGE_PROPOSED_CLASSES, 'bg-transparent'],
        processState && BADGE_PROCESS_CLASSES,
        processState === 'running' && 'relative border-transparent border-solid',
        className,
      )}
      {...attributes}
    >
      {Glyph && <Glyph className={size === 'compact' ? 'size-3' : 'size-[14px]'} />}
      {children}
    </span>
  );
}
