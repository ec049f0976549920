import { CELL_GAP, type Piece, SAME_LINE, WORD_GAP } from './lines.ts';

const WRITTEN_TO_THE_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;
/** The letters as they look inside a word, or as one sign for two. Nobody types these. */
const SHAPED_LETTERS = /[\ufb1d-\ufdff\ufe70-\ufefc]+/g;

/**
 * Arabic and Hebrew are often drawn from left to right, word by word or letter by letter. Here, what stands side by side
 * becomes one piece, in the order in which it is read. Numbers among the words stay as they are.
 */
export function join_right_to_left(pieces: Piece[]): Piece[] {
  const is_to_the_left = ({ text }: Piece) => WRITTEN_TO_THE_LEFT.test(text);
  if (!pieces.some(is_to_the_left)) return pieces;
  const can_join = (piece: Piece) => is_to_the_left(piece) || !/\p{L}/u.test(piece.text);
  const runs = side_by_side(pieces, (last, piece) => can_join(last) && can_join(piece));
  const joined = runs.flatMap((run) => (run.some(is_to_the_left) ? join(run, as_read) : run));
  // What begins and ends with such words is read from right to left as a whole, also when it names a French company.
  // Otherwise the line is taken for a French one that quotes them.
  return side_by_side(joined).flatMap((line) => {
    const alternates = line.every((piece, index) => is_to_the_left(piece) === (index % 2 === 0));
    return alternates && line.length % 2 === 1 ? join(line, ({ text }) => text.trim()) : line;
  });
}

function side_by_side(pieces: Piece[], can_join = (_last: Piece, _piece: Piece) => true): Piece[][] {
  const groups: Piece[][] = [];
  for (const piece of pieces) {
    const group = groups.at(-1);
    const last = group?.at(-1);
    if (group && last && can_join(last, piece) && is_beside(last, piece)) group.push(piece);
    else groups.push([piece]);
  }
  return groups;
}

const NUMBER = /\d+(?:[.,:/-]\d+)*/g;
const MIRRORED: Record<string, string> = { '(': ')', ')': '(', '[': ']', ']': '[', '«': '»', '»': '«' };
const reverse = (text: string) => [...text].reverse().join('');

/** The library has turned the words already. Signs between them are as drawn, and brackets were drawn mirrored. */
function as_read({ text }: Piece): string {
  const turned = WRITTEN_TO_THE_LEFT.test(text) ? text : reverse(text).replace(NUMBER, reverse);
  return turned.trim().replace(/[()[\]«»]/g, (bracket) => MIRRORED[bracket] ?? bracket);
}

const gap_between = (last: Piece, piece: Piece) => (piece.x - last.x - last.width) / Math.max(last.size, piece.size);

const is_beside = (last: Piece, piece: Piece) =>
  Math.abs(piece.y - last.y) < SAME_LINE * piece.size && piece.x >= last.x && gap_between(last, piece) <= CELL_GAP;

function join([first, ...others]: Piece[], read: (piece: Piece) => string): Piece[] {
  if (!first) return [];
  let last = first;
  let text = read(first);
  for (const piece of others) {
    const has_blank = last.text.endsWith(' ') || gap_between(last, piece) > WORD_GAP;
    text = `${read(piece)}${has_blank ? ' ' : ''}${text}`;
    last = piece;
  }
  text = text.replace(SHAPED_LETTERS, (letters) => letters.normalize('NFKC'));
  return [{ ...first, text: last.text.endsWith(' ') ? `${text} ` : text, width: last.x + last.width - first.x }];
}
