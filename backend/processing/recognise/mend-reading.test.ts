import type { Word } from 'tesseract.js';
import { expect, test } from 'vitest';
import type { Engine, Reading } from './engine.ts';
import { mend_reading } from './mend-reading.ts';

const word = (text: string, x0: number, y0: number, confidence = 96) =>
  ({ text, confidence, symbols: [], bbox: { x0, y0, x1: x0 + 12 * text.length, y1: y0 + 20 } }) as unknown as Word;
const reading = (...lines: Word[][]): Reading => ({
  blocks: [lines.map((words) => ({ words, baseline: words[0]?.bbox.y1 ?? 0, height: 26 }))],
  confidence: 90,
});

test('a skipped amount is found beside its label, but not the part of one that a stain has left', async () => {
  const [width, height] = [600, 200];
  const pixels = new Uint8Array(width * height).fill(255);
  const ink = (left: number, right: number, top: number) => {
    for (let y = top; y < top + 20; y += 1) pixels.fill(90, y * width + left, y * width + right);
  };
  ink(300, 372, 20);
  // The stain, and what stands right of it.
  ink(280, 300, 100);
  ink(304, 328, 100);
  ink(336, 408, 100);
  const rest = reading(
    [word('412,77', 300, 20)],
    [word('|', 240, 100, 40), word('69', 304, 100), word('940,48', 336, 100)],
  );
  const engine = { read: async () => rest } as unknown as Engine;
  const first = reading([word('Loyer', 20, 20)], [word('Taxe', 20, 100)]);
  const lines = await mend_reading(
    { picture: { width, height, pixels }, scale: 1, transform: [1, 0, 0, 1, 0, 0], dpi: 200 },
    first,
    engine,
  );
  expect(lines.map(({ words }) => words.map(({ text }) => text).join(' '))).toEqual(['Loyer 412,77', 'Taxe']);
});
