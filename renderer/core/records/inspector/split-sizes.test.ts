/*
 * Checks that the percentages of `split_pane_sizes`, turned back into pixels, give the expected
 * default, minimum, maximum and rest, in that order; a null result becomes an empty list.
 */
import { expect, test } from 'vitest';
import { percent_of, split_pane_sizes } from './split-sizes.ts';

test.each([
  ['room for everything', 2000, 0, [480, 320, 800, 1200]],
  ['a remembered width above the maximum', 1000, 700, [600, 320, 600, 400]],
  ['less room than the minimum', 500, 0, [100, 100, 100, 400]],
  ['no room at all', 400, 0, [0, 0, 0, 400]],
  ['a hidden container', 0, 0, []],
])('%s', (_name, total, remembered, pixels) => {
  // With a total of 500, the rest takes 400, so maximum, minimum and default all fall to 100.
  const sizes = split_pane_sizes({ total, width: 480, min: 320, max: 800, rest_min: 400 }, remembered);
  expect(Object.values(sizes ?? {}).map((size) => Math.round(percent_of(size, total)))).toEqual(pixels);
});
