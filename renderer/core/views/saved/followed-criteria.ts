import { same_value } from '#contract/kit/request-marks.ts';
import type { ViewConfig } from '../model/types.ts';

export type Criteria = Partial<Pick<ViewConfig, 'filterTree' | 'colorRules'>>;

/** The criteria without the values that they look for. */
const shape_of = (criteria: unknown) => JSON.stringify(criteria, (key, part) => (key === 'value' ? undefined : part));

/**
 * When a category or a tag gives way to another, the stored views name the new one. A view on screen has to look for it
 * too, or it would suddenly be empty. Whatever the person has changed on screen since `begun` stays, and so does a view
 * that a colleague has built differently.
 */
export function followed_criteria(shown: ViewConfig, begun: ViewConfig, stored: ViewConfig): Criteria | undefined {
  const followed = (['filterTree', 'colorRules'] as const).filter(
    (part) =>
      !same_value(begun[part], stored[part]) &&
      shape_of(begun[part]) === shape_of(stored[part]) &&
      same_value(shown[part], begun[part]),
  );
  return followed.length > 0 ? Object.fromEntries(followed.map((part) => [part, stored[part]])) : undefined;
}
