import type { Word } from 'tesseract.js';
import type { DrawnPage } from './draw-page.ts';
import type { Engine, FoundLine, Reading } from './engine.ts';
import { split_figures } from './figures.ts';
import type { LeaderEnd } from './leaders.ts';
import { median } from './median.ts';
import { without_rules } from './rules.ts';

/** In percent: the engine is hardly ever right below the first, and mostly from the last on. */
const NOISE = 5;
const DOUBTFUL = 50;
export const TRUSTED = 70;
/** A figure that stands alone has no other to confirm it. */
export const SURE = 90;
/** The engine is hardly ever as sure of the signs that it makes of scratches. */
const SURE_SIGN = 95;

/** As multiples of a line's height. */
const SAME_LINE = 0.3;
const CAPITAL = 0.76;
const MUDDLED = { width: 3, height: 1.2 };
const MUDDLED_MAX = 10;
const LETTER = { min: 0.5, max: 1.3 };
const TOUCHING = 0.2;
const BLANK = 0.6;
/** As a share of the place beside a word. */
const INK_BESIDE = 0.1;
/** Of a word's edges, in pixels. */
const BLUR = 3;
/** The shade from which there is only paper, or a scan's noise. */
const PAPER = 215;

/** The lines of a page in reading order, without the mistakes that the engine often makes. */
export async function mend_reading(drawn: DrawnPage, reading: Reading, engine: Engine): Promise<FoundLine[]> {
  const usual = median(reading.blocks.flat().map(({ height }) => height));
  const with_heights = (lines: FoundLine[]) => lines.map((line) => with_true_height(line, usual));
  const rest = await read_rest(drawn, reading, usual, engine);
  const joined = join_columns(reading.blocks.map(with_heights), with_heights(rest), drawn.leaders);
  const lines = await read_muddled(drawn, joined, usual, engine);
  return split_figures(
    drawn.picture,
    lines.map((line) => ({ ...line, words: line.words.filter((word) => !is_noise(word)) })),
  );
}

/** The engine skips narrow columns, and figures that stand between two lines. It reads them where nothing else is left. */
async function read_rest({ picture, ...drawn }: DrawnPage, { blocks }: Reading, usual: number, engine: Engine) {
  if (usual === 0) return [];
  const { width, height } = picture;
  const pixels = picture.pixels.map((shade) => (shade < PAPER ? shade : 255));
  const known = blocks.flat().flatMap(({ words }) => words.filter((word) => !is_noise(word)));
  for (const { bbox } of known) {
    for (let y = bbox.y0 - BLUR; y < bbox.y1 + BLUR; y += 1) {
      pixels.fill(255, y * width + bbox.x0 - BLUR, y * width + bbox.x1 + BLUR);
    }
  }
  if (pixels.every((shade) => shade === 255)) return [];
  const whole_page = { left: 0, top: 0, width, height };
  const rest = await engine.read({ ...drawn, picture: { width, height, pixels } }, whole_page);
  const without_borders = without_rules({ picture, ...drawn })?.picture ?? picture;
  const room = Math.ceil(TOUCHING * usual);
  const has_ink = (left: number, { y0, y1 }: Word['bbox']) => {
    let count = 0;
    for (let y = y0; y < y1; y += 1) {
      const strip = without_borders.pixels.subarray(y * width + left, y * width + left + room);
      count += strip.filter((shade) => shade < PAPER).length;
    }
    return count > INK_BESIDE * room * (y1 - y0);
  };
  const is_whole_word = ({ confidence, bbox }: Word) =>
    confidence >= SURE &&
    bbox.y1 - bbox.y0 > LETTER.min * usual &&
    bbox.y1 - bbox.y0 < LETTER.max * usual &&
    // Else it is what a mistaken word, a stamp or a stain has left of another.
    !has_ink(bbox.x0 - BLUR - room, bbox) &&
    !has_ink(bbox.x1 + BLUR, bbox);
  return rest.blocks
    .flat()
    .flatMap((line) => phrases(line.words, BLANK * usual).map((words): FoundLine => ({ ...line, words })))
    .filter(({ words }) => words.every(is_whole_word));
}

/** Of "1 250,00", one part alone would be another amount. What the engine makes of a cell's border is left out. */
function phrases(words: Word[], blank: number): Word[][] {
  const result: Word[][] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (const word of words.filter(({ text }) => /[\p{L}\p{N}%€]/u.test(text))) {
    if (word.bbox.x0 - end < blank) result.at(-1)?.push(word);
    else result.push([word]);
    end = word.bbox.x1;
  }
  return result;
}

