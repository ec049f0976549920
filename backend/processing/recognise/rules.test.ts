import type { Word } from 'tesseract.js';
import { expect, test } from 'vitest';
import { make_pdf } from '#e2e/sample-files.ts';
import { ILLEGIBLE } from '#e2e/sample-scans.ts';
import { open_pdf } from '../extract/pdf/open-pdf.ts';
import { type DrawnPage, draw_for_reading } from './draw-page.ts';
import { recognise_page } from './recognise-page.ts';
import { without_rules } from './rules.ts';

const LETTERS = [
  { text: 'Solde dû : 1 857,08 €', top: 112, left: 72, size: 12 },
  { text: 'TOTAL', top: 200, left: 72, size: 40 },
];
/** Double lines, a little askew, that touch the letters. */
const GRID = [100, 102, 115, 117].map((top) => `60 ${842 - top} m 400 ${841 - top} l S\n`).join('');
const SIDES = [62, 64, 300, 302].map((left) => `${left} 600 m ${left + 0.5} 780 l S\n`).join('');

const open = (drawing: string) =>
  open_pdf(make_pdf([{ texts: LETTERS, drawing: `${ILLEGIBLE}0.7 w ${drawing}` }])).promise;
async function draw(drawing: string): Promise<DrawnPage> {
  const document = await open(drawing);
  const posture = { quarter_turns: 0, slant: 0, letter_height: undefined };
  return draw_for_reading(document, await document.getPage(1), posture);
}
const ink_of = ({ picture }: DrawnPage) => picture.pixels.reduce((sum, shade) => sum + 255 - shade, 0);

test('ruled lines are erased, and letters stay', async () => {
  const [plain, ruled] = [await draw(''), await draw(GRID + SIDES)];
  expect(without_rules(plain)).toBeUndefined();
  const erased = without_rules(ruled);
  expect(ink_of(ruled)).toBeGreaterThan(1.5 * ink_of(plain));
  expect(erased && ink_of(erased) / ink_of(plain)).toBeCloseTo(1, 1);
});

test.each([
  ['read again without its lines, if much of it was skipped', GRID, ['Solde ']],
  ['read once, if it has none', '', []],
])('a page is %s', async (_what, drawing, expected) => {
  const bbox = { x0: 0, y0: 0, x1: 1600, y1: 2300 };
  const symbols = [...'Solde'].map((text) => ({ text, confidence: 99, bbox }));
  const word = { text: 'Solde', confidence: 90, bbox, symbols } as Word;
  const readings = [[], [[{ words: [word], baseline: 300, height: 30 }]]];
  const read = async () => ({ blocks: readings.shift() ?? [], confidence: 90 });
  const { pieces } = await recognise_page(await open(drawing), 1, { read });
  expect(pieces.map(({ text }) => text)).toEqual(expected);
});
