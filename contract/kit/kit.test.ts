import { describe, expect, test } from 'vitest';
import { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import { is_full_date } from './full-dates.ts';
import { json_bounds_violation } from './json-bounds.ts';
import { closed, stripping, with_rules } from './object-modes.ts';
import { listed_name, text, trimmed_text, within_char_limit } from './text-limits.ts';
import { DATE, ENTERED_DATE, LocationRecord } from './text-patterns.ts';

describe('objects', () => {
  test('a closed object refuses an undeclared key, a stripping one drops it', () => {
    expect(issues_of(closed({ a: z.number() }), { a: 1, b: 2 })).toMatchObject([
      { code: 'unrecognized_keys', keys: ['b'] },
    ]);
    expect(stripping({ a: z.number() }).parse({ a: 1, b: 2 })).toEqual({ a: 1 });
  });

  test('one undeclared key can have its own message', () => {
    const schema = closed({ a: z.number() }, { b: 'B n’existe plus' });
    expect(issues_of(schema, { a: 1, c: 1, b: 2 })[0]?.message).toBe('B n’existe plus');
    expect(issues_of(schema, { a: 1, c: 2 })[0]?.message).not.toBe('B n’existe plus');
  });

  test('rules over the whole value run once every field is valid, and each reports its issue', () => {
    const schema = with_rules(closed({ a: text({ max: 2 }), b: z.number() }), [
      { holds: (value) => value.b > 1, message: 'B_TROP_PETIT', code: 'B_TROP_PETIT' },
      { holds: (value) => value.a !== 'x', message: 'PAS_X', path: ['a'] },
    ]);
    expect(issues_of(schema, { a: 'xxx', b: 0 }).map((issue) => issue.code)).toEqual(['too_big']);
    expect(issues_of(schema, { a: 'x', b: 0 })).toMatchObject([
      { message: 'B_TROP_PETIT', params: { code: 'B_TROP_PETIT' }, path: [] },
      { message: 'PAS_X', path: ['a'] },
    ]);
  });
});

test('a text reports one issue, counts in the unit asked for and gives back the normalised value', () => {
  expect(issues_of(text({ max: 3, pattern: /^a+$/ }), 'bbbb')).toHaveLength(1);
  expect(issues_of(trimmed_text(1, 10), '   ')).toMatchObject([{ code: 'too_small' }]);
  expect(text({ trim: true, lower: true, min: 2 }).parse('  AB ')).toBe('ab');
  expect(text({ max: 2 }).safeParse('😀😀').success).toBe(false);
  expect(text({ max: 2, unit: 'characters' }).safeParse('😀😀').success).toBe(true);
  expect(text({ max: 7, unit: 'bytes' }).safeParse('😀😀').success).toBe(false);
  expect(within_char_limit('😀'.repeat(3), 2)).toBe(false);
});

test('a name has a visible sign; beside one, invisible signs stay', () => {
  const unseen = [
    '\u200b',
    ' \u2060 ',
    '\u00ad\u200d',
    '\ufeff',
    '\u3164',
    '\u2800',
    '\ufe0f',
    '\u{e0061}',
    '\u200e\u200b',
  ];
  expect(unseen.filter((name) => trimmed_text(1, 10).safeParse(name).success)).toEqual([]);
  expect(trimmed_text(0, 10).parse('\u200b')).toBe('');
  expect(listed_name(10).parse('\u200e Bail \u200f')).toBe('Bail');
  const seen = [
    'می\u200cخواهم',
    'עדן',
    'ที่ดิน',
    'क्\u200dष',
    '👩\u200d⚖\ufe0f',
    '1\ufe0f\u20e3',
    '·',
    '한',
    'co\u00adpie',
    'a\u200bb',
  ];
  expect(seen.map((name) => trimmed_text(1, 20).parse(` ${name} `))).toEqual(seen);
});

test('the limits of a text reach its JSON Schema, also through a derived contract', () => {
  const code = trimmed_text(2, 8, { pattern: /^[a-z]+$/ }).describe('A code');
  expect(z.toJSONSchema(code)).toMatchObject({ minLength: 2, maxLength: 8, pattern: '^[a-z]+$' });
  expect(z.toJSONSchema(text({ pattern: /^[a-z]+$/i }))).not.toHaveProperty('pattern');
});

test('a location has no city, and dates exist in the calendar', () => {
  const location = {
    country: 'fr',
    subdivision: null,
    city: null,
    zone: 'eu_eea',
    source: null,
    verified_at: null,
    scope: 'provider_inference',
    status: 'established',
  };
  expect(LocationRecord.safeParse(location).success).toBe(true);
  expect(LocationRecord.safeParse({ ...location, city: 'Paris' }).success).toBe(false);
  expect([DATE.safeParse('2025-02-29').success, DATE.safeParse('2024-02-29').success]).toEqual([false, true]);
  const days = ['2024-02-29', '1804-03-21', '2025-02-29', '0026-03-04', '12024-01-01'];
  expect(days.filter((day) => ENTERED_DATE.safeParse(day).success)).toEqual(days.slice(0, 2));
  expect(days.filter(is_full_date)).toEqual(days.slice(0, 2));
});

test.each([
  [{ a: [[1]] }, undefined],
  [{ a: [[[1]]] }, 'profondeur'],
  [{ a: 'x'.repeat(2001) }, 'longueur_valeur'],
  [{ a: Array.from({ length: 51 }, () => 0) }, 'cardinalite_tableau'],
  [Object.fromEntries(Array.from({ length: 61 }, (_, index) => [`${index}`.repeat(70), 0])), 'cardinalite_cles'],
  [{ ['k'.repeat(65)]: 0 }, 'longueur_cle'],
])('the bounds of a free JSON value, case %#', (value, violation) => {
  expect(json_bounds_violation(value)).toBe(violation);
});
