import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { LiveInput } from '../cells/live-input.tsx';
import { find_field } from '../model/field-descriptor.ts';
import { DEFAULT_CUSTOM_DAYS, DEFAULT_NUMBER_INTERVAL } from '../model/group-keys.ts';
import { MAX_GROUP_LEVELS } from '../model/row-groups.ts';
import { pick_pivot_field } from '../model/templates-and-pivots.ts';
import type { FieldDescriptor, GroupSpec, ViewTemplate } from '../model/types.ts';
import { own_entry } from '../model/unknown-values.ts';
import { GROUP_GRAINS } from '../model/view-config.ts';
import {
  AddCriterionButton,
  CRITERION_LINE_CLASSES,
  CriteriaList,
  CriteriaScroller,
  CriterionDragHandle,
  EmptyCriteria,
  RemoveCriterionButton,
} from './criterion-line.tsx';
import { FieldPicker } from './field-picker.tsx';
import { useOrderedLines } from './line-order.ts';
import { ChoicePicker, CRITERION_CONTROL_CLASSES, CriterionRankLabel } from './picker-trigger.tsx';
import { active_criteria, field_type_hint, free_fields, parse_group_interval } from './ranked-fields.ts';

export type GroupingEditorProps = {
  candidates: readonly FieldDescriptor[];
  groupRules: readonly GroupSpec[];
  onGroupRulesChange: (rules: GroupSpec[]) => void;
  template: ViewTemplate;
};

/** Message keys. */
const GROUP_DATE_GRAINS = {
  day: 'core.view_toolbar.day',
  week: 'core.view_toolbar.week',
  month: 'core.view_toolbar.month',
  quarter: 'core.view_toolbar.quarter',
  year: 'core.view_toolbar.year',
  custom: 'core.view_toolbar.custom_interval_days',
} as const;

export function GroupingEditor({ candidates, groupRules, onGroupRulesChange, template }: GroupingEditorProps) {
  const t = useTranslate();
  const announce = useAnnouncer();
  const active = active_criteria(groupRules, candidates);
  const lines = useOrderedLines({
    items: active,
    onChange: onGroupRulesChange,
    datasetKey: 'groupKey',
    markerOf: ({ key }) => key,
    onMoved: ({ key }, position, size) =>
      announce(
        t('core.view_toolbar.group_moved', { label: find_field(candidates, key)?.label ?? key, position, size }),
      ),
  });

  // These two captions are the same in every language.
  const caption = template === 'timeline' ? 'Lanes par' : 'Grouper par';
  const max_levels = template === 'table' ? MAX_GROUP_LEVELS : 1;
  const next_field = active.length < max_levels ? pick_pivot_field(free_fields(candidates, active)) : undefined;
  const footer = next_field && (
    <AddCriterionButton
      label={t(active.length === 0 ? 'core.view_toolbar.add_grouping' : 'core.view_toolbar.add_subgroup')}
      onAdd={() => onGroupRulesChange([...active, default_grouping(next_field)])}
    />
  );

  return (
    <CriteriaScroller>
      <CriteriaList role="group" aria-label={caption} footer={footer}>
        {lines.length === 0 && <EmptyCriteria>{t('core.view_toolbar.no_grouping')}</EmptyCriteria>}
        {lines.map(({ item: rule, ...line }, index) => {
          const field = find_field(candidates, rule.key);
          if (!field) return null;
          const name = field.label;
          return (
            <div
              key={line.id}
              data-slot="group-rank"
              data-rank={index + 1}
              data-group-key={rule.key}
              className={CRITERION_LINE_CLASSES}
            >
              <CriterionDragHandle
                label={t('core.view_toolbar.reorder_grouping_named', { name })}
                enabled={lines.length > 1}
                onPointerDown={line.start_drag}
                onMove={line.move}
              />
              <CriterionRankLabel label={index === 0 ? caption : t('core.view_toolbar.then_by')} />
              <FieldPicker
                candidates={free_fields(candidates, active, rule.key)}
                value={rule.key}
                hint={field_type_hint}
                onChange={(key) => {
                  const chosen = find_field(free_fields(candidates, active), key);
                  if (chosen) line.replace(default_grouping(chosen));
                }}
                className="w-[13rem] shrink-0 grow"
              />
              <GroupSize field={field} rule={rule} onChange={line.replace} />
              <RemoveCriterionButton
                label={t('core.view_toolbar.remove_grouping_named', { name })}
                title={t('core.view_toolbar.remove_this_grouping')}
                onRemove={line.remove}
              />
            </div>
          );
        })}
      </CriteriaList>
    </CriteriaScroller>
  );
}

function default_grouping({ key }: FieldDescriptor): GroupSpec {
  return { key, grain: 'month', interval: null };
}

type GroupSizeProps = { field: FieldDescriptor; rule: GroupSpec; onChange: (rule: GroupSpec) => void };

/** How much one group covers: the grain of a date, the width of a number range. */
function GroupSize({ field: { type, label: name }, rule, onChange }: GroupSizeProps) {
  const t = useTranslate();
  const is_date = type === 'date' || type === 'timestamp';
  const grain_key = own_entry(GROUP_DATE_GRAINS, rule.grain);
  const grain_label = grain_key ? t(grain_key) : rule.grain;
  return (
    <>
      {is_date && (
        <ChoicePicker
          options={GROUP_GRAINS.map((value) => ({ value, label: t(GROUP_DATE_GRAINS[value]) }))}
          value={rule.grain}
          onChange={(grain) => onChange({ ...rule, grain, interval: grain === 'custom' ? rule.interval : null })}
          label={grain_label}
          ariaLabel={t('core.view_toolbar.date_granularity_named', { name, grain: grain_label })}
          heading={t('core.view_toolbar.date_granularity')}
          className="min-w-[7rem] shrink-0"
        />
      )}
      {(is_date ? rule.grain === 'custom' : type === 'number') && (
        <LiveInput
          type="count"
          aria-label={t(is_date ? 'core.view_toolbar.window_days_named' : 'core.view_toolbar.bucket_size_named', {
            name,
          })}
          placeholder={String(is_date ? DEFAULT_CUSTOM_DAYS : DEFAULT_NUMBER_INTERVAL)}
          value={String(rule.interval ?? '')}
          onChange={(text) => onChange({ ...rule, interval: parse_group_interval(text) })}
          className={merge_classes(CRITERION_CONTROL_CLASSES, 'w-[5.5rem]')}
        />
      )}
    </>
  );
}
