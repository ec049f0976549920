import { has_full_year } from '#contract/kit/full-dates.ts';
import { translate } from '#renderer/i18n/translate.ts';

const DATE_INPUT_TYPES = ['date', 'month', 'datetime-local'];

/**
 * What is wrong with a half-typed date or number, or a date without a full year; undefined for a value that counts.
 * The input then also keeps the form around it from being sent.
 */
export function check_input(control: HTMLInputElement | HTMLTextAreaElement): string | undefined {
  const fault = fault_of(control);
  control.setCustomValidity(fault ?? '');
  return fault;
}

function fault_of({ type, value, validity }: HTMLInputElement | HTMLTextAreaElement): string | undefined {
  if (DATE_INPUT_TYPES.includes(type)) {
    const is_readable = !validity.badInput && (value === '' || has_full_year(value));
    return is_readable ? undefined : translate('core.field_cell.date_expected');
  }
  return type === 'number' && validity.badInput ? translate('core.field_cell.number_expected') : undefined;
}

/** A half-typed date or number has no value: whatever removes its input, or sends the form, must go there first. */
export const find_unreadable_input = (form: HTMLElement | null) =>
  [...(form?.querySelectorAll('input') ?? [])].find(({ validity }) => validity.badInput || validity.customError);
