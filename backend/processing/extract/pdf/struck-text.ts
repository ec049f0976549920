import { struck } from '../blocks.ts';
import { type Box, type Drawing, letter_widths, letters_of, places_in, type TextItem } from './drawing.ts';

/** A line through words lies at this height above their foot, and is no thicker; all in parts of the type size. */
const [LOWEST, HIGHEST, THICKEST] = [0.15, 0.45, 0.13];
/** It ends with the words: the rule of a table or a form goes on. */
const BEYOND = 0.5;
/** The share of a word that is struck, and the share that a neighbour's line may touch. */
const [STRUCK_MIN, TOUCHED_MAX] = [0.8, 0.25];

type Level = { left: number; right: number; foot: number; size: number };

function level_of({ transform, width }: TextItem): Level | undefined {
  const [a = 1, b = 0, c = 0, d = 1, left = 0, foot = 0] = transform;
  return a > 0 && d > 0 && b === 0 && c === 0 ? { left, right: left + width, foot, size: d } : undefined;
}

const crosses = ([from = 0, bottom = 0, to = 0, top = 0]: Box, { left, right, foot, size }: Level) => {
  const height = ((bottom + top) / 2 - foot) / size;
  return height > LOWEST && height < HIGHEST && top - bottom < THICKEST * size && from < right && to > left;
};

/**
 * Marks the words that a line is drawn through, as a comparison of two versions does with what is no longer valid. Where it
 * isn't sure which words are meant, it marks none.
 */
export function strike_out<Item extends TextItem>(items: Item[], drawing: Drawing | undefined): void {
  if (!drawing || drawing.lines.length === 0) return;
  const levels = items.flatMap((item) => (item.str.trim() ? (level_of(item) ?? []) : []));
  const lines = drawing.lines.filter((line) => {
    const [from = 0, , to = 0] = line;
    const crossed = levels.filter((level) => crosses(line, level));
    const size = Math.max(...crossed.map((level) => level.size));
    const left = Math.min(...crossed.map((level) => level.left));
    const right = Math.max(...crossed.map((level) => level.right));
    return from > left - BEYOND * size && to < right + BEYOND * size;
  });
  if (lines.length === 0) return;
  const widths = letter_widths(drawing);
  for (const [item, { start }] of places_in(drawing, items) ?? []) {
    const level = level_of(item);
    const through = level ? lines.filter((line) => crosses(line, level)) : [];
    if (level && through.length > 0) item.str = with_struck_words(item, level, through, widths.slice(start));
  }
}

function with_struck_words(
  { str, transform: [scale = 1] }: TextItem,
  { left, right }: Level,
  lines: Box[],
  widths: number[],
) {
  const parts = str.split(/(\s+)/);
  let letters = 0;
  const widths_of = parts.map((part) => {
    const first = letters;
    letters += letters_of(part).length;
    return widths.slice(first, letters).reduce((sum, width) => sum + width * scale, 0);
  });
  // In justified text, the blanks take what the letters leave.
  const blanks = parts.filter((part) => part && !part.trim()).length;
  const blank = (right - left - widths_of.reduce((sum, width) => sum + width, 0)) / (blanks || 1);
  let from = left;
  const shares = parts.map((part, index) => {
    const width = part.trim() ? (widths_of[index] ?? 0) : part && blank;
    const to = from + Number(width);
    const covered = lines.reduce(
      (sum, [start = 0, , end = 0]) => sum + Math.max(0, Math.min(end, to) - Math.max(start, from)),
      0,
    );
    const share = to > from ? covered / (to - from) : 0;
    from = to;
    return share;
  });
  const is_unsure = parts.some((part, index) => {
    const share = shares[index] ?? 0;
    return part.trim() && share > TOUCHED_MAX && share < STRUCK_MIN;
  });
  if (is_unsure) return str;
  return parts.map((part, index) => (part && (shares[index] ?? 0) >= STRUCK_MIN ? struck(part) : part)).join('');
}
