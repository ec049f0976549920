import type { Word } from 'tesseract.js';
import { expect, test } from 'vitest';
import { split_figures } from './figures.ts';

/** A word of evenly spaced signs, above the ink that the paper shows. */
function read(text: string, ink: string): string[] {
  const [width, height] = [ink.length, 8];
  const pixels = Uint8Array.from({ length: width * height }, (_, index) => (ink[index % width] === '#' ? 0 : 255));
  const box_of = (x0: number, x1: number) => ({ x0, x1, y0: 0, y1: height });
  const step = width / text.length;
  const symbols = [...text].map((sign, index) => ({ text: sign, bbox: box_of(index * step, (index + 1) * step) }));
  const word = { text, symbols, bbox: box_of(0, width) } as Word;
  const lines = split_figures({ width, height, pixels }, [{ words: [word], baseline: 0, height }]);
  return lines.flatMap(({ words }) => words.map((part) => part.text));
}

test.each([
  ['a blank read as a dot', '1.990,32', '####....####.####.####.#.####.####', ['1', '990,32']],
  ['a dot', '1.990,32', '####.#.####.####.####.#.####.####', ['1.990,32']],
  ['a dot, and figures that touch', '1.990,32', '####.#.#########.####.#.####.####', ['1.990,32']],
])('%s', (_what, text, ink, expected) => {
  expect(read(text, ink)).toEqual(expected);
});
