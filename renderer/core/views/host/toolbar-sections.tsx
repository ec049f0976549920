import { useId } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { ColorRulesBuilder } from '../criteria/color-rules-builder.tsx';
import { FilterBuilder } from '../criteria/filter-builder.tsx';
import { GroupingEditor } from '../criteria/grouping-editor.tsx';
import { SortEditor } from '../criteria/sort-editor.tsx';
import { STAT_AGGREGATE_LABELS, STAT_AGGREGATES } from '../model/stat.ts';
import type { CalendarGrain, FieldDescriptor, FilterConjunction } from '../model/types.ts';
import { CALENDAR_GRAINS } from '../model/view-config.ts';
import { CAPTION_CLASSES, OPTION_CLASSES, QuickSearchField, RadioField } from './toolbar-controls.tsx';
import { type CriterionKind, chart_axis_handler, grouping_sections } from './toolbar-criteria.ts';
import type { ViewToolbarProps } from './toolbar-props.ts';

/** The radio value that stands for "no field". */
export const NO_CHOICE = '__none__';

const NONE: readonly never[] = [];
const ONLY_AND: readonly FilterConjunction[] = ['and'];

const GRAIN_LABELS: Record<CalendarGrain, TextKey> = {
  day: 'core.view_toolbar.day',
  week: 'core.view_toolbar.week',
  month: 'core.view_toolbar.month',
  year: 'core.view_toolbar.year',
};

const PANELS = { filtrer: FilterPanel, grouper: GroupPanel, trier: SortPanel, colorer: ColorPanel };

/** The content of the criteria popover for one kind of criterion. */
export function CriteriaPanel({ kind, toolbar }: { kind: CriterionKind; toolbar: ViewToolbarProps }) {
  const Panel = PANELS[kind];
  return <Panel {...toolbar} />;
}

function FilterPanel(props: ViewToolbarProps) {
  const { filterOnly, filterCandidates = NONE, filterTree, onFilterTreeChange } = props;
  const t = useTranslate();
  return (
    <>
      {!filterOnly && (
        <QuickSearchField
          caption={t('core.view_toolbar.text')}
          value={props.globalFilter}
          onChange={props.onGlobalFilterChange}
        />
      )}
      {filterCandidates.length > 0 && filterTree && onFilterTreeChange && (
        <FilterBuilder
          candidates={filterCandidates}
          filterTree={filterTree}
          onFilterTreeChange={onFilterTreeChange}
          valueOptionsFor={props.filterValueOptions}
          allowGroups={!filterOnly}
          allowedConjunctions={filterOnly ? ONLY_AND : undefined}
        />
      )}
    </>
  );
}

function SortPanel({ sortCandidates = NONE, sorts = NONE, onSortsChange }: ViewToolbarProps) {
  return onSortsChange && <SortEditor candidates={sortCandidates} sorts={sorts} onSortsChange={onSortsChange} />;
}

function ColorPanel({
  colorRuleCandidates = NONE,
  colorRules = NONE,
  onColorRulesChange,
  filterValueOptions,
}: ViewToolbarProps) {
  if (!onColorRulesChange) return null;
  return (
    <ColorRulesBuilder
      candidates={colorRuleCandidates}
      colorRules={colorRules}
      onColorRulesChange={onColorRulesChange}
      valueOptionsFor={filterValueOptions}
    />
  );
}

function GroupPanel(props: ViewToolbarProps) {
  const { template, onPivotChange, onCalendarGrainChange, onGroupRulesChange } = props;
  const t = useTranslate();
  const offered = grouping_sections(props);
  return (
    <>
      {offered.pivot && onPivotChange && (
        <RadioField
          label={template === 'kanban' ? 'Grouper par' : 'Axe temporel'}
          options={field_options(props.pivotCandidates)}
          value={props.pivotKey ?? null}
          onChange={onPivotChange}
        />
      )}
      {offered.grain && onCalendarGrainChange && (
        <RadioField
          label={t('core.view_toolbar.granularity')}
          options={CALENDAR_GRAINS.map((value) => ({ value, label: t(GRAIN_LABELS[value]) }))}
          value={props.calendarGrain ?? 'month'}
          onChange={onCalendarGrainChange}
        />
      )}
      {offered.ranks && onGroupRulesChange && (
        <GroupingEditor
          candidates={props.groupCandidates ?? NONE}
          groupRules={props.groupRules ?? NONE}
          onGroupRulesChange={onGroupRulesChange}
          template={template}
        />
      )}
      {offered.chart && <ChartSettings {...props} />}
      {offered.stat && <StatSettings {...props} />}
    </>
  );
}

