/*
 * Checks the limits of the width classes and the count of columns, including the infinite width
 * that stands before the first measurement.
 */
import { expect, test } from 'vitest';
import { columns_that_fit, toolbar_mode, width_class } from './container-width.ts';

test.each([
  [359.5, 'minimal', 'overflow'],
  [360, 'compact', 'inline'],
  [559.9, 'compact', 'inline'],
  [560, 'full', 'inline'],
  [Number.POSITIVE_INFINITY, 'full', 'inline'],
])('a container of %d px is %s, its toolbar %s', (width, size, mode) => {
  expect([width_class(width), toolbar_mode(width)]).toEqual([size, mode]);
});

// n items need n - 1 gaps, so one gap is added to the container: (1000 + 16) / (300 + 16) is 3.2,
// hence 3.
test.each([
  [1000, 300, 16, 3],
  [250, 300, 16, 1],
  [0, 300, 16, 1],
  [1000, 0, 16, 1],
  [Number.POSITIVE_INFINITY, 300, 16, 1],
])('%d px hold items of %d px with gaps of %d px %d times', (container, item, gap, columns) => {
  expect(columns_that_fit(container, item, gap)).toBe(columns);
});
