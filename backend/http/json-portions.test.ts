import { expect, test } from 'vitest';
import { json_body } from './json-portions.ts';

const LONG = Array.from({ length: 50 }, (_, index) => ({ index, text: 'é😀'.repeat(20_000 + index) }));

test.each<[string, unknown]>([
  ['short values', [{ a: [1, null, 'é'] }, {}, [], '', null, 0]],
  ['missing values in a long list', [...Array(40)]],
  ['a list whose last items are few', Array.from({ length: 33 }, (_, index) => [index])],
  [
    'an object with a long list',
    { gone: undefined, 'a "key"': 1, rows: Array(40).fill({ a: undefined, b: 'x' }), end: [] },
  ],
  ['long texts, cut between two characters', LONG],
  ['one long text', `a${'😀'.repeat(1_200_000)}`],
])('the response is what JSON.stringify writes: %s', async (_, value) => {
  expect((await new Response(await json_body(value)).text()) === JSON.stringify(value)).toBe(true);
});

test('others are served while long answers are written, however many are asked for at once', async () => {
  let turns = 0;
  let is_written = false;
  const count = () => {
    turns += 1;
    if (!is_written) setImmediate(count);
  };
  setImmediate(count);
  const rows = Array.from({ length: 400 }, () => Array(10_000).fill('a'));
  await Promise.all([json_body(rows), json_body(rows), json_body(rows)]);
  is_written = true;
  expect(turns).toBeGreaterThan(5);
});
