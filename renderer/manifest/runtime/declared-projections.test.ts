/*
 * Tests the helpers that turn declarations into what a screen shows and sends: merged columns, the
 * guard on secret inputs, the stripping of read-only fields, and row decisions. Small factories
 * build the least declaration that each case needs. The locale is shared by all tests here, so it
 * is put back after each one.
 */
import { afterEach, expect, test } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { ProcessFormField, ProcessStep } from '../types/projection.ts';
import { assert_secret_process_inputs, strip_read_only_row_fields } from './confirmed-process-inputs.ts';
import { merge_column_presentations } from './declared-projections.ts';
import { DecisionRequiseProcessus, is_row_decision_skipped } from './row-decision.ts';

afterEach(() => set_locale('fr'));

type Column = { key: string; readonly label: string; width?: number; readonly lockedReason?: string };
/**
 * The label is a getter, as in a real column whose text must follow the language.
 */
const column = (key: string): Column => ({
  key,
  get label() {
    return translate('core.common.close');
  },
  width: 1,
});

test('a presentation wins over its column, and texts keep following the language', () => {
  const [merged] = merge_column_presentations([column('a')], {
    a: ({ width = 0 }) => ({
      width: width + 1,
      get lockedReason() {
        return translate('core.entity_actions.delete');
      },
    }),
  });
  // The width comes from the column's own value, 1 + 1 = 2. The same merged object is read again
  // after the switch to English, which works only if both getters survived the merge; a plain
  // spread would have frozen "Fermer".
  expect(merged).toEqual({ key: 'a', label: 'Fermer', width: 2, lockedReason: 'Supprimer' });
  set_locale('en');
  expect(merged).toEqual({ key: 'a', label: 'Close', width: 2, lockedReason: 'Delete' });
});

// In the first case b and c have no column, and the error names the first. In the second, toString
// exists on every plain object by inheritance, so it is reported as absent only because the merge
// looks at own properties.
test.each([
  [['a'], ['a', 'b', 'c'], 'Présentation sans colonne de projection : b'],
  [['a', 'b', 'toString'], ['a', 'b'], 'Présentation absente pour la colonne : toString'],
])('columns %j with the presentations %j are refused', (columns, presented, message) => {
  const presentations = Object.fromEntries(presented.map((key) => [key, () => ({})]));
  // An Error object makes the whole message count; a string would also accept a partial match.
  expect(() => merge_column_presentations(columns.map(column), presentations)).toThrow(new Error(message));
});

const field = (key: string, declared: Partial<ProcessFormField> = {}): ProcessFormField => ({
  key,
  label_key: '',
  field_type: 'text',
  ...declared,
});
const step = (kind: ProcessStep['source']['kind']): ProcessStep => ({ source: { kind, name: 's' }, inputs: [] });
const SECRET = [field('password', { write_only_secret: true })];

// A single step that is not a capability is enough to refuse a secret, even beside one that is.
// The undefined case exercises the default of an empty object, and the last shows that nothing is
// checked without a secret field.
test.each([
  ['a secret for a capability', SECRET, [step('capacity')], {}, null],
  ['a secret with a prefilled value', SECRET, [step('capacity')], { password: 'x' }, /adaptateur d'écran/],
  ['a secret for another step', SECRET, [step('capacity'), step('edge')], undefined, /exige une capacité/],
  ['no secret', [field('name')], [step('process')], { name: 'x' }, null],
])('%s: refused with %s', (_name, fields, steps, brought_along, refusal) => {
  const check = () => assert_secret_process_inputs({ fields, steps }, brought_along);
  if (refusal) expect(check).toThrow(refusal);
  else expect(check).not.toThrow();
});

test('what a row only shows is not sent; a decision to be taken again carries no choice', () => {
  const row = { title: 'Bail', file_size: 12 };
  const rows_input = { key: 'rows', max_rows: 1, fields: [field('title'), field('file_size', { read_only: true })] };
  expect(strip_read_only_row_fields({ rows_input }, row)).toEqual({ title: 'Bail' });
  // With nothing to strip, the very same row comes back, not a copy.
  expect(strip_read_only_row_fields({}, row)).toBe(row);

  // The choice goes in but is absent from the error's decision, so a row marked "skip" does not
  // count as skipped once the decision has to be taken again.
  const error = new DecisionRequiseProcessus({ state: 'duplicate', reason_code: 'duplicate', choice: 'skip' });
  expect(error).toMatchObject({ name: 'DecisionRequiseProcessus', message: 'duplicate' });
  expect(error.decision).toEqual({ state: 'duplicate', reason_code: 'duplicate' });
  expect(is_row_decision_skipped({ state: 'duplicate', choice: 'skip' })).toBe(true);
  expect(is_row_decision_skipped(error.decision)).toBe(false);
});
