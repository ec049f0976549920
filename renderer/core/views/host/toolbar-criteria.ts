import type { Translate } from '#renderer/i18n/use-translate.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { active_criteria } from '../criteria/ranked-fields.ts';
import { find_field } from '../model/field-descriptor.ts';
import { count_valid_conditions } from '../model/filter-apply.ts';
import { empty_filter_tree } from '../model/filter-tree.ts';
import { sort_summary_label } from '../model/sorting.ts';
import { GROUPED_TEMPLATES, template_needs_pivot } from '../model/templates-and-pivots.ts';
import type { ViewToolbarProps } from './toolbar-props.ts';
import { type LabelledGlyph, labelled_glyph } from './view-meta.ts';

export type CriterionKind = 'filtrer' | 'grouper' | 'trier' | 'colorer';

export const CRITERION_KINDS: Readonly<Record<CriterionKind, LabelledGlyph>> = {
  filtrer: labelled_glyph('core.view_toolbar.filter', Icon.Filter),
  grouper: labelled_glyph('core.view_toolbar.group', Icon.Group),
  trier: labelled_glyph('core.view_toolbar.sort', Icon.ArrowUpDown),
  colorer: labelled_glyph('core.view_toolbar.color', Icon.Palette),
};

/** What a chip of the toolbar shows of one active criterion. */
export type ActiveCriterion = {
  slot: string;
  kind: CriterionKind;
  glyph: GlyphComponent;
  label: string;
  title: string;
  clearLabel: string;
  onClear: () => void;
};

/** Which sections the "Grouper" panel offers. */
export function grouping_sections(props: ViewToolbarProps) {
  const { template } = props;
  const has_measures = has_any(props.measureCandidates);
  return {
    pivot: template_needs_pivot(template) && has_any(props.pivotCandidates) && Boolean(props.onPivotChange),
    grain: template === 'calendar' && Boolean(props.onCalendarGrainChange),
    ranks: GROUPED_TEMPLATES.includes(template) && has_any(props.groupCandidates) && Boolean(props.onGroupRulesChange),
    chart: (has_any(props.axisCandidates) || has_measures) && Boolean(chart_axis_handler(props)),
    stat: template === 'stat' && has_measures && Boolean(props.onStatMeasureKeyChange),
  };
}

export function chart_axis_handler({ template, onChartXKeyChange, onChartCategoryKeyChange }: ViewToolbarProps) {
  if (template === 'line') return onChartXKeyChange;
  return template === 'bars' ? onChartCategoryKeyChange : undefined;
}

export function offered_kinds(props: ViewToolbarProps): CriterionKind[] {
  const kinds: CriterionKind[] = ['filtrer'];
  if (props.filterOnly) return kinds;
  if (Object.values(grouping_sections(props)).includes(true)) kinds.push('grouper');
  if (has_any(props.sortCandidates) && props.onSortsChange) kinds.push('trier');
  if (props.template === 'table' && has_any(props.colorRuleCandidates) && props.onColorRulesChange)
    kinds.push('colorer');
  return kinds;
}

/** In the order of the chips. Criteria on fields that are no longer candidates are left out. */
export function criterion_chips(props: ViewToolbarProps, t: Translate): ActiveCriterion[] {
  const kinds = offered_kinds(props);
  return [text_chip, filter_chip, group_chip, sort_chip, colors_chip]
    .flatMap((chip_of) => chip_of(props, t) ?? [])
    .filter(({ kind }) => kinds.includes(kind));
}

function text_chip(props: ViewToolbarProps, t: Translate): ActiveCriterion | undefined {
  const filter = props.globalFilter.trim();
  if (props.filterOnly || filter === '') return undefined;
  return {
    slot: 'criterion-text',
    kind: 'filtrer',
    glyph: Icon.Search,
    label: t('core.view_toolbar.quoted_filter', { filter }),
    title: t('core.view_toolbar.edit_text_filter'),
    clearLabel: t('core.view_toolbar.remove_text_filter'),
    onClear: () => props.onGlobalFilterChange(''),
  };
}

function filter_chip(props: ViewToolbarProps, t: Translate): ActiveCriterion | undefined {
  const { filterCandidates = [], filterTree, onFilterTreeChange } = props;
  const count = filterTree ? count_valid_conditions(filterCandidates, filterTree) : 0;
  if (count === 0 || !onFilterTreeChange) return undefined;
  return {
    slot: 'criterion-filter',
    kind: 'filtrer',
    glyph: Icon.Filter,
    label: t('core.view_toolbar.filter_count', { count }),
    title: t('core.view_toolbar.edit_filter_conditions'),
    clearLabel: t('core.view_toolbar.remove_all_conditions'),
    onClear: () => onFilterTreeChange(empty_filter_tree()),
  };
}

function group_chip(props: ViewToolbarProps, t: Translate): ActiveCriterion | undefined {
  const { groupCandidates = [], groupRules = [] } = props;
  const [first, ...others] = active_criteria(groupRules, groupCandidates);
  if (!first || !grouping_sections(props).ranks) return undefined;
  const name = find_field(groupCandidates, first.key)?.label;
  const count = others.length;
  return {
    slot: 'criterion-group',
    kind: 'grouper',
    glyph: Icon.Group,
    label: t(count > 0 ? 'core.view_toolbar.grouped_extra' : 'core.view_toolbar.grouped_named', { name, count }),
    title: t('core.view_toolbar.edit_grouping'),
    clearLabel: t('core.view_toolbar.ungroup'),
    onClear: () => props.onGroupRulesChange?.([]),
  };
}

function sort_chip(props: ViewToolbarProps, t: Translate): ActiveCriterion | undefined {
  const { sortCandidates = [], sorts = [] } = props;
  const label = sort_summary_label(active_criteria(sorts, sortCandidates), sortCandidates);
  if (label === null) return undefined;
  return {
    slot: 'criterion-sort',
    kind: 'trier',
    glyph: Icon.ArrowUpDown,
    label,
    title: t('core.view_toolbar.edit_sorts'),
    clearLabel: t('core.view_toolbar.clear_sorts'),
    onClear: () => props.onSortsChange?.([]),
  };
}

function colors_chip(props: ViewToolbarProps, t: Translate): ActiveCriterion | undefined {
  const count = props.colorRules?.length ?? 0;
  if (count === 0) return undefined;
  return {
    slot: 'criterion-colors',
    kind: 'colorer',
    glyph: Icon.Palette,
    label: t('core.view_toolbar.colors_count', { count }),
    title: t('core.view_toolbar.edit_color_rules'),
    clearLabel: t('core.view_toolbar.remove_all_color_rules'),
    onClear: () => props.onColorRulesChange?.([]),
  };
}

function has_any(list: readonly unknown[] = []): boolean {
  return list.length > 0;
}
