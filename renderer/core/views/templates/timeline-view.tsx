/*
 * Draws dated rows as marks on a horizontal time track. The view turns its rows into fractions
 * between the earliest and latest date, splits them into lanes, and hands each lane the smallest
 * gap that keeps two marks apart. That gap comes from two measured widths, so no lane is drawn
 * before they are known. Each lane then packs its own marks into rows and draws them in blocks.
 * The view holds the set of lanes whose row limit is lifted, and a lane asks for its own lifting
 * through a callback.
 */
import { useMemo, useRef, useState } from 'react';
import { group_by } from '#contract/kit/lists.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { band_row_classes, band_text_classes } from '#renderer/ui/band-classes.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useContainerWidth } from '#renderer/ui/container-width.ts';
import { EMPTY_CATEGORY_LABEL, EMPTY_VALUE_KEY, find_typed_field } from '../charts/chart-data.ts';
import { day_text } from '../model/calendar-days.ts';
import { format_date_pattern } from '../model/date-patterns.ts';
import { date_range, dated_rows } from './calendar-periods.ts';
import { EAGER_ROWS_MAX, NearView } from './near-view.tsx';
import { CountBadge, RowMark, TEMPLATE_CLASSES, TemplateFootnote, TemplateNote } from './template-parts.tsx';
import {
  pack_timeline_rows,
  position_rows,
  TIMELINE_ALL_LANE_ID,
  TIMELINE_MAX_ROWS,
  type TimelineLane,
  timeline_lanes,
  timeline_min_gap,
} from './timeline-packing.ts';
import type { TimelineViewProps } from './types.ts';
import { useAbsoluteDatePattern } from './use-date-pattern.ts';

/** A track is drawn in blocks of this many rows, each only while it is near the screen. */
const ROWS_PER_BLOCK = 4;

/**
 * The row height stays in a CSS variable: 3 rows give `calc(3 * var(--timeline-track-h))`.
 */
const track_height = (rows: number) => `calc(${rows} * var(--timeline-track-h))`;

/** Rows along a horizontal track by their date, in lanes when the view is grouped by a list of values. */
export function TimelineView(props: TimelineViewProps) {
  const { descriptors, data, pivotKey, groupKey } = props;
  const t = useTranslate();
  const pattern = useAbsoluteDatePattern();
  // Ids of the lanes shown without a row limit. Ids are only added, so a lane stays stacked until
  // the view unmounts, even when its rows change.
  const [stacked, set_stacked] = useState<ReadonlySet<string>>(new Set());
  const track = useRef<HTMLDivElement>(null);
  const probe = useRef<HTMLDivElement>(null);
  // The probe is as wide as the widest mark allowed, which turns a CSS variable into a measured
  // number. A track of 1000 and a probe of 200 give 200 / 800 = 0.25.
  const gap = timeline_min_gap(useContainerWidth(track), useContainerWidth(probe));

  const dated = useMemo(() => dated_rows(data, descriptors, pivotKey), [data, descriptors, pivotKey]);
  const range = useMemo(() => date_range(dated), [dated]);
  const lane_field = find_typed_field(descriptors, groupKey, ['enum']);
  // Fractions are taken over all dated rows before the split, so one date stands at the same place
  // in different lanes. `position_rows` returns a new array, so sorting it in place leaves the
  // memoized `dated` untouched.
  const lanes = useMemo(() => {
    // Sorted here once, the lanes are packed in linear time at each new width.
    const items = position_rows(dated).sort((a, b) => a.fraction - b.fraction);
    if (lane_field) return timeline_lanes(items, lane_field, t('core.timeline_view.empty_lane'));
    // This single lane has no header; its label still names the section for assistive technology.
    return [{ id: TIMELINE_ALL_LANE_ID, label: t('core.timeline_view.all'), items }];
  }, [dated, lane_field, t]);

  // The widths are known before the first paint; until then all marks would be packed on one row for nothing.
  const measured_lanes = gap > 0 ? lanes : [];

  // With 10 rows of which 7 are dated, 3 are reported. Without a date field the count is 0, since
  // the view then asks for a field instead.
  const undated = pivotKey ? data.length - dated.length : 0;
  const undated_text = undated > 0 ? t('core.timeline_view.undated_count', { count: undated }) : '';
  useAnnounceOnChange(undated_text);

  // Returns only after the hooks above, which must run in the same order at each render, with or
  // without a date field.
  if (!pivotKey) return <TemplateNote title={t('core.timeline_view.choose_date_field')} />;
  // The track and the probe are mounted as soon as there is a range, even with no lanes to show:
  // their widths are what makes `gap` positive. Hiding them until then would leave the lanes
  // undrawn for good.
  return (
    <div data-slot="timeline-view" className={TEMPLATE_CLASSES}>
      {range ? (
        <>
          <div
            data-slot="timeline-range"
            className={`flex shrink-0 items-center justify-between gap-2 px-3 text-meta text-text-secondary tabular-nums ${band_row_classes()}`}
          >
            <span>{format_date_pattern(day_text(range.earliest), pattern)}</span>
            <span>{format_date_pattern(day_text(range.latest), pattern)}</span>
          </div>
          <div data-slot="timeline-lanes" className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden px-3 pb-3">
            <div ref={track}>
              <div ref={probe} aria-hidden="true" className="w-(--timeline-mark-max-w)" />
              {measured_lanes.map((lane) => (
                <Lane
                  key={lane.id}
                  lane={lane}
                  source={props}
                  gap={gap}
                  hasHeader={lane_field !== undefined}
                  isStacked={stacked.has(lane.id)}
                  onStack={() => set_stacked(new Set(stacked).add(lane.id))}
                />
              ))}
            </div>
          </div>
        </>
      ) : (
        <TemplateNote title={data.length === 0 ? props.emptyFilterLabel : t('core.timeline_view.no_dated_items')} />
      )}
      <TemplateFootnote slot="timeline-undated">{undated_text}</TemplateFootnote>
    </div>
  );
}

