import type { Word } from 'tesseract.js';
import { expect, test } from 'vitest';
import { split_figures } from './figures.ts';

/** From the top of the figures; a comma hangs below them, and a small dot is hardly larger than dirt. */
const INK: Record<string, [number, number]> = { '#': [0, 8], ',': [6, 10], '-': [7, 8] };

/** Words of evenly spaced signs, above the ink that the paper shows. */
function read(text: string, ink: string): string[] {
  const [width, height] = [ink.length, 10];
  const pixels = Uint8Array.from({ length: width * height }, (_, index) => {
    const [from, to] = INK[ink[index % width] ?? ''] ?? [0, 0];
    const row = Math.floor(index / width);
    return row >= from && row < to ? 0 : 255;
  });
  const texts = text.split(' ');
  const words = [...ink.matchAll(/\S+/g)].map(({ index, 0: { length } }, at) => {
    const box_of = (x0: number, x1: number) => ({ x0: index + x0, x1: index + x1, y0: 0, y1: height });
    const signs = [...(texts[at] ?? '')];
    const step = length / signs.length;
    const symbols = signs.map((sign, place) => ({ text: sign, bbox: box_of(place * step, (place + 1) * step) }));
    return { text: texts[at], symbols, bbox: box_of(0, length) } as Word;
  });
  // The engine gives lines of the same type different heights.
  const [line] = split_figures({ width, height, pixels }, [
    { words, baseline: 0, height },
    { words, baseline: 0, height: height / 2 },
  ]);
  return line?.words.map((word) => word.text) ?? [];
}

test.each([
  ['a blank read as a dot', '1.990,32', '####....####.####.####.,.####.####', ['1', '990,32']],
  ['a dot', '1.990,32', '####.#.####.####.####.,.####.####', ['1.990,32']],
  ['a small dot', '92.795', '####.####..-..####.####.####', ['92.795']],
  ['a date whose dot has no ink', '3.2019', '####....####.####.####.####', ['3.2019']],
  ['a dot, and figures that touch', '1.990,32', '####.#.#########.####.,.####.####', ['1.990,32']],
  ['blanks that the engine missed', '20315,5', '####.####....####....####.####.,.####', ['20', '3', '15,5']],
  ['blanks and a comma', '9259', '####....####.,.####....####', ['9', '2,5', '9']],
  ['a lost comma, and figures that touch', '28173', '####.####.####.,.#########', ['28173']],
  ['a comma read as a figure', '52177', '####.####.,.####.####', ['52,77']],
  ['a comma between a dot without ink and a rule', '4.77,43', '####.####.####.,.####.####.#', ['4.77,43']],
  [
    'figures that touch, beside narrow ones',
    '2024 35 35 35',
    '################# ##.## ##.## ##.##',
    ['2024', '35', '35', '35'],
  ],
])('%s', (_what, text, ink, expected) => {
  expect(read(text, ink)).toEqual(expected);
});
