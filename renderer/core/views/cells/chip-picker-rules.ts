import { comparable, searched_form } from '#contract/kit/letter-forms.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { FieldDescriptor } from '../model/types.ts';

export type ChipOption = { value: string; label: string; description?: string };

export type SelectionBounds = Pick<FieldDescriptor, 'maxSelected' | 'minSelected' | 'capDisplay' | 'capSoft'>;

/** What the bounds of a field mean for a selection of `count` values. */
export function selection_limits(
  { maxSelected: max, minSelected = 0, capDisplay, capSoft }: SelectionBounds,
  count: number,
) {
  const minimum = minSelected >= 1 ? minSelected : 0;
  const full = max !== undefined && count >= max;
  const at_minimum = minimum > 0 && count <= minimum;
  /** A single required value: choosing another one replaces it. */
  const replaces = full && at_minimum && count === 1;
  const advised = max !== undefined && capSoft !== undefined && capSoft >= 1 && capSoft < max ? capSoft : undefined;
  return {
    minimum,
    full,
    at_minimum,
    replaces,
    advised,
    blocked: full && !replaces,
    over: max !== undefined && count > max,
    above_advice: capDisplay === 'soft' && advised !== undefined && count > advised && !full,
  };
}

export type SelectionLimits = ReturnType<typeof selection_limits>;

/** Where the selection stands against the maximum; empty when the field does not display its cap. */
export function cap_line(bounds: SelectionBounds, count: number, t: Translate): string {
  const { capDisplay, maxSelected: max } = bounds;
  if (!capDisplay || max === undefined) return '';
  const limits = selection_limits(bounds, count);
  const state = t(cap_key(capDisplay, limits), { count, max, soft: limits.advised });
  if (!limits.full) return state;
  const action = limits.replaces
    ? 'core.classification_cap.replace_to_choose'
    : 'core.classification_cap.remove_to_choose';
  return t('core.classification_cap.with_action', { state, action: t(action) });
}

function cap_key(display: 'hard' | 'soft', { over, full, advised }: SelectionLimits) {
  if (display === 'hard') {
    if (over) return 'core.classification_cap.over';
    return full ? 'core.classification_cap.hard_full' : 'core.classification_cap.hard_count';
  }
  if (over) return 'core.classification_cap.recommended_over';
  if (full) return 'core.classification_cap.recommended_full';
  if (advised === undefined) return 'core.classification_cap.recommended_count_limit_only';
  return 'core.classification_cap.recommended_count';
}

/** The remote results not yet offered or chosen, then the local options that hold the term: first those with its accents. */
export function chip_suggestions(
  options: readonly ChipOption[],
  remote: readonly ChipOption[],
  selection: readonly string[],
  term: string,
): ChipOption[] {
  const taken = new Set(selection);
  const is_first = ({ value }: ChipOption) => !taken.has(value) && taken.add(value);
  const local = [searched_form, comparable].flatMap((form) => {
    const wanted = form(term);
    return options.filter((option) => form(option.label).includes(wanted) && is_first(option));
  });
  return [...remote.filter(is_first), ...local];
}

export function is_one_of_labels(labels: readonly string[], term: string): boolean {
  const wanted = searched_form(term);
  return labels.some((label) => searched_form(label) === wanted);
}

export const option_named = (options: readonly ChipOption[], term: string) =>
  options.find(({ label }) => is_one_of_labels([label], term));

/** The term is neither a chosen value nor the label of a local option. */
export function is_new_text(options: readonly ChipOption[], selection: readonly string[], term: string): boolean {
  return term !== '' && !is_one_of_labels(selection, term) && !option_named(options, term);
}
