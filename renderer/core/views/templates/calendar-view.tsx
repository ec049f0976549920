/*
 * Shows the rows on a calendar, one period at a time, with controls to move between periods. The
 * rows become an index whose most recent date is the anchor, and the only browsing state is an
 * offset, counted in periods from that anchor. The arrows, the period picker and the recenter
 * button all just set this offset, and the date shown is derived from it on each render. Rows
 * without a readable date don't appear in the grid but are counted in a footnote.
 */
import { useId, useMemo, useState } from 'react';
import { translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { type CalendarDay, day_text } from '../model/calendar-days.ts';
import { format_date_pattern, pattern_month_year_label } from '../model/date-patterns.ts';
import type { CalendarGrain, DatePattern } from '../model/types.ts';
import { CalendarGrid, capitalized_month } from './calendar-grid.tsx';
import {
  add_calendar_period,
  calendar_index,
  calendar_period_offset,
  dated_rows,
  MONTHS,
  week_days,
} from './calendar-periods.ts';
import { TEMPLATE_CLASSES, TemplateFootnote, TemplateNote } from './template-parts.tsx';
import type { CalendarViewProps } from './types.ts';
import { useAbsoluteDatePattern } from './use-date-pattern.ts';

/** Rows on the day of their pivot date, one period at a time, starting with that of the most recent date. */
export function CalendarView(props: CalendarViewProps) {
  const { descriptors, data, pivotKey, grain = 'month' } = props;
  const t = useTranslate();
  const pattern = useAbsoluteDatePattern();
  // Parsing every date is the costly part, so it is repeated only when the rows, fields or pivot
  // change, not when the user moves to another period.
  const index = useMemo(() => calendar_index(dated_rows(data, descriptors, pivotKey)), [data, descriptors, pivotKey]);
  const { anchor } = index;

  // Another most recent date or another grain brings the view back to the anchor.
  const signature = `${anchor?.ms ?? 'none'}|${grain}`;
  // The offset is stored with the signature it was counted for, since it means nothing for another
  // anchor or grain: 3 could be three days or three years.
  const [browsed, set_browsed] = useState({ signature, offset: 0 });
  // Setting state while rendering makes React render again at once, before the outdated period
  // reaches the screen. The condition is essential: after the reset the signatures match, which
  // ends the loop.
  if (browsed.signature !== signature) set_browsed({ signature, offset: 0 });
  const { offset } = browsed;
  const go_to = (next: number) => set_browsed({ signature, offset: next });

  // With 120 rows of which 112 are dated, this gives 8. Without a pivot no row can be dated, and
  // counting them all as undated would be misleading.
  const undated = pivotKey ? data.length - index.count : 0;
  const undated_text = undated > 0 ? t('core.calendar_view.undated_count', { count: undated }) : '';
  useAnnounceOnChange(undated_text);

  // This return must stay below the hooks, which React needs to run in the same order on each
  // render.
  if (!pivotKey) return <TemplateNote title={t('core.calendar_view.choose_date_field')} />;
  // Counts from the anchor, not from the period last shown, so repeated moves don't drift. For
  // months the day becomes 1: one month after 31 January starts on 1 February, with no overflow
  // into March. Without a dated row there is no anchor, and a note replaces the grid.
  const date = anchor && add_calendar_period(anchor, grain, offset);
  // The grid is keyed by its date, so another period mounts it anew, with its scroll positions and
  // drawn blocks reset.
  return (
    <div data-slot="calendar-view" className={TEMPLATE_CLASSES}>
      {date ? (
        <>
          <div className="flex shrink-0 flex-wrap items-center gap-1 border-border-subtle border-b px-2 py-1">
            <Button
              variant="icon"
              aria-label={t('core.calendar_view.previous_period')}
              onClick={() => go_to(offset - 1)}
            >
              <Icon.ChevronLeft />
            </Button>
            <PeriodPicker
              date={date}
              grain={grain}
              pattern={pattern}
              years={index.years}
              onPick={(year, month) => go_to(calendar_period_offset(anchor, grain, year, month))}
            />
            <Button variant="icon" aria-label={t('core.calendar_view.next_period')} onClick={() => go_to(offset + 1)}>
              <Icon.ChevronRight />
            </Button>
            {offset !== 0 && (
              <Button variant="tertiary" size="sm" onClick={() => go_to(0)}>
                {t('core.calendar_view.recenter')}
              </Button>
            )}
            <span className="ms-auto px-1 text-meta text-text-secondary">
              {t('core.calendar_view.dated_count', { count: index.count })}
            </span>
          </div>
          <CalendarGrid key={day_text(date)} grain={grain} date={date} index={index} pattern={pattern} source={props} />
        </>
      ) : (
        <TemplateNote title={data.length === 0 ? props.emptyFilterLabel : t('core.calendar_view.no_dated_items')} />
      )}
      <TemplateFootnote slot="calendar-undated">{undated_text}</TemplateFootnote>
    </div>
  );
}

type PeriodPickerProps = {
  date: CalendarDay;
  grain: CalendarGrain;
  pattern: DatePattern;
  /**
   * The years that have dated rows, newest first.
   */
  years: readonly number[];
  /**
   * The caller turns the choice into an offset. With months and an anchor in May 2024, March 2023
   * gives -12 + 3 - 5 = -14.
   */
  onPick: (year: number, month: number) => void;
};

function PeriodPicker({ date, grain, pattern, years, onPick }: PeriodPickerProps) {
  const t = useTranslate();
  const [open, set_open] = useState(false);
  // Holds only the fields that the user has changed since opening; the others follow the period
  // shown.
  const [chosen, set_chosen] = useState<Partial<CalendarDay>>({});
  // The choice overrides the date: May 2024 with only month 3 chosen gives March 2024.
  const { year, month } = { ...date, ...chosen };
  const period = period_title(date, grain, pattern);

  // Opening drops a choice that was left unconfirmed the last time, so the selects start from the
  // period shown.
  function change_open(next: boolean) {
    if (next) set_chosen({});
    set_open(next);
  }
  // Nothing moves until this runs. The popover is controlled, so it must be closed here by hand.
  function pick() {
    onPick(year, month);
    set_open(false);
  }
  // The trigger keeps naming the period shown, not the pending choice. The year grain has no month
  // select; the month still passed to onPick has no effect on an offset in years.
  return (
    <Popover.Root open={open} onOpenChange={change_open}>
      <Popover.Trigger asChild>
        <Button
          variant="tertiary"
          size="sm"
          aria-label={t('core.calendar_view.go_to_period_current', { period })}
          className="min-w-(--calendar-period-label-w) font-semibold capitalize"
        >
          {period}
        </Button>
      </Popover.Trigger>
      <Popover.Content align="start" className="flex flex-col gap-3">
        {grain !== 'year' && (
          <NumberSelect
            label={t('core.calendar_view.month')}
            options={MONTHS}
            value={month}
            textOf={(option) => capitalized_month(option, pattern)}
            onChange={(next) => set_chosen({ ...chosen, month: next })}
          />
        )}
        <NumberSelect
          label={t('core.calendar_view.year')}
          options={years}
          value={year}
          textOf={String}
          onChange={(next) => set_chosen({ ...chosen, year: next })}
        />
        <Button variant="primary" onClick={pick}>
          {t('core.calendar_view.go_to_period')}
        </Button>
      </Popover.Content>
    </Popover.Root>
  );
}

type NumberSelectProps = {
  label: string;
  options: readonly number[];
  /** Shown even when it is not an option, such as a year without rows. */
  value: number;
  textOf: (option: number) => string;
  onChange: (value: number) => void;
};

/**
 * The select works with strings, so numbers are converted on the way in and out. The trigger's
 * text is given explicitly, because a value missing from the options has no item to take it from.
 */
function NumberSelect({ label, options, value, textOf, onChange }: NumberSelectProps) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1">
      <Label.Root htmlFor={id}>{label}</Label.Root>
      <Select.Root value={String(value)} onValueChange={(next) => onChange(Number(next))}>
        <Select.Trigger id={id}>
          <Select.Value>{textOf(value)}</Select.Value>
          <Icon.ChevronDown className="size-4 text-text-secondary" />
        </Select.Trigger>
        <Select.Content>
          {options.map((option) => (
            <Select.Item key={option} value={String(option)}>
              {textOf(option)}
            </Select.Item>
          ))}
        </Select.Content>
      </Select.Root>
    </div>
  );
}

/**
 * The switch covers each grain and has no default, so a grain added to the type without a title
 * here fails type checking.
 */
function period_title(date: CalendarDay, grain: CalendarGrain, pattern: DatePattern): string {
  switch (grain) {
    case 'year':
      return String(date.year);
    case 'month':
      return pattern_month_year_label(date.year, date.month, pattern);
    case 'week': {
      // A week is named by its Monday: Thursday 16 May 2024 gives 13 May. week_days returns seven
      // days, so the default only satisfies the type checker.
      const [monday = date] = week_days(date);
      return translate('core.view_rows.week_of', { date: format_date_pattern(day_text(monday), pattern) });
    }
    case 'day':
      return format_date_pattern(day_text(date), pattern);
  }
}
