/*
 * Draws one period of the calendar as a grid of cells, where each cell shows the rows of one day,
 * or of one month in the year grid. CalendarGrid picks the layout from the grain; the layouts look
 * up their rows in the prebuilt index, with the same key functions that built it. Every layout
 * hands the rows of a cell to Marks, which draws them in blocks as they come near the screen.
 * Nothing here holds state: the date, the index and the source of the marks all come from the
 * caller.
 */
import type { ReactNode } from 'react';
import { capitalized } from '#contract/kit/letter-forms.ts';
import { runs_of } from '#contract/kit/lists.ts';
import { band_row_classes, band_text_classes } from '#renderer/ui/band-classes.ts';
import { type CalendarDay, day_text } from '../model/calendar-days.ts';
import { format_date_pattern, pattern_month_name, weekday_labels } from '../model/date-patterns.ts';
import type { CalendarGrain, DatePattern } from '../model/types.ts';
import {
  type CalendarIndex,
  type DatedRow,
  day_key,
  MONTHS,
  month_days,
  month_key,
  week_days,
  weekday_index,
} from './calendar-periods.ts';
import { EAGER_ROWS_MAX, NearView } from './near-view.tsx';
import { CountBadge, type MarkSource, RowMark } from './template-parts.tsx';

type GridProps = { date: CalendarDay; index: CalendarIndex; pattern: DatePattern; source: MarkSource };

/**
 * A block is the unit that is drawn or left as a placeholder: 25 rows on one day make blocks of
 * 10, 10 and 5.
 */
const MARKS_PER_BLOCK = 10;
/**
 * min-w-0 lets a cell become narrower than its content, so a long mark cannot widen its column.
 * Borders sit on the end and bottom sides only, so neighbours never double them.
 */
const CELL_CLASSES = 'min-w-0 border-border-subtle border-e border-b';
/**
 * The index has no entry for a day or month without rows, so lookups fall back to this one shared
 * array.
 */
const NO_ROWS: readonly DatedRow[] = [];

/**
 * The grain is taken out of the props here, since the layouts don't need it. Week and day share a
 * layout that differs only in the number of days passed.
 */
export function CalendarGrid({ grain, ...props }: GridProps & { grain: CalendarGrain }) {
  if (grain === 'year') return <YearGrid {...props} />;
  if (grain === 'month') return <MonthGrid {...props} />;
  return <DaysGrid {...props} days={grain === 'week' ? week_days(props.date) : [props.date]} />;
}

/**
 * For a name that stands alone, in a year cell's header or the period picker; month runs from 1 to
 * 12.
 */
export function capitalized_month(month: number, pattern: DatePattern): string {
  const name = pattern_month_name(month, pattern);
  return capitalized(name);
}

/**
 * Only the year of the date matters here. Twelve cells fill three columns and four rows, which
 * share spare height but keep a minimum, below which the whole grid scrolls.
 */
function YearGrid({ date: { year }, index, pattern, source }: GridProps) {
  return (
    <div
      data-slot="calendar-grid"
      className="grid min-h-0 flex-1 grid-cols-3 grid-rows-[repeat(4,minmax(calc(var(--calendar-cell-h)+var(--row-h)),1fr))] overflow-y-auto"
    >
      {MONTHS.map((month) => {
        // month_key doesn't pad its numbers, so March 2024 is "2024-3"; a key written in any other
        // way would find nothing.
        const rows = index.by_month.get(month_key({ year, month })) ?? NO_ROWS;
        const header = (
          <>
            <span className="truncate font-medium">{capitalized_month(month, pattern)}</span>
            <CountBadge count={rows.length} />
          </>
        );
        const name = `${pattern_month_name(month, pattern)} ${year} (${rows.length})`;
        return (
          <ScrollingCell key={month} name={name} header={header}>
            <Marks rows={rows} index={index} source={source} />
          </ScrollingCell>
        );
      })}
    </div>
  );
}

/**
 * Cells take their place by order alone: seven weekday headers, then the blanks, then the days. If
 * the month starts on a Thursday, weekday_index gives 3 and three blanks push day 1 into the
 * fourth column. A cell grows with its marks and the grid scrolls as a whole.
 */