/** The engine has no confidence in the parts of "1 664,59", which are no words, though it is sure of each figure. */
function is_noise({ confidence, symbols }: Word): boolean {
  const certainty = symbols.map((sign) => (/[\p{L}\p{N}]/u.test(sign.text) ? sign.confidence : 0));
  return confidence < NOISE && median(certainty) < SURE_SIGN;
}

/** Where a line has only capitals and figures, the engine takes them for small letters of a larger type. */
function with_true_height(line: FoundLine, usual: number): FoundLine {
  if (line.words.some(({ text }) => /\p{Ll}/u.test(text))) return line;
  // A comma or a bracket reaches lower than the capitals.
  const capitals = line.words.filter(({ text }) => /^[\p{Lu}\p{N}]+$/u.test(text));
  const height = median(capitals.map(({ bbox }) => bbox.y1 - bbox.y0)) / CAPITAL;
  return { ...line, height: height || Math.min(line.height, usual) };
}

/**
 * The engine reads a table without rules column by column. Figures, what is above them, and what dots lead to belong to
 * the line beside.
 */
function join_columns(blocks: FoundLine[][], rest: FoundLine[], leaders: LeaderEnd[] = []) {
  const lines = blocks.flat();
  const in_blocks = blocks.flatMap((block) => {
    const figures = block.filter((line) => is_figures(line) || leaders.some((end) => leads_to(end, line, lines)));
    return figures.length > block.length / 2 ? block : figures;
  });
  const is_cell = new Set([...in_blocks, ...rest]);
  for (const cell of rest) lines.splice(lines.findLastIndex((line) => line.baseline < cell.baseline) + 1, 0, cell);
  const rows = lines.filter((line) => !is_cell.has(line));
  for (const cell of [...is_cell].sort((one, other) => left_of(one) - left_of(other))) {
    const level = rows
      .filter((row) => Math.abs(row.baseline - cell.baseline) < SAME_LINE * row.height)
      .sort((one, other) => left_of(one) - left_of(other));
    const before = level.findLast((row) => right_of(row) <= left_of(cell));
    const after = level.find((row) => left_of(row) >= right_of(cell));
    if (before) before.words.push(...cell.words);
    else if (after) after.words.unshift(...cell.words);
    // In its place among the others.
    else rows.splice(rows.findLastIndex((row) => lines.indexOf(row) < lines.indexOf(cell)) + 1, 0, cell);
  }
  return rows;
}

function leads_to({ x, y }: LeaderEnd, line: FoundLine, lines: FoundLine[]): boolean {
  const is_level = ({ baseline, height }: FoundLine) => Math.abs(y - baseline) < SAME_LINE * height;
  const is_between = ({ bbox }: Word) => bbox.x0 > x && bbox.x0 < left_of(line);
  return is_level(line) && left_of(line) > x && !lines.some((other) => is_level(other) && other.words.some(is_between));
}

const left_of = ({ words }: FoundLine) => words[0]?.bbox.x0 ?? 0;
const right_of = ({ words }: FoundLine) => words.at(-1)?.bbox.x1 ?? 0;

function is_figures({ words }: FoundLine): boolean {
  const text = words.map((word) => word.text).join('');
  return (text.match(/\d/g)?.length ?? 0) > text.length / 2;
}

/** Beside a name in large type, the engine takes the small lines of an address for one word. They are read by themselves. */
async function read_muddled(drawn: DrawnPage, lines: FoundLine[], usual: number, engine: Engine): Promise<FoundLine[]> {
  const is_muddled = ({ confidence, bbox: { x0, y0, x1, y1 } }: Word) =>
    confidence < DOUBTFUL && y1 - y0 > MUDDLED.height * usual && x1 - x0 > MUDDLED.width * usual;
  const result: FoundLine[] = [];
  let count = 0;
  for (const line of lines) {
    const words: Word[] = [];
    const others: FoundLine[] = [];
    for (const word of line.words) {
      const again = is_muddled(word) && count < MUDDLED_MAX ? await engine.read(drawn, around(word)) : undefined;
      if (again) count += 1;
      if (again && again.confidence >= TRUSTED)
        others.push(...again.blocks.flat().map((small) => with_true_height(small, small.height)));
      else words.push(word);
    }
    result.push({ ...line, words }, ...others);
  }
  return result;
}

function around({ bbox: { x0, y0, x1, y1 } }: Word) {
  const margin = 4;
  const [left, top] = [Math.max(0, x0 - margin), Math.max(0, y0 - margin)];
  return { left, top, width: x1 + margin - left, height: y1 + margin - top };
}
