import { useMemo } from 'react';
import { active_criteria } from '../criteria/ranked-fields.ts';
import { rule_fields } from '../model/color-rules.ts';
import { find_field } from '../model/field-descriptor.ts';
import { filter_value_options, filterable_fields } from '../model/filter-operators.ts';
import { sortable_fields } from '../model/sorting.ts';
import {
  available_templates,
  chart_axis_candidates,
  chart_measure_candidates,
  chart_split_candidates,
  default_chart_keys,
  grouping_candidates,
  pick_pivot_key,
  pivot_candidates,
} from '../model/templates-and-pivots.ts';
import type { FieldDescriptor, Row, ViewConfig } from '../model/types.ts';
import type { FilterValueOptions } from '../table/types.ts';

export type WidgetDerived = ReturnType<typeof useWidgetDerived>;

/** What follows from the fields and the state. Defaults are shown but never stored, so an untouched view stays clean. */
export function useWidgetDerived(
  descriptors: readonly FieldDescriptor[],
  data: readonly Row[] | undefined,
  config: ViewConfig,
) {
  const { template, groupKeys, dateDisplay, dateFormat, density } = config;
  const candidates = useMemo(
    () => ({
      availableTemplates: available_templates(descriptors),
      filterCandidates: filterable_fields(descriptors),
      colorRuleCandidates: rule_fields(descriptors),
      sortCandidates: sortable_fields(descriptors),
      pivotCandidates: pivot_candidates(descriptors, template),
      groupCandidates: grouping_candidates(descriptors, template),
      axisCandidates: chart_axis_candidates(descriptors, template),
      measureCandidates: chart_measure_candidates(descriptors, template),
      splitCandidates: chart_split_candidates(descriptors, template),
    }),
    [descriptors, template],
  );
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
    chartXKey: config.chartXKey ?? chart.chartXKey,
    chartCategoryKey: config.chartCategoryKey ?? chart.chartCategoryKey,
    chartMeasureKeys: config.chartMeasureKeys.length > 0 ? config.chartMeasureKeys : chart.chartMeasureKeys,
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
