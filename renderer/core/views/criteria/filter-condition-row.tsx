import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { find_field } from '../model/field-descriptor.ts';
import {
  carry_operand_on_operator_change,
  empty_operand_for,
  field_operators,
  operator_value_editor,
} from '../model/filter-operators.ts';
import { is_relative_date } from '../model/relative-dates.ts';
import type { FieldDescriptor, FilterCondition } from '../model/types.ts';
import { CRITERION_LINE_CLASSES, RemoveCriterionButton } from './criterion-line.tsx';
import { RelativeDateLine } from './date-value-editor.tsx';
import { FieldPicker } from './field-picker.tsx';
import { FilterValueEditor, type ValueOptionsFor } from './filter-value-editor.tsx';
import { OperatorPicker } from './operator-picker.tsx';

type ConditionContent = Omit<FilterCondition, 'id'>;

type FilterConditionRowProps = {
  condition: FilterCondition;
  candidates: readonly FieldDescriptor[];
  onChange: (changes: Partial<ConditionContent>) => void;
  onRemove: () => void;
  valueOptionsFor?: ValueOptionsFor;
};

/** The field's first operator, without a value yet. Undefined for a field that has no operator. */
export function blank_condition(descriptor: FieldDescriptor | undefined): ConditionContent | undefined {
  const operator = descriptor && field_operators(descriptor)[0];
  return operator && { field: descriptor.key, operator, value: empty_operand_for(descriptor, operator) };
}

export function FilterConditionRow(props: FilterConditionRowProps) {
  const { condition, candidates, onChange } = props;
  const t = useTranslate();
  const descriptor = find_field(candidates, condition.field);
  const edits_date = descriptor && operator_value_editor(descriptor, condition.operator) === 'date';

  function choose_field(key: string) {
    const blank = blank_condition(find_field(candidates, key));
    if (blank && key !== condition.field) onChange(blank);
  }

  return (
    <div data-slot="filter-condition" className="flex grow flex-col gap-1">
      <div className={CRITERION_LINE_CLASSES}>
        <FieldPicker candidates={candidates} value={condition.field} onChange={choose_field} />
        {descriptor ? (
          <>
            <OperatorPicker
              descriptor={descriptor}
              value={condition.operator}
              onChange={(operator) =>
                onChange({
                  operator,
                  value: carry_operand_on_operator_change(descriptor, condition.operator, operator, condition.value),
                })
              }
            />
            <FilterValueEditor
              descriptor={descriptor}
              condition={condition}
              onChange={(value) => onChange({ value })}
              valueOptionsFor={props.valueOptionsFor}
              allowRelativeDates
              relativeDetails="hosted"
            />
          </>
        ) : (
          <span className="text-small text-text-secondary">{t('core.filter_builder.unknown_field')}</span>
        )}
        <RemoveCriterionButton label={t('core.filter_builder.remove_condition')} onRemove={props.onRemove} />
      </div>
      {edits_date && is_relative_date(condition.value) && (
        <RelativeDateLine
          value={condition.value}
          onChange={(value) => onChange({ value })}
          ariaLabel={t('core.filter_builder.filter_value')}
        />
      )}
    </div>
  );
}
