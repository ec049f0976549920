import type { Piece } from '../extract/pdf/lines.ts';

/** The engine takes the vertical rules of a table for signs. */
const RULE = /^[|¦]+\s*$/;
/** Of the type size. Beside a narrow "1", the blank in "1 250,00" seems wide; columns are further apart. */
const BLANK_MAX = 0.6;

/** The words of a line, as the reader of PDFs can find the cells of a table among them. */
export function join_pieces(words: Piece[]): Piece[] {
  const pieces: Piece[] = [];
  let is_after_rule = false;
  for (const word of words) {
    const last = pieces.at(-1);
    if (RULE.test(word.text)) is_after_rule = true;
    else if (last && !is_after_rule && is_same_figure(last, word)) {
      pieces[pieces.length - 1] = { ...last, text: last.text + word.text, width: word.x + word.width - last.x };
    } else {
      pieces.push(is_after_rule && last ? { ...word, begins_cell: true } : word);
      is_after_rule = false;
    }
  }
  return pieces;
}

const is_same_figure = (before: Piece, { text, x, size }: Piece) =>
  /(?<![\d.,])\d{1,3}\s*$/.test(before.text) &&
  /^\d{3}(?!\d)/.test(text) &&
  x - before.x - before.width < BLANK_MAX * size;
