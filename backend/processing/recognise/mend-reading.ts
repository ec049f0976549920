import type { Word } from 'tesseract.js';
import type { DrawnPage } from './draw-page.ts';
import type { Engine, FoundLine, Reading } from './engine.ts';
import { split_figures } from './figures.ts';
import { median } from './median.ts';

/** In percent: the engine is hardly ever right below the first, and mostly from the last on. */
const NOISE = 5;
const DOUBTFUL = 50;
const TRUSTED = 70;
/** The engine is hardly ever as sure of the signs that it makes of scratches. */
const SURE_SIGN = 95;

/** As multiples of a line's height. */
const SAME_LINE = 0.3;
const CAPITAL = 0.76;
const MUDDLED = { width: 3, height: 1.2 };
const MUDDLED_MAX = 10;

/** The lines of a page in reading order, without the mistakes that the engine often makes. */
export async function mend_reading(drawn: DrawnPage, reading: Reading, engine: Engine): Promise<FoundLine[]> {
  const usual = median(reading.blocks.flat().map(({ height }) => height));
  const blocks = reading.blocks.map((block) => block.map((line) => with_true_height(line, usual)));
  const lines = await read_muddled(drawn, join_columns(blocks), usual, engine);
  return split_figures(
    drawn.picture,
    lines.map((line) => ({ ...line, words: line.words.filter((word) => !is_noise(word)) })),
  );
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

/** The engine reads a table without rules column by column. Figures, and what is above them, belong to the line beside. */
function join_columns(blocks: FoundLine[][]): FoundLine[] {
  const is_cell = new Set(
    blocks.flatMap((block) => {
      const figures = block.filter(is_figures);
      return figures.length > block.length / 2 ? block : figures;
    }),
  );
  const lines = blocks.flat();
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
