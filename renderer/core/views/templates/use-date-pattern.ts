import { useCallback, useMemo } from 'react';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { on_local_clock } from '../model/calendar-days.ts';
import { useQuarterHours } from '../model/date-context.ts';
import { format_date_pattern } from '../model/date-patterns.ts';
import type { DatePattern } from '../model/types.ts';
import { useViewSettings } from '../model/view-settings.ts';

/** The view's date pattern, else the user's. Never relative: it labels periods and axes. */
export function useAbsoluteDatePattern(): DatePattern {
  const appearance = useAppearanceOrDefaults();
  const pattern = useViewSettings().dateFormat ?? appearance.dateFormat;
  return useMemo(() => ({ ...pattern, relative: false }), [pattern]);
}

/** Writes a day, or a timestamp on the user's clock, in the form that the user has chosen. */
export type WriteDate = (value: unknown, with_time?: boolean) => string;

export function useWriteDate(): WriteDate {
  const { dateFormat } = useAppearanceOrDefaults();
  const quarter_hour = useQuarterHours(dateFormat.relative);
  // biome-ignore lint/correctness/useExhaustiveDependencies: words such as "aujourd’hui" follow the clock
  return useCallback(
    (value, with_time) => format_date_pattern(on_local_clock(value), dateFormat, with_time),
    [dateFormat, quarter_hour],
  );
}
