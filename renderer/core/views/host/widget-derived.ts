import { useMemo } from 'react';
import { active_criteria } from '../criteria/ranked-fields.ts';
import { find_field } from '../model/field-descriptor.ts';
import { filter_value_options } from '../model/filter-operators.ts';
import { default_chart_keys, pick_pivot_key, shown_chart_keys } from '../model/templates-and-pivots.ts';
import type { FieldDescriptor, Row, ViewConfig } from '../model/types.ts';
import { view_candidates } from '../model/view-candidates.ts';
import type { FilterValueOptions } from '../table/types.ts';

export type WidgetDerived = ReturnType<typeof useWidgetDerived>;

/** What follows from the fields and the state. Defaults are shown but never stored, so an untouched view stays clean. */
export function useWidgetDerived(
  descriptors: readonly FieldDescriptor[],
  data: readonly Row[] | undefined,
  config: ViewConfig,
) {
  const { template, groupKeys, dateDisplay, dateFormat, density } = config;
  const candidates = useMemo(() => view_candidates(descriptors, template), [descriptors, template]);
  const chart = useMemo(() => default_chart_keys(descriptors, template), [descriptors, template]);
  const groupRules = useMemo(() => active_criteria(groupKeys, candidates.groupCandidates), [groupKeys, candidates]);
  const filterValueOptions = useMemo(() => value_options_over(data ?? []), [data]);
  const settings = useMemo(() => ({ dateDisplay, dateFormat, density }), [dateDisplay, dateFormat, density]);

  /** The values that the toolbar and the data view both receive. */
  const shown = {
    template,
    filterTree: config.filterTree,
    filterValueOptions,
    colorRules: config.colorRules,
    sorts: config.sorts,
    columnVisibility: config.columnVisibility,
    columnOrder: config.columnOrder,
    unmergedFieldKeys: config.unmergedFieldKeys,
    expandedFieldFamilies: config.expandedFieldFamilies,
    pivotKey:
      find_field(candidates.pivotCandidates, config.pivotKey)?.key ?? pick_pivot_key(candidates.pivotCandidates),
    calendarGrain: config.calendarGrain,
    groupRules,
    ...shown_chart_keys(config, chart),
    chartSplitKey: config.chartSplitKey,
    statMeasureKey: config.statMeasureKey,
    statAggregate: config.statAggregate,
  };
  return { candidates, shown, settings };
}

/** The editors ask at each render, so the rows are walked only once for each field. */
export function value_options_over(rows: readonly Row[]): FilterValueOptions {
  const by_field = new WeakMap<FieldDescriptor, ReturnType<FilterValueOptions>>();
  return (descriptor) => {
    const options = by_field.get(descriptor) ?? filter_value_options(descriptor, rows);
    by_field.set(descriptor, options);
    return options;
  };
}
