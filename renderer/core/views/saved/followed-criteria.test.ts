/*
 * Checks which criteria a shown view takes over once a stored tag has been replaced. The begun and
 * stored views are the same in every row, so only the person's own edits decide whether the
 * filter, the colour rules, both or neither follow.
 */
import { expect, test } from 'vitest';
import type { ColorRule, ViewConfig } from '../model/types.ts';
import { parse_view_config } from '../model/view-config.ts';
import { type Criteria, followed_criteria } from './followed-criteria.ts';

const on = (field: string, value: unknown) => ({ id: field, field, operator: 'has_any_of', value });
const rule = (value: string): ColorRule => ({ fieldKey: 'tags', op: 'has_any_of', value: [value], tone: 'warning' });
const view = (children: object[], colorRules: ColorRule[] = []) =>
  parse_view_config({ filterTree: { id: 'root', conjunction: 'and', children }, colorRules });

const BEGUN = view([on('tags', ['chantier'])], [rule('chantier')]);
const STORED = view([on('tags', ['travaux'])], [rule('travaux')]);
const OWN = on('title', ['toit']);

// In the third row the filter now looks for `paie`, so its begun condition is gone from the screen
// and only the untouched colour rule follows.
test.each<[string, ViewConfig, Criteria | undefined]>([
  ['has changed nothing', BEGUN, STORED],
  [
    'has added a condition and a colour',
    view([OWN, on('tags', ['chantier'])], [rule('chantier'), rule('urgent')]),
    view([OWN, on('tags', ['travaux'])], [rule('travaux'), rule('urgent')]),
  ],
  ['looks for another tag', view([on('tags', ['paie'])], [rule('chantier')]), { colorRules: STORED.colorRules }],
  ['has removed both', view([OWN]), undefined],
])('"chantier" has become "travaux", and the person %s', (_name, shown, expected) => {
  const { filterTree, colorRules } = expected ?? {};
  const followed = followed_criteria(shown, BEGUN, STORED)?.shown;
  expect([followed?.filterTree, followed?.colorRules]).toEqual([filterTree, colorRules]);
});
