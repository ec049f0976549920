import { rule_fields } from './color-rules.ts';
import { filterable_fields } from './filter-operators.ts';
import { sortable_fields } from './sorting.ts';
import {
  available_templates,
  chart_axis_candidates,
  chart_measure_candidates,
  chart_split_candidates,
  grouping_candidates,
  pivot_candidates,
} from './templates-and-pivots.ts';
import type { FieldDescriptor, ViewTemplate } from './types.ts';

/** What the toolbar of a view offers: its templates, and the fields for each kind of criterion. */
export const view_candidates = (descriptors: readonly FieldDescriptor[], template: ViewTemplate) => ({
  availableTemplates: available_templates(descriptors),
  filterCandidates: filterable_fields(descriptors),
  colorRuleCandidates: rule_fields(descriptors),
  sortCandidates: sortable_fields(descriptors),
  pivotCandidates: pivot_candidates(descriptors, template),
  groupCandidates: grouping_candidates(descriptors, template),
  axisCandidates: chart_axis_candidates(descriptors, template),
  measureCandidates: chart_measure_candidates(descriptors, template),
  splitCandidates: chart_split_candidates(descriptors, template),
});
