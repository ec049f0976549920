import type { Word } from 'tesseract.js';
import type { FoundLine } from './engine.ts';
import type { Picture } from './ink.ts';
import { median } from './median.ts';

type Sign = Word['symbols'][number];
type Box = Word['bbox'];

/** From the middle of a figure to the next one's, in widths of a figure: more than this, and there is a blank between. */
const STEP_MAX = 1.55;
/** Between two signs, as a share of the word's height. */
const BLANK_MIN = 0.25;
/** Below the foot of the figures, as shares of their height: a comma begins after the first, and ends after the other. */
const COMMA = { top: -0.3, bottom: 0.05 };
/** In widths of a figure. A wider part of a word holds figures that touch: then nobody knows which sign a comma replaces. */
const FIGURE_MAX = 1.5;
/** Of a word's height. A smaller spot is dirt, a larger one may be a dot. */
const SPOT = 0.08;

/** The engine takes figures that stand beside each other for one number: "20 3 15,5" for "20315,5". */
export function split_figures(picture: Picture, found: FoundLine[]): FoundLine[] {
  const lines = found.map((line) => ({
    ...line,
    words: line.words.flatMap((word) => split_at_dot(picture, word)).map((word) => with_true_places(picture, word)),
  }));
  const usual = median(lines.flatMap(figure_widths));
  return lines.map((line) => {
    const step_max = STEP_MAX * (median(figure_widths(line)) || usual);
    return { ...line, words: line.words.flatMap((word) => split(picture, word, step_max)) };
  });
}

/** All figures of a type are equally wide, but for the "1". */
const figure_widths = ({ words }: FoundLine) =>
  words.flatMap(({ symbols }) =>
    symbols.filter(({ text }) => /^[02-9]$/.test(text)).map(({ bbox }) => bbox.x1 - bbox.x0),
  );

/** The engine reads some blanks as a dot, as in "1.990,32" for "1 990,32": such a dot has no ink. */
function split_at_dot(picture: Picture, word: Word): Word[] {
  const dot = word.text.search(/(?<=\d)\.\d{3}(?!\d)/);
  if (dot < 0) return [word];
  const places = inked_places(picture, word.bbox);
  const blank = (places[dot]?.x0 ?? 0) - (places[dot - 1]?.x1 ?? 0);
  const is_blank = places.length === word.symbols.length - 1 && blank > BLANK_MIN * (word.bbox.y1 - word.bbox.y0);
  return is_blank ? split_before({ ...word, symbols: word.symbols.toSpliced(dot, 1) }, [dot]) : [word];
}

function split(picture: Picture, word: Word, step_max: number): Word[] {
  const starts = steps_of(word).flatMap((step, index) =>
    step > step_max && is_blank_before(picture, word, index) ? [index] : [],
  );
  return starts.length > 0 ? split_before(word, starts) : [word];
}

/** Where signs touch, the engine may say wrongly where they stand: only white paper is a blank. */
function is_blank_before(picture: Picture, { symbols, bbox }: Word, index: number): boolean {
  const [x0 = 0, x1 = 0] = symbols.slice(index - 1, index + 1).map((sign) => Math.round(middle_of(sign)));
  const places = inked_places(picture, { ...bbox, x0, x1 });
  return places.some((place, at) => place.x0 - (places[at - 1]?.x1 ?? x0) > BLANK_MIN * (bbox.y1 - bbox.y0));
}

function split_before(word: Word, starts: number[]): Word[] {
  const { symbols, bbox } = word;
  return [0, ...starts].map((start, index) => {
    const part = symbols.slice(start, starts[index]);
    const [x0, x1] = [part[0]?.bbox.x0 ?? bbox.x0, part.at(-1)?.bbox.x1 ?? bbox.x1];
    return { ...word, symbols: part, text: text_of(part), bbox: { ...bbox, x0, x1 } };
  });
}

/** How far the middle of each sign is from the one before it: 0 unless both are figures. */
const steps_of = ({ symbols }: Word): number[] =>
  symbols.map((sign, index) => {
    const before = symbols[index - 1];
    return before && is_figure(before) && is_figure(sign) ? middle_of(sign) - middle_of(before) : 0;
  });

const is_figure = (sign?: Sign) => /^\d$/.test(sign?.text ?? '');
const text_of = (signs: Sign[]) => signs.map(({ text }) => text).join('');
const middle_of = ({ bbox }: Sign) => (bbox.x0 + bbox.x1) / 2;

/** The engine only estimates where each sign of a word stands. Where none touch, their ink shows it. */
function with_true_places(picture: Picture, word: Word): Word {
  if (!/\d\d/.test(word.text)) return word;
  const places = inked_places(picture, word.bbox);
  const signs = with_comma(word.symbols, places);
  if (places.length !== signs.length) return word;
  const symbols = signs.map((sign, index) => ({ ...sign, bbox: { ...sign.bbox, ...places[index] } }));
  return { ...word, symbols, text: text_of(symbols) };
}

/** The engine misses some commas, or takes them for a figure: "41250" and "412150" for "412,50". */
function with_comma(signs: Sign[], places: Box[]): Sign[] {
  const [top, foot] = [median(places.map(({ y0 }) => y0)), median(places.map(({ y1 }) => y1))];
  const below_foot = (y: number) => (y - foot) / (foot - top);
  const is_comma = ({ y0, y1 }: Box) =>
    below_foot(y0) > COMMA.top && below_foot(y0) < 0 && below_foot(y1) > COMMA.bottom;
  const widths = places.map(({ x0, x1 }) => x1 - x0);
  if (Math.max(...widths) > FIGURE_MAX * median(widths)) return signs;
  const replaced = places.length > signs.length ? 0 : 1;
  const at = places.findIndex(
    (place, index) =>
      is_comma(place) && [0, index - 1, index, index + replaced].every((other) => is_figure(signs[other])),
  );
  const figure = signs[at];
  return figure ? signs.toSpliced(at, replaced, { ...figure, text: ',' }) : signs;
}

/** From left to right, the parts of a rectangle that a white column divides. */
function inked_places({ width, pixels }: Picture, { x0, y0, x1, y1 }: Box): Box[] {
  const shade = (x: number, y: number) => pixels[y * width + x] ?? 255;
  const rows = Array.from({ length: y1 - y0 }, (_, row) => y0 + row);
  const columns = Array.from({ length: x1 - x0 }, (_, column) => x0 + column);
  let darkest = 255;
  for (const x of columns) for (const y of rows) darkest = Math.min(darkest, shade(x, y));
  const places: Box[] = [];
  for (const x of columns) {
    const inked = rows.filter((y) => shade(x, y) <= (255 + darkest) / 2);
    const [first, end] = [inked[0], (inked.at(-1) ?? 0) + 1];
    const last = places.at(-1);
    if (first === undefined) continue;
    if (last?.x1 !== x) places.push({ x0: x, x1: x + 1, y0: first, y1: end });
    else Object.assign(last, { x1: x + 1, y0: Math.min(last.y0, first), y1: Math.max(last.y1, end) });
  }
  return places.filter((place) => Math.max(place.x1 - place.x0, place.y1 - place.y0) > SPOT * (y1 - y0));
}
