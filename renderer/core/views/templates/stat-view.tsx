/*
 * Reduces the rows to one figure through `stat_projection` and shows it in a `StatTile`, with a
 * detail that the caller's caption can replace.
 */
import { useMemo } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { MISSING_VALUE_TEXT } from '../charts/types.ts';
import { STAT_AGGREGATE_LABELS, stat_projection } from '../model/stat.ts';
import { StatTile } from './stat-card.tsx';
import type { StatViewProps } from './types.ts';

/** The number of rows, or the sum or average of a number field. */
export function StatView({ descriptors, data, statMeasureKey, statAggregate, statCaption, fullscreen }: StatViewProps) {
  const t = useTranslate();
  const stat = useMemo(
    () => stat_projection(data, descriptors, { statMeasureKey, statAggregate }),
    [data, descriptors, statMeasureKey, statAggregate],
  );
  // The caption receives the whole projection, so it can choose a tone from the value. One that
  // sets only a tone keeps the default detail.
  const caption = statCaption?.(stat);
  // Without a measure there is no default detail. With one it reads like "Somme — Honoraires".
  const default_detail = stat.measure && `${t(STAT_AGGREGATE_LABELS[stat.aggregate])} — ${stat.measure.label}`;
  // Only a null or undefined value becomes the placeholder; zero is shown as 0.
  return (
    <div
      data-slot="stat-view"
      className={`flex h-full min-h-0 min-w-0 flex-1 items-center-safe px-3 py-2 ${fullscreen ? 'justify-center text-center' : ''}`}
    >
      <StatTile
        value={stat.value ?? MISSING_VALUE_TEXT}
        detail={caption?.detail ?? default_detail}
        tone={caption?.tone}
      />
    </div>
  );
}
