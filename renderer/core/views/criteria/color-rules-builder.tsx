import type { PointerEvent } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { color_rule_condition, color_rule_scope, default_color_rule } from '../model/color-rules.ts';
import { find_field } from '../model/field-descriptor.ts';
import { carry_operand_on_operator_change } from '../model/filter-operators.ts';
import type { ColorRule, FieldDescriptor, FilterValue } from '../model/types.ts';
import { is_list, value_text } from '../model/unknown-values.ts';
import { ColorRuleFillPicker } from './color-fill-picker.tsx';
import {
  AddCriterionButton,
  CRITERION_LINE_CLASSES,
  CriteriaList,
  CriteriaScroller,
  CriterionDragHandle,
  EmptyCriteria,
  type MoveOffset,
  RemoveCriterionButton,
} from './criterion-line.tsx';
import { FieldPicker } from './field-picker.tsx';
import { FilterValueEditor, type ValueOptionsFor } from './filter-value-editor.tsx';
import { useOrderedLines } from './line-order.ts';
import { OperatorPicker } from './operator-picker.tsx';
import { CriterionRankLabel } from './picker-trigger.tsx';

export type ColorRulesBuilderProps = {
  /** The first one is the field of every new rule. */
  candidates: readonly FieldDescriptor[];
  colorRules: readonly ColorRule[];
  onColorRulesChange: (rules: ColorRule[]) => void;
  valueOptionsFor?: ValueOptionsFor;
};

/** Edits the colour rules of a view. Their order matters: the first one that holds paints. */
export function ColorRulesBuilder(props: ColorRulesBuilderProps) {
  const { candidates, colorRules, onColorRulesChange, valueOptionsFor } = props;
  const t = useTranslate();
  const announce = useAnnouncer();
  const lines = useOrderedLines({
    items: colorRules,
    onChange: onColorRulesChange,
    datasetKey: 'colorKey',
    onMoved: (_rule, position, total) => announce(t('core.color_rules_builder.rule_moved', { position, total })),
  });

  function add_rule() {
    const rule = candidates[0] && default_color_rule(candidates[0]);
    if (rule) onColorRulesChange([...colorRules, rule]);
  }

  const add_label = t('core.color_rules_builder.add_rule');
  const obstacle = candidates.length === 0 ? t('core.filter_builder.no_property') : undefined;
  return (
    <CriteriaScroller>
      <CriteriaList
        data-slot="color-rules-builder"
        footer={<AddCriterionButton label={add_label} obstacle={obstacle} onAdd={add_rule} />}
      >
        {lines.length === 0 && <EmptyCriteria>{t('core.color_rules_builder.no_rules')}</EmptyCriteria>}
        {lines.map((line, index) => (
          <ColorRuleRow
            key={line.id}
            rule={line.item}
            index={index}
            total={lines.length}
            dragKey={line.marker}
            candidates={candidates}
            onChange={line.replace}
            onRemove={line.remove}
            onDragStart={line.start_drag}
            onMove={line.move}
            valueOptionsFor={valueOptionsFor}
          />
        ))}
      </CriteriaList>
    </CriteriaScroller>
  );
}

type ColorRuleRowProps = {
  rule: ColorRule;
  index: number;
  total: number;
  dragKey: string;
  candidates: readonly FieldDescriptor[];
  onChange: (rule: ColorRule) => void;
  onRemove: () => void;
  onDragStart: (event: PointerEvent<HTMLElement>) => void;
  onMove: (offset: MoveOffset) => void;
  valueOptionsFor?: ValueOptionsFor;
};

function ColorRuleRow(props: ColorRuleRowProps) {
  const { rule, index, total, candidates } = props;
  const t = useTranslate();
  const position = index + 1;
  const scope = color_rule_scope(rule);
  const descriptor = find_field(candidates, rule.fieldKey);
  const condition = descriptor && color_rule_condition(rule, descriptor);

  function change(changes: Partial<ColorRule>) {
    const { color, ...changed } = { ...rule, ...changes };
    props.onChange(color === undefined ? changed : { ...changed, color });
  }

  function choose_field(key: string) {
    const field = find_field(candidates, key);
    const fresh = field && default_color_rule(field);
    if (fresh && key !== rule.fieldKey) change({ ...fresh, tone: rule.tone, scope });
  }

  return (
    <div data-color-key={props.dragKey} data-rank={position} data-scope={scope} className={CRITERION_LINE_CLASSES}>
      <CriterionDragHandle
        label={t('core.color_rules_builder.reorder_rule', { position, total })}
        enabled={total > 1}
        onPointerDown={props.onDragStart}
        onMove={props.onMove}
      />
      <CriterionRankLabel
        label={t(index === 0 ? 'core.color_rules_builder.paint_if' : 'core.color_rules_builder.else_if')}
      />
      <FieldPicker candidates={candidates} value={rule.fieldKey} onChange={choose_field} />
      {descriptor && condition ? (
        <>
          <OperatorPicker
            descriptor={descriptor}
            value={condition.operator}
            onChange={(op) => {
              const carried = carry_operand_on_operator_change(descriptor, condition.operator, op, rule.value);
              change({ op, value: normalize_rule_value(carried) });
            }}
          />
          <FilterValueEditor
            descriptor={descriptor}
            condition={condition}
            onChange={(value) => change({ value: normalize_rule_value(value) })}
            valueOptionsFor={props.valueOptionsFor}
            ariaLabel={t('core.color_rules_builder.rule_value')}
          />
        </>
      ) : (
        <span className="text-small text-text-secondary">{t('core.color_rules_builder.unknown_field')}</span>
      )}
      <ColorRuleFillPicker rule={rule} onChange={change} />
      <span className="flex">
        <RemoveCriterionButton
          label={t('core.color_rules_builder.remove_rule_named', { position })}
          title={t('core.color_rules_builder.remove_rule')}
          onRemove={props.onRemove}
        />
      </span>
    </div>
  );
}

/** A rule holds neither booleans nor relative dates. */
function normalize_rule_value(value: FilterValue): ColorRule['value'] {
  if (typeof value === 'string' || typeof value === 'number') return value;
  return is_list(value) ? value.map((item) => value_text(item)) : null;
}
