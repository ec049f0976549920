/*
 * Lists counts with a bar for each, scaled to the largest one, inside a `Widget` that receives the
 * remaining props unchanged. The line below the list, a total or the footnote, stays even when
 * there are no buckets.
 */
import type { ComponentProps, ReactNode } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Widget } from '#renderer/ui/widget.tsx';
import { useLocaleFormat } from '../model/locale-formats.ts';
import { sum_counts } from './chart-data.ts';

export type StatBucket = { key: string; count: number };

export type StatWidgetProps = Pick<
  ComponentProps<typeof Widget>,
  'title' | 'actions' | 'headingLevel' | 'className'
> & {
  /**
   * Keys must be unique, since each is also the React key of its row. Without `renderLabel` the
   * key itself is the label.
   */
  buckets: readonly StatBucket[];
  renderLabel?: (key: string) => ReactNode;
  emptyLabel?: string;
  /** Replaces the total line. */
  footnote?: string;
};

/** A ranking of counts as horizontal bars, in the order given. */
export function StatWidget({ buckets, renderLabel, emptyLabel, footnote, ...widget }: StatWidgetProps) {
  const t = useTranslate();
  const { format_number } = useLocaleFormat();
  // The full width stands for the largest count: 8 and 2 give bars of 100% and 25%. When the list
  // is empty or no count is above zero, the divisor becomes 1, so zeros give 0% and not NaN. A
  // negative count is held at 0% by the style below.
  const largest = buckets.reduce((most, { count }) => Math.max(most, count), 0) || 1;
  return (
    <Widget {...widget}>
      {buckets.length === 0 ? (
        <p data-slot="stat-empty" className="text-small text-text-secondary">
          {emptyLabel ?? t('core.stat_widget.no_data')}
        </p>
      ) : (
        <ul data-slot="stat-bars" className="flex flex-col gap-2">
          {buckets.map(({ key, count }) => (
            <li key={key} data-slot="stat-bar" className="flex flex-col gap-0.5">
              <div className="flex items-baseline justify-between gap-2 text-small">
                <span className="min-w-0 truncate">{renderLabel ? renderLabel(key) : key}</span>
                <span className="shrink-0 font-mono text-text-secondary">{format_number(count)}</span>
              </div>
              <div aria-hidden="true" className="h-[11px] overflow-hidden rounded-[2px] bg-surface-sunken">
                <div
                  data-slot="stat-bar-fill"
                  className="h-full rounded-[2px] bg-dataviz-serie-1"
                  style={{ width: `${Math.max(0, Math.round((count / largest) * 100))}%` }}
                />
              </div>
            </li>
          ))}
        </ul>
      )}
      <p
        data-slot={footnote === undefined ? 'stat-total' : 'stat-footnote'}
        className="mt-2 text-meta text-text-secondary"
      >
        {footnote ?? t('core.stat_widget.total', { count: sum_counts(buckets) })}
      </p>
    </Widget>
  );
}