function MonthGrid({ date, index, pattern, source }: GridProps) {
  const weekdays = weekday_labels();
  return (
    <div
      data-slot="calendar-grid"
      className="grid min-h-0 flex-1 grid-cols-7 grid-rows-[max-content] auto-rows-[minmax(min-content,auto)] overflow-y-auto"
    >
      {weekdays.map((name) => (
        <div
          key={name}
          className={`sticky top-0 z-band flex items-center px-2 ${band_row_classes('piste')} ${band_text_classes('colonne')}`}
        >
          {name}
        </div>
      ))}
      {weekdays.slice(0, weekday_index({ ...date, day: 1 })).map((name) => (
        <div
          key={name}
          data-slot="calendar-blank"
          aria-hidden="true"
          className={`${CELL_CLASSES} bg-surface-structure`}
        />
      ))}
      {month_days(date).map((day) => {
        const rows = index.by_day.get(day_key(day)) ?? NO_ROWS;
        return (
          <section key={day.day} aria-label={day_name(day, rows, pattern)} className={CELL_CLASSES}>
            <div className="min-h-(--calendar-cell-h) p-1">
              <div className="px-1 pb-0.5 text-meta text-text-secondary tabular-nums">{day.day}</div>
              <Marks rows={rows} index={index} source={source} />
            </div>
          </section>
        );
      })}
    </div>
  );
}

/**
 * One equal column per day, each scrolling by itself.
 */
function DaysGrid({ days, index, pattern, source }: GridProps & { days: readonly CalendarDay[] }) {
  const weekdays = weekday_labels();
  return (
    <div data-slot="calendar-grid" className="grid min-h-0 flex-1 auto-cols-fr grid-flow-col grid-rows-1">
      {days.map((day) => {
        // A week can cross the end of a month or year, which is why the key holds all three parts
        // of the date.
        const rows = index.by_day.get(day_key(day)) ?? NO_ROWS;
        // The header shows only the day number and weekday; the full date is in the section's
        // accessible name.
        const header = (
          <>
            <span className="font-medium tabular-nums">{day.day}</span>
            <span className={`truncate ${band_text_classes('colonne')}`}>{weekdays[weekday_index(day)]}</span>
          </>
        );
        return (
          <ScrollingCell key={day_key(day)} name={day_name(day, rows, pattern)} header={header}>
            <Marks rows={rows} index={index} source={source} />
          </ScrollingCell>
        );
      })}
    </div>
  );
}

function day_name(day: CalendarDay, rows: readonly DatedRow[], pattern: DatePattern): string {
  return `${format_date_pattern(day_text(day), pattern)} (${rows.length})`;
}

/**
 * The header stays in place while the body scrolls. Both min-h-0 are needed: without them a flex
 * or grid item refuses to be shorter than its content, and the cell would overflow instead of
 * scrolling.
 */
function ScrollingCell({ name, header, children }: { name: string; header: ReactNode; children: ReactNode }) {
  return (
    <section aria-label={name} className={`flex min-h-0 flex-col ${CELL_CLASSES}`}>
      <header className={`flex shrink-0 items-center gap-2 px-2 py-0.5 text-small ${band_row_classes()}`}>
        {header}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto p-1">{children}</div>
    </section>
  );
}

/** An import can put thousands of rows on one day, so marks are drawn as they come near the screen. */
function Marks({ rows, index, source }: Pick<GridProps, 'index' | 'source'> & { rows: readonly DatedRow[] }) {
  // The first block of each cell is eager, and so are all blocks when the whole calendar, not just
  // this cell, has few enough rows. The estimate is one row height plus the mb-0.5 gap per mark,
  // so a change to the margin of RowMark must be repeated there. The marks are passed as a
  // function so that a block creates none until it is drawn.
  return runs_of(rows, MARKS_PER_BLOCK).map((run, position) => (
    <NearView
      // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its position
      key={position}
      eager={position === 0 || index.count <= EAGER_ROWS_MAX}
      estimate={`calc(${run.length} * (var(--row-h) + var(--spacing-0_5)))`}
    >
      {() =>
        run.map(({ row }) => (
          <RowMark key={source.getRowId(row)} row={row} source={source} className="mb-0.5 block w-full" />
        ))
      }
    </NearView>
  ));
}
