import { expect, test } from 'vitest';
import { make_pdf } from '#e2e/sample-files.ts';
import { read_pdf } from './read-pdf.ts';

/** Draws each text by itself. */
const read = async (rows: [text: string, left: number][][]) => {
  const texts = rows.flatMap((row, index) => row.map(([text, left]) => ({ text, left, top: 100 + 14 * index })));
  return (await read_pdf(make_pdf([{ texts }]))).markdown;
};

test('cells that are as close as words stay apart, and words together', async () => {
  const accounts = ['401000', '401007', '401014'].map((account): [string, number][] => [
    [account, 70],
    ['Compte de tiers', 110],
    ['1 576,82', 300],
  ]);
  expect(await read(accounts)).toContain('| 401007 | Compte de tiers | 1 576,82 |');
  // No blank is drawn here at all: each gap may be one.
  const words = ['401000', '401007', '401014'].map((account): [string, number][] => [
    [account, 70],
    ['Compte', 110],
    ['tiers', 153],
    ['576,82', 300],
  ]);
  expect(await read(words)).toContain('| 401007 Compte tiers | 576,82 |');
});

test('words whose letters are spaced stay whole', async () => {
  const drawing = [1, 2, 3].map(
    (line) =>
      `BT 70 ${700 - 14 * line} Td /F 14 Tf 1.35 Tc (ART) Tj 32.05 0 Td /F 11 Tf 0 Tc (ICLE ${line} du bail) Tj ET `,
  );
  expect((await read_pdf(make_pdf([{ texts: [], drawing: drawing.join('') }]))).markdown).toContain(
    'ARTICLE 3 du bail',
  );
});
