/*
 * Draws a figure with an optional line of detail, either bare as `StatTile` or inside a titled
 * `Widget` as `StatCard`.
 */
import type { ComponentProps } from 'react';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Widget } from '#renderer/ui/widget.tsx';
import { useLocaleFormat } from '../model/locale-formats.ts';
import { own_entry } from '../model/unknown-values.ts';
import type { StatTone } from './types.ts';

/**
 * A number is formatted for the locale; a string is shown as it is, which lets a caller pass a
 * placeholder for a missing value.
 */
export type StatTileProps = { value: number | string; detail?: string | null; tone?: StatTone; className?: string };

export type StatCardProps = StatTileProps & Pick<ComponentProps<typeof Widget>, 'title' | 'actions' | 'headingLevel'>;

/**
 * The tone colours the detail line only; the figure keeps its colour.
 */
const TONE_CLASSES = {
  success: 'text-(--badge-text-success)',
  warning: 'text-(--badge-text-warning)',
  neutral: 'text-text-secondary',
};

/** One large figure with a line of detail. */
export function StatTile({ value, detail, tone = 'neutral', className }: StatTileProps) {
  // Null or undefined leaves the detail line out, while an empty string still draws it.
  const { format_number } = useLocaleFormat();
  return (
    <div data-slot="stat-tile" className={merge_classes('flex min-w-0 flex-col gap-1 wrap-anywhere', className)}>
      <span data-slot="stat-value" className="font-semibold font-serif text-h1 tabular-nums leading-heading">
        {typeof value === 'number' ? format_number(value) : value}
      </span>
      {typeof detail === 'string' && (
        <span
          data-slot="stat-detail"
          data-tone={tone}
          className={merge_classes('text-small', own_entry(TONE_CLASSES, tone))}
        >
          {detail}
        </span>
      )}
    </div>
  );
}

/**
 * What is not named here goes to `Widget`, `className` included, so a class given to the card
 * styles the frame and not the tile.
 */
export function StatCard({ value, detail, tone, ...widget }: StatCardProps) {
  return (
    <Widget {...widget}>
      <StatTile value={value} detail={detail} tone={tone} />
    </Widget>
  );
}
