import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { field_operators, OPERATOR_LABELS } from '../model/filter-operators.ts';
import type { FieldDescriptor, FilterOperator } from '../model/types.ts';
import { ChoicePicker } from './picker-trigger.tsx';

type OperatorPickerProps = {
  descriptor: FieldDescriptor;
  value: FilterOperator;
  onChange: (operator: FilterOperator) => void;
};

export function OperatorPicker({ descriptor, value, onChange }: OperatorPickerProps) {
  const t = useTranslate();
  const label = t(OPERATOR_LABELS[value]);
  return (
    <ChoicePicker
      options={field_operators(descriptor).map((value) => ({ value, label: t(OPERATOR_LABELS[value]) }))}
      value={value}
      onChange={onChange}
      label={label}
      ariaLabel={t('core.filter_builder.operator_named', { name: label })}
      heading={t('core.filter_builder.operator')}
      className="min-w-[9rem] shrink-0"
    />
  );
}
