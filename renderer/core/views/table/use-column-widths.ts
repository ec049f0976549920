/*
 * Turns stored, measured and dragged widths into one map from column key to pixels. Stored sizing
 * comes from the caller or from local state, is measured together with the rows and settings in
 * the context, then fitted to the room available; a width being dragged replaces its entry last. A
 * preview therefore reruns only that last step, while a commit changes the stored sizing and
 * starts the chain again.
 */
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

/**
 * Both constants live outside the hook so that their identity never changes; the memos below
 * depend on it.
 */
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
  const { hidden_icons, sticky_count, filtered_keys, server_paged, selectable, elastic_key, declared } = inputs;
  const locale = useLocale();
  const [own, set_own] = useState(NO_SIZING);
  /** Every other column stays as it is meanwhile: the edge follows the pointer. */
  const [previewed, set_previewed] = useState<{ key: string; width: number } | null>(null);
  // Columns and families fall back separately, so a caller may control just one of them. This
  // object is new at each render, which is why the memo below depends on its two parts and not on
  // the object.
  const stored = { columns: props.columnSizing ?? own.columns, families: props.familyColumnSizing ?? own.families };
  // Date texts are measured only when the table is adaptive, or a date column is compact or has a
  // declared width. Otherwise the zero widths stand in.
  const needs_dates =
    adaptive ||
    columns.some(
      ({ descriptor: { columnWidth, key, type } }) =>
        DATE_TYPES.has(type) && (columnWidth === 'compact' || declared?.[key] !== undefined),
    );
  // biome-ignore lint/correctness/useExhaustiveDependencies: month names follow the locale
  const date_widths = useMemo(
    () => (needs_dates ? date_text_widths(date_pattern) : NO_DATE_WIDTHS),
    [needs_dates, date_pattern, locale],
  );
  // Listed field by field because the inputs object may be new at each render; passing it whole
  // would measure all columns again each time.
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
      declared,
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
      declared,
    ],
  );
  const measured = useMemo(
    () => measure_columns(columns, { columns: stored.columns, families: stored.families }, context),
    [columns, stored.columns, stored.families, context],
  );
  const settled = useMemo(() => effective_sizing(measured, available, area_width), [measured, available, area_width]);
  // The map is copied before the change, so that cancelling brings back the settled widths
  // untouched. With a at 120 and b at 200, dragging b to 260 gives a 120 and b 260.
  const widths = useMemo(
    () => (previewed ? new Map(settled).set(previewed.key, previewed.width) : settled),
    [settled, previewed],
  );
  // Without it the first rows would draw all their chips, then be laid out again with those that fit.
  useLayoutEffect(() => {
    // Chips get only what the cell's own chrome leaves: a width of 200 with a chrome of 16
    // announces 184.
    const chrome = cell_chrome_width();
    for (const [key, width] of widths) expect_chip_row_width(key, width - chrome);
  }, [widths]);

  // A column that was not measured has no bounds, and its width passes unchanged.
  function bounded(column: TableColumnEntry, width: number): number {
    const bounds = measured.find(({ key }) => key === column.descriptor.key);
    return bounds ? within_bounds(bounds, width) : width;
  }

  const resizer: ColumnResizer = {
    preview: (column, width) => set_previewed({ key: column.descriptor.key, width: bounded(column, width) }),
    cancel: () => set_previewed(null),
    commit(column, width) {
      // Starts from the stored sizing, not from the preview, and applies the same bounds as the
      // preview did, so the edge does not jump on release.
      const next = with_stored_width(stored, column, bounded(column, width));
      set_previewed(null);
      set_own(next);
      // Compared by identity: a part that comes back as the same object is not reported to the
      // caller.
      if (next.columns !== stored.columns) props.onColumnSizingChange?.(next.columns);
      if (next.families !== stored.families) props.onFamilyColumnSizingChange?.(next.families);
    },
  };

  return { measured, widths, resizer };
}

/**
 * May stand below the hook that uses it, since it is read only when the hook runs, after the
 * module has loaded.
 */
const DATE_TYPES = new Set(['date', 'timestamp']);
