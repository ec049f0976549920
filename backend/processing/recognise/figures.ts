import type { Word } from 'tesseract.js';
import type { FoundLine } from './engine.ts';
import { median } from './median.ts';

/** From the middle of a figure to the next one's, in widths of a figure: more than this, and there is a blank between. */
const STEP_MAX = 1.55;

/** The engine takes figures that stand beside each other for one number: "20 3 15,5" for "20315,5". */
export function split_figures(lines: FoundLine[]): FoundLine[] {
  const width = median(
    lines.flatMap(({ words, height }) =>
      words.flatMap(({ symbols }) =>
        symbols.filter(({ text }) => /^[02-9]$/.test(text)).map(({ bbox }) => (bbox.x1 - bbox.x0) / height),
      ),
    ),
  );
  return lines.map((line) => ({
    ...line,
    words: line.words.flatMap((word) => split(word, STEP_MAX * width * line.height)),
  }));
}

function split(word: Word, step_max: number): Word[] {
  const { symbols, bbox } = word;
  const starts = steps_of(word).flatMap((step, index) => (step > step_max ? [index] : []));
  if (starts.length === 0) return [word];
  return [0, ...starts].map((start, index) => {
    const part = symbols.slice(start, starts[index]);
    const [x0, x1] = [part[0]?.bbox.x0 ?? bbox.x0, part.at(-1)?.bbox.x1 ?? bbox.x1];
    return { ...word, symbols: part, text: part.map(({ text }) => text).join(''), bbox: { ...bbox, x0, x1 } };
  });
}

/** How far the middle of each sign is from the one before it: 0 unless both are figures. */
const steps_of = ({ symbols }: Word): number[] =>
  symbols.map(({ text, bbox }, index) => {
    const before = symbols[index - 1];
    if (!before || !/^\d$/.test(before.text) || !/^\d$/.test(text)) return 0;
    return (bbox.x0 + bbox.x1 - before.bbox.x0 - before.bbox.x1) / 2;
  });
