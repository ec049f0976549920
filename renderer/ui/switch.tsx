/*
 * Draws a Radix switch in two sizes, with an extra look for "partly on". Radix holds the state and
 * publishes it as `data-state`, which moves the thumb and colours the track; the mixed look is
 * worked out here on each render and laid over the unchecked one. The caller's `className` is
 * merged last.
 */
import { Switch as SwitchPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { useKeptFocus } from './kept-focus.ts';
import { merge_classes } from './merge-classes.ts';
import { SWITCH_THUMB_CLASSES, SWITCH_TRACK_CLASSES, type SwitchSize } from './switch-classes.ts';

/**
 * The room left for the thumb is width less height, since the same 6 px come off both: 36 - 20 =
 * 16.
 */
const THUMB_TRAVEL_CLASSES: Record<SwitchSize, string> = {
  md: 'data-[state=checked]:translate-x-[calc(var(--switch-w)-var(--switch-h))]',
  sm: 'data-[state=checked]:translate-x-(--switch-travel-sm)',
};

/**
 * Half the full travel, without a `data-state` condition: it must be applied only while the switch
 * is not checked.
 */
const MIXED_THUMB_CLASSES: Record<SwitchSize, string> = {
  md: 'translate-x-[calc((var(--switch-w)-var(--switch-h))/2)] ring-1 ring-accent',
  sm: 'translate-x-[calc(var(--switch-travel-sm)/2)] ring-1 ring-accent',
};

/** An invisible layer over track and border that makes the target at least `--target-min` tall. */
const HIT_AREA_CLASSES =
  'relative after:absolute after:inset-x-[calc(-1*var(--switch-border-w))] after:inset-y-[calc(-1*(var(--switch-hit-y)+var(--switch-border-w)))]';

/**
 * Half of what the small track lacks in height: with a target of 24 px and a track of 16 px, 4 px
 * above and below. `max` keeps a taller track from shrinking the layer.
 */
const HIT_REACH_CLASSES: Record<SwitchSize, string> = {
  md: '',
  sm: '[--switch-hit-y:max(0px,(var(--target-min)-var(--switch-h-sm))/2)]',
};

export type SwitchProps = ComponentProps<typeof SwitchPrimitive.Root> & {
  size?: SwitchSize;
  /** Off, but some of what it controls is on. Visual only: it is announced as "off". */
  mixed?: boolean;
};

function SwitchRoot({ size = 'md', mixed = false, className, ...given }: SwitchProps) {
  const props = useKeptFocus(given);
  // Judged by the `checked` prop, not by state that Radix keeps from `defaultChecked`.
  const shows_mixed = mixed && !given.checked;
  return (
    <SwitchPrimitive.Root
      data-slot="root"
      data-size={size}
      data-mixed={shows_mixed ? 'true' : undefined}
      {...props}
      className={merge_classes(
        SWITCH_TRACK_CLASSES[size],
        HIT_AREA_CLASSES,
        HIT_REACH_CLASSES[size],
        'cursor-default data-[state=checked]:border-accent data-[state=checked]:bg-accent',
        DISABLED_CLASSES,
        shows_mixed && 'border-accent bg-accent-subtle',
        className,
      )}
    >
      <SwitchPrimitive.Thumb
        data-slot="thumb"
        className={merge_classes(
          SWITCH_THUMB_CLASSES[size],
          THUMB_TRAVEL_CLASSES[size],
          shows_mixed && MIXED_THUMB_CLASSES[size],
        )}
      />
    </SwitchPrimitive.Root>
  );
}

export const Switch = { Root: SwitchRoot };
