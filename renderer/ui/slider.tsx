/*
 * Draws the Radix slider with its track, its filled range and as many thumbs as there are values.
 */
import { Slider as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { merge_classes } from './merge-classes.ts';

/**
 * The primitive takes lists only; here a slider with one thumb may start from a bare number.
 * `value` stays a list.
 */
export type SliderProps = Omit<ComponentProps<typeof Primitive.Root>, 'defaultValue'> & {
  defaultValue?: number | number[];
};

/** A range slider with one thumb for each value, unless the thumbs are given as children. */
function Root({ value, defaultValue, className, children, 'aria-label': label, ...props }: SliderProps) {
  const initial = typeof defaultValue === 'number' ? [defaultValue] : defaultValue;
  // A controlled `value` counts before the starting one: [20, 80] gives two thumbs. With neither,
  // or with an empty list, one thumb is still drawn. Each thumb carries the label, since the thumb
  // is what has the slider role.
  const positions = Array.from({ length: Math.max(1, (value ?? initial)?.length ?? 1) }, (_, index) => index);
  return (
    <Primitive.Root
      data-slot="root"
      value={value}
      defaultValue={initial}
      className={merge_classes(
        'relative flex h-5 w-full touch-none select-none items-center data-disabled:cursor-not-allowed data-disabled:opacity-60',
        className,
      )}
      {...props}
    >
      <Primitive.Track data-slot="track" className="relative h-1 grow rounded-full bg-surface-sunken">
        <Primitive.Range data-slot="range" className="absolute h-full rounded-full bg-accent" />
      </Primitive.Track>
      {children ??
        positions.map((position) => (
          <Primitive.Thumb
            key={position}
            data-slot="thumb"
            aria-label={label}
            className="block size-4 rounded-full border-2 border-accent bg-surface-elevated shadow-sm transition-transform duration-fast not-data-disabled:hover:scale-110"
          />
        ))}
    </Primitive.Root>
  );
}

export const Slider = { Root };
