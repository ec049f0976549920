import type { Word } from 'tesseract.js';
import type { FoundLine } from './engine.ts';
import type { Picture } from './ink.ts';
import { median } from './median.ts';

/** From the middle of a figure to the next one's, in widths of a figure: more than this, and there is a blank between. */
const STEP_MAX = 1.55;
/** Between two signs, as a share of the word's height. */
const BLANK_MIN = 0.25;

/** The engine takes figures that stand beside each other for one number: "20 3 15,5" for "20315,5". */
export function split_figures(picture: Picture, found: FoundLine[]): FoundLine[] {
  const lines = found.map((line) => ({
    ...line,
    words: line.words.flatMap((word) => split_at_dot(picture, word)).map((word) => with_true_places(picture, word)),
  }));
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

/** The engine reads some blanks as a dot, as in "1.990,32" for "1 990,32": such a dot has no ink. */
function split_at_dot(picture: Picture, word: Word): Word[] {
  const dot = word.text.search(/(?<=\d)\.\d{3}/);
  if (dot < 0) return [word];
  const places = inked_places(picture, word.bbox);
  const blank = (places[dot]?.x0 ?? 0) - (places[dot - 1]?.x1 ?? 0);
  const is_blank = places.length === word.symbols.length - 1 && blank > BLANK_MIN * (word.bbox.y1 - word.bbox.y0);
  return is_blank ? split_before({ ...word, symbols: word.symbols.toSpliced(dot, 1) }, [dot]) : [word];
}

function split(word: Word, step_max: number): Word[] {
  const starts = steps_of(word).flatMap((step, index) => (step > step_max ? [index] : []));
  return starts.length > 0 ? split_before(word, starts) : [word];
}

function split_before(word: Word, starts: number[]): Word[] {
  const { symbols, bbox } = word;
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

/** The engine only estimates where each sign of a word stands. Where none touch, their ink shows it. */
function with_true_places(picture: Picture, word: Word): Word {
  if (!/\d\d/.test(word.text)) return word;
  const places = inked_places(picture, word.bbox);
  if (places.length !== word.symbols.length) return word;
  const symbols = word.symbols.map((symbol, index) => ({ ...symbol, bbox: { ...symbol.bbox, ...places[index] } }));
  return { ...word, symbols };
}

/** From left to right, the parts of a rectangle that a white column divides. */
function inked_places({ width, pixels }: Picture, { x0, y0, x1, y1 }: Word['bbox']) {
  const darkest = Array.from({ length: x1 - x0 }, (_, column) => {
    let shade = 255;
    for (let y = y0; y < y1; y += 1) shade = Math.min(shade, pixels[y * width + x0 + column] ?? 255);
    return shade;
  });
  const ink = (255 + Math.min(...darkest)) / 2;
  const places: { x0: number; x1: number }[] = [];
  for (const [column, shade] of darkest.entries()) {
    const x = x0 + column;
    const last = places.at(-1);
    if (shade > ink) continue;
    if (last?.x1 === x) last.x1 = x + 1;
    else places.push({ x0: x, x1: x + 1 });
  }
  return places;
}
