import { same_value } from '#contract/kit/request-marks.ts';
import type { ViewConfig } from '../model/types.ts';

export type Criteria = Partial<Pick<ViewConfig, 'filterTree' | 'colorRules'>>;

/** The criteria without the values that they look for. */
const shape_of = (criteria: unknown) => JSON.stringify(criteria, (key, part) => (key === 'value' ? undefined : part));

/** The conditions of a filter, or the colour rules, that look for a value. */
function valued_parts(criteria: unknown): unknown[] {
  const found: unknown[] = [];
  JSON.stringify(criteria, (_key, part) => {
    if (Object(part).value !== undefined) found.push(part);
    return part;
  });
  return found;
}

/**
 * When a category or a tag gives way to another, the stored views name the new one. A view on screen has to look for it
 * too, or it would suddenly be empty. Returns what to show, and the stored criteria that it comes from by now. What the
 * person has added on screen since `begun` stays. Nothing follows if they have changed the same value themselves, or if a
 * colleague has built the view differently.
 */
export function followed_criteria(
  shown: ViewConfig,
  begun: ViewConfig,
  stored: ViewConfig,
): { shown: Criteria; begun: Criteria } | undefined {
  const followed = (['filterTree', 'colorRules'] as const).flatMap((part) => {
    if (shape_of(begun[part]) !== shape_of(stored[part])) return [];
    const present = valued_parts(stored[part]);
    const changes = valued_parts(begun[part])
      .map((before, index) => ({ before, after: present[index] }))
      .filter(({ before, after }) => !same_value(before, after));
    const on_screen = valued_parts(shown[part]);
    const is_kept = changes.every(({ before }) => on_screen.some((one) => same_value(one, before)));
    if (changes.length === 0 || !is_kept) return [];
    const with_changes = (_key: string, one: unknown) =>
      changes.find(({ before }) => same_value(one, before))?.after ?? one;
    return [{ part, criteria: JSON.parse(JSON.stringify(shown[part], with_changes)) }];
  });
  if (followed.length === 0) return undefined;
  return {
    shown: Object.fromEntries(followed.map(({ part, criteria }) => [part, criteria])),
    begun: Object.fromEntries(followed.map(({ part }) => [part, stored[part]])),
  };
}