function ChartSettings(props: ViewToolbarProps) {
  const { measureCandidates = NONE, splitCandidates = NONE, chartMeasureKeys = NONE, onChartSplitKeyChange } = props;
  const t = useTranslate();
  const id = useId();
  const is_line = props.template === 'line';
  const set_measure = (key: string, ticked: boolean) => {
    const others = chartMeasureKeys.filter((other) => other !== key);
    props.onChartMeasureKeysChange?.(ticked ? [...others, key] : others);
  };
  return (
    <>
      <OptionalField
        label={t(is_line ? 'core.view_toolbar.axis_time' : 'core.view_toolbar.categories')}
        noneLabel={t('core.view_toolbar.none')}
        candidates={props.axisCandidates}
        value={is_line ? props.chartXKey : props.chartCategoryKey}
        onChange={chart_axis_handler(props)}
      />
      {measureCandidates.length > 0 && (
        <fieldset data-slot="chart-measures">
          <legend className={`mb-1 ${CAPTION_CLASSES}`}>
            {t(is_line ? 'core.view_toolbar.measures_series' : 'core.view_toolbar.measures_sum_empty_count')}
          </legend>
          {measureCandidates.map(({ key, label }, index) => (
            <label key={key} htmlFor={`${id}-${index}`} className={OPTION_CLASSES}>
              <Checkbox.Root
                id={`${id}-${index}`}
                checked={chartMeasureKeys.includes(key)}
                onCheckedChange={(state) => set_measure(key, state === true)}
              />
              {label}
            </label>
          ))}
        </fieldset>
      )}
      {is_line && chartMeasureKeys.length === 1 && splitCandidates.length > 0 && onChartSplitKeyChange && (
        <OptionalField
          label={t('core.view_toolbar.split_by_one_measure')}
          noneLabel={t('core.view_toolbar.none')}
          candidates={splitCandidates}
          value={props.chartSplitKey}
          onChange={onChartSplitKeyChange}
        />
      )}
    </>
  );
}

function StatSettings(props: ViewToolbarProps) {
  const { statMeasureKey, onStatAggregateChange } = props;
  const t = useTranslate();
  return (
    <>
      <OptionalField
        label={t('core.view_toolbar.measure')}
        noneLabel={t('core.view_toolbar.none_count_rows')}
        candidates={props.measureCandidates}
        value={statMeasureKey}
        onChange={props.onStatMeasureKeyChange}
      />
      {statMeasureKey && onStatAggregateChange && (
        <RadioField
          label={t('core.view_toolbar.aggregate')}
          options={STAT_AGGREGATES.map((value) => ({ value, label: t(STAT_AGGREGATE_LABELS[value]) }))}
          value={props.statAggregate ?? 'count'}
          onChange={onStatAggregateChange}
        />
      )}
    </>
  );
}

type OptionalFieldProps = {
  label: string;
  noneLabel: string;
  candidates?: readonly FieldDescriptor[];
  value?: string | null;
  onChange?: (key: string | null) => void;
};

/** One of the candidates, or none. */
function OptionalField({ label, noneLabel, candidates, value, onChange }: OptionalFieldProps) {
  return (
    <RadioField
      label={label}
      options={[{ value: NO_CHOICE, label: noneLabel }, ...field_options(candidates)]}
      value={value ?? NO_CHOICE}
      onChange={(key) => onChange?.(key === NO_CHOICE ? null : key)}
    />
  );
}

function field_options(fields: readonly FieldDescriptor[] = NONE) {
  return fields.map(({ key, label }) => ({ value: key, label }));
}
