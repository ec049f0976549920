import { useLayoutEffect, useMemo, useState } from 'react';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { expect_chip_row_width } from '../cells/use-chip-fit.ts';
import type { DatePattern } from '../model/types.ts';
import { cell_chrome_width, type DateWidths, date_text_widths } from './column-metrics.ts';
import {
  effective_sizing,
  measure_columns,
  type StoredSizing,
  type WidthContext,
  with_stored_width,
  within_bounds,
} from './column-widths.ts';
import type { InteractiveTableProps, TableColumnEntry } from './types.ts';

const NO_SIZING: StoredSizing = { columns: {}, families: {} };
const NO_DATE_WIDTHS: DateWidths = { date_heure: 0, date: 0 };

/** A drag previews widths inside the table; the caller hears of the last one only. */
export type ColumnResizer = {
  preview(column: TableColumnEntry, width: number): void;
  commit(column: TableColumnEntry, width: number): void;
  cancel(): void;
};

type WidthInputs = Omit<WidthContext, 'date_widths'> & {
  columns: readonly TableColumnEntry[];
  date_pattern: DatePattern;
  available: number | undefined;
  area_width: number | undefined;
};

export function useColumnWidths(props: InteractiveTableProps, inputs: WidthInputs) {
  const { columns, rows, adaptive, date_pattern, date_display, available, area_width } = inputs;
  const { hidden_icons, sticky_count, filtered_keys, server_paged, selectable } = inputs;
  const locale = useLocale();
  const [own, set_own] = useState(NO_SIZING);
  const [previewed, set_previewed] = useState<StoredSizing | null>(null);
  const stored = { columns: props.columnSizing ?? own.columns, families: props.familyColumnSizing ?? own.families };
  const shown = previewed ?? stored;
  const is_resized = (key: string) => shown.columns[key] !== stored.columns[key];
  // While its edge is dragged, the elastic column follows the pointer.
  const elastic_key = inputs.elastic_key && !is_resized(inputs.elastic_key) ? inputs.elastic_key : undefined;

  const needs_dates =
    adaptive ||
    columns.some(({ descriptor: { columnWidth, type } }) => columnWidth === 'compact' && DATE_TYPES.has(type));
  // biome-ignore lint/correctness/useExhaustiveDependencies: month names follow the locale
  const date_widths = useMemo(
    () => (needs_dates ? date_text_widths(date_pattern) : NO_DATE_WIDTHS),
    [needs_dates, date_pattern, locale],
  );
  const context = useMemo<WidthContext>(
    () => ({
      rows,
      adaptive,
      date_display,
      date_widths,
      hidden_icons,
      sticky_count,
      filtered_keys,
      server_paged,
      selectable,
      elastic_key,
    }),
    [
      rows,
      adaptive,
      date_display,
      date_widths,
      hidden_icons,
      sticky_count,
      filtered_keys,
      server_paged,
      selectable,
      elastic_key,
    ],
  );
  const measured = useMemo(
    () => measure_columns(columns, { columns: shown.columns, families: shown.families }, context),
    [columns, shown.columns, shown.families, context],
  );
  const widths = useMemo(() => effective_sizing(measured, available, area_width), [measured, available, area_width]);
  // Without it the first rows would draw all their chips, then be laid out again with those that fit.
  useLayoutEffect(() => {
    const chrome = cell_chrome_width();
    for (const [key, width] of widths) expect_chip_row_width(key, width - chrome);
  }, [widths]);

  function resized(column: TableColumnEntry, width: number): StoredSizing {
    const bounds = measured.find(({ key }) => key === column.descriptor.key);
    return bounds ? with_stored_width(stored, column, within_bounds(bounds, width)) : stored;
  }

  const resizer: ColumnResizer = {
    preview: (column, width) => set_previewed(resized(column, width)),
    cancel: () => set_previewed(null),
    commit(column, width) {
      const next = resized(column, width);
      set_previewed(null);
      set_own(next);
      if (next.columns !== stored.columns) props.onColumnSizingChange?.(next.columns);
      if (next.families !== stored.families) props.onFamilyColumnSizingChange?.(next.families);
    },
  };

  return { measured, widths, resizer };
}

const DATE_TYPES = new Set(['date', 'timestamp']);