type LaneProps = {
  lane: TimelineLane;
  /**
   * The props of the whole view: its full row count, not that of the lane, decides whether blocks
   * are drawn eagerly.
   */
  source: TimelineViewProps;
  /**
   * Above 0, and infinite when the track is no wider than a mark; each mark then takes a row of
   * its own.
   */
  gap: number;
  hasHeader: boolean;
  isStacked: boolean;
  onStack: () => void;
};

function Lane({ lane: { id, label, items }, source, gap, hasHeader, isStacked, onStack }: LaneProps) {
  const t = useTranslate();
  const { rows, overflow, blocks } = useMemo(() => {
    // With 70 rows of one date, 56 are placed and 14 overflow. Without a limit nothing overflows,
    // so the button that lifts it disappears.
    const limit = isStacked ? Number.POSITIVE_INFINITY : TIMELINE_MAX_ROWS;
    const packed = pack_timeline_rows(items, (item) => item.fraction, gap, limit);
    // Marks are grouped by the first row of their block: row 6 gives 6 - 2 = 4, the block of rows
    // 4 to 7.
    return { ...packed, blocks: [...group_by(packed.placed, ({ row }) => row - (row % ROWS_PER_BLOCK))] };
  }, [items, gap, isStacked]);

  // The counts include the marks left out by the limit, while the height covers only the rows in
  // use, and at least one. Marks are positioned absolutely and add no height, so each block sets
  // its own: with 6 rows, the block that starts at row 4 is 2 rows high.
  return (
    <section
      aria-label={`${label} (${items.length})`}
      data-lane={id === EMPTY_VALUE_KEY ? EMPTY_CATEGORY_LABEL : id}
      className="pt-3"
    >
      {hasHeader && (
        <header className="flex items-center gap-2 pb-1">
          <span title={label} className={`truncate ${band_text_classes('titre')}`}>
            {label}
          </span>
          <CountBadge count={items.length} />
        </header>
      )}
      <div
        data-slot="timeline-track"
        data-rows={rows}
        className="rounded-sm bg-surface-raised"
        style={{ minHeight: track_height(Math.max(1, rows)) }}
      >
        {blocks.map(([first_row, marks]) => (
          <NearView
            key={first_row}
            eager={source.data.length <= EAGER_ROWS_MAX}
            className="relative"
            style={{ height: track_height(Math.min(ROWS_PER_BLOCK, rows - first_row)) }}
          >
            {() =>
              marks.map(({ item, fraction, row }) => {
                // Shifted by the same share of its own width, a mark never leaves the track.
                const percent = `${(fraction * 100).toFixed(2)}%`;
                // Counted from the top of the block, not of the track: row 6 in the block of row 4
                // lies 2 rows down.
                const top = `calc(${row - first_row} * var(--timeline-track-h) + 4px)`;
                // On a track of 1000, a mark of 200 at fraction 0.25 starts at 250 - 50 = 200,
                // just where an equal mark at fraction 0 ends.
                return (
                  <RowMark
                    key={source.getRowId(item.row)}
                    row={item.row}
                    source={source}
                    className="absolute w-max max-w-[min(100%,var(--timeline-mark-max-w))]"
                    style={{ left: percent, top, transform: `translateX(-${percent})` }}
                  />
                );
              })
            }
          </NearView>
        ))}
      </div>
      {overflow > 0 && (
        <Button variant="tertiary" size="sm" className="mt-1" onClick={onStack}>
          {t('core.timeline_view.stack_marks', { count: overflow })}
        </Button>
      )}
    </section>
  );
}
