import { type PlacedLine, type Span, touched } from './cells.ts';
import { FIGURE_SIGN, is_value } from './figures.ts';

/**
 * The minus of an account may stand far before its figures, at the left edge of their drawn column: this joins the two. Elsewhere in
 * a drawn column may be two others without a border between them.
 */
export function join_signs(lines: PlacedLine[], columns: Span[]): void {
  for (const line of lines) {
    const { cells } = line;
    for (const [index, sign] of cells.entries()) {
      const figure = cells[index + 1];
      if (!FIGURE_SIGN.test(sign.text) || !figure || !is_value(figure)) continue;
      const [place = -1] = touched(sign, columns);
      const is_at_edge = sign.left - (columns[place]?.left ?? -Infinity) < line.size;
      if (!is_at_edge || touched(figure, columns).join() !== String(place)) continue;
      Object.assign(figure, { text: `${sign.text} ${figure.text}`, pieces: [...sign.pieces, ...figure.pieces] });
      line.cells = line.cells.filter((cell) => cell !== sign);
    }
  }
}
