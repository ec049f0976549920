/*
 * Checks how a filter tree becomes a request for runs: which conditions are merged, ignored or
 * refused, and which instants the dates turn into. Small builders make the trees, and `translated`
 * runs them with a fixed clock and zone, so the expected timestamps do not depend on the machine.
 */
import { expect, test } from 'vitest';
import { make_date_context } from '#renderer/core/views/model/date-context.ts';
import type { FilterCondition, FilterGroup, FilterNode } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { runs_filter_fields, runs_filter_to_request } from './runs-filter.ts';

/**
 * Built with a carried record, because the field for the document exists only in that case.
 */
const FIELDS = runs_filter_fields({ table_id: 'table', row_id: 'row' }, translate);
const is = (field: string, value: string): FilterCondition => ({ id: 'c', field, operator: 'is', value });
const date = (operator: FilterCondition['operator'], value: FilterCondition['value']): FilterCondition => ({
  id: 'c',
  field: 'created_at',
  operator,
  value,
});
const and = (...children: FilterNode[]): FilterGroup => ({ id: 'g', conjunction: 'and', children });
const or = (...children: FilterNode[]): FilterGroup => ({ id: 'g', conjunction: 'or', children });

/**
 * Months count from 0, so "now" is 12 March 2024 at noon UTC and seven days back is 5 March.
 * Filters and refusal reasons share one return value, which lets a single table hold both.
 */
function translated(tree: FilterGroup, zone = 'Europe/Paris') {
  const result = runs_filter_to_request(tree, FIELDS, make_date_context(Date.UTC(2024, 2, 12, 12), zone));
  return result.ok ? result.filters : result.reason;
}

// Repeating the same process is harmless, but two different ones contradict each other. "After 10
// March" starts on the 11th, so it cannot meet "on or before 10 March".
test.each<[FilterGroup, unknown]>([
  [
    and(is('record', 'row'), is('process_id', 'hash'), is('process_id', 'hash')),
    { records: ['row'], process_id: 'hash' },
  ],
  [and(is('process_id', ''), is('unknown', 'x'), or()), {}],
  [or(is('process_id', '')), {}],
  [or(is('process_id', 'hash')), 'unsupported'],
  [and(and(is('process_id', 'hash'))), 'unsupported'],
  [and(is('process_id', 'hash'), is('process_id', 'graph')), 'impossible'],
  [and(date('after', '2024-03-10'), date('on_or_before', '2024-03-10')), 'impossible'],
  [and(date('before', '2024-03-05'), date('before', '2024-06-01')), { to: '2024-03-04T23:59:59.999999+01:00' }],
  // The clocks change on that day.
  [and(date('is', '2024-03-31')), { from: '2024-03-31T00:00:00+01:00', to: '2024-03-31T23:59:59.999999+02:00' }],
  [
    and(date('on_or_after', { relative: { anchor: 'today', unit: 'day', offset: -7 } })),
    { from: '2024-03-05T00:00:00+01:00' },
  ],
  [and(date('is', '2024-02-30')), 'invalid_date'],
  [and(date('is', '1970-01-01')), 'invalid_date'],
  [and(date('after', '2099-12-31')), 'invalid_date'],
])('filter %#', (tree, expected) => expect(translated(tree)).toEqual(expected));

test('west of UTC, the offset is negative and the last day of 2099 ends too late', () => {
  const zone = 'America/St_Johns';
  expect(translated(and(date('on_or_after', '2024-01-05')), zone)).toEqual({ from: '2024-01-05T00:00:00-03:30' });
  // At -03:30 that day ends just before 03:30 UTC on 1 January 2100, past the accepted period.
  expect(translated(and(date('is', '2099-12-31')), zone)).toBe('invalid_date');
});
