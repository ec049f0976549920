import { on_one_line } from './blocks.ts';

export type Cell = { text: string };
/** What stands in each place of a table, row by row: the same object in all places that a cell covers. */
export type Grid = (Cell | undefined)[][];

/** A longer text over several rows isn't their name, and one with a sum may be that of all. */
const NAME_MAX_LENGTH = 80;
/** Passages leave out longer names of columns, all together. */
const NAMES_MAX_LENGTH = 350;
const SUM = /\d,\d|\d\s\d{3}|\d\s?[€%]/;
const YEAR = /^(?:19|20)\d\d$/;
/** "Date : 3 mai" above other cells, and "Nom :" below one, stand in a form and name no column. */
const ASKED = /:\**(?:\s|$)/;
const ASKS = /:\**$/;
const is_figure = (cell: Cell | undefined) =>
  cell !== undefined &&
  cell.text.length <= 40 &&
  /\d/.test(cell.text) &&
  !/\p{L}/u.test(cell.text.replace(/euros?|EUR/gi, '')) &&
  !YEAR.test(cell.text);

/** Without the rows that hold nothing, or only what reaches down from above. */
export const filled_rows = (grid: Grid): Grid =>
  grid.filter((row, top) => row.some((cell, place) => cell?.text.trim() && cell !== grid[top - 1]?.[place]));

/**
 * The texts of a table as Markdown can show them, which knows no cell over several places: each figure stands under its own
 * name, and beside it. A title over all columns comes first, by itself.
 */
export function read_grid(all: Grid): { titles: string[]; rows: string[][] } {
  const top = Math.max(
    0,
    all.findIndex((row) => new Set(row).size > 1),
  );
  const head = all[top] ?? [];
  const has_titles =
    top < all.length - 1 &&
    !head.some((cell) => is_figure(cell) || SUM.test(cell?.text ?? '')) &&
    all.slice(0, top).every(({ length }) => length >= head.length);
  const grid = has_titles ? all.slice(top) : all;
  const height = names_height(grid);
  const names = names_of(grid.slice(0, height));
  const above = new Set(grid.slice(0, height).flat());
  const body = grid.slice(height).map((row, index) =>
    row_of(
      row.map((cell) => (above.has(cell) ? undefined : cell)),
      grid[height + index - 1],
      names,
    ),
  );
  const titles = all.slice(0, all.length - grid.length).map(([cell]) => cell?.text ?? '');
  return { titles, rows: [names, ...body] };
}

/** How many rows name the columns: several where "2024" stands over "Débit" and "Crédit". */
function names_height(grid: Grid): number {
  let is_wide: boolean[] = [];
  for (const [index, upper] of grid.entries()) {
    const [lower = [], next = []] = grid.slice(index + 1, index + 3);
    is_wide = upper.map(
      (cell, place) => is_wide[place] || (cell !== undefined && [upper[place - 1], upper[place + 1]].includes(cell)),
    );
    const is_split = upper.some(
      (cell, place) => cell && cell === upper[place + 1] && lower[place] !== lower[place + 1],
    );
    // Beside a name that reaches down into the second row, all in that row are names.
    const is_tall = upper.some((cell, place) => cell?.text && cell === lower[place]);
    const is_named = upper.every((cell, place) => {
      const own = lower[place];
      if (ASKED.test(cell?.text ?? '') || ASKS.test(own?.text ?? '')) return false;
      if (!own?.text) return !is_wide[place];
      return own === cell || (!is_figure(own) && (is_wide[place] || is_tall || !cell?.text));
    });
    if (!is_split || !is_named) break;
    if (next.some((cell, place) => is_wide[place] && is_figure(cell))) return index + 2;
  }
  return 1;
}

/** A name over several columns is repeated for each, unless that gets too long and they can be told apart without it. */
function names_of(rows: Grid): string[] {
  const width = Math.max(...rows.map((row) => row.length));
  const write = (is_short: boolean) =>
    Array.from({ length: width }, (_, place) => {
      const cells = [...new Set(rows.map((row) => row[place]))];
      const own = cells.filter((cell, level) => {
        const is_repeated = rows.some((row) => cell && row[place] === cell && row[place - 1] === cell);
        return !is_repeated || (!is_short && level < cells.length - 1);
      });
      return own.flatMap((cell) => cell?.text || []).join(' ');
    });
  const [whole, short] = [write(false), write(true)];
  const is_clear = new Set(short).size === short.length;
  return is_clear && whole.join(' | ').length > NAMES_MAX_LENGTH ? short : whole;
}

function row_of(row: Grid[number], above: Grid[number] | undefined, names: string[]): string[] {
  const shared: string[][] = [];
  let label = -1;
  const texts = row.map((cell, place) => {
    if (!cell || cell === row[place - 1]) return '';
    // What stands over several rows holds for each of them.
    const is_name = cell.text.length <= NAME_MAX_LENGTH && !is_figure(cell) && !SUM.test(cell.text);
    if (cell === above?.[place] && !is_name) return '';
    if (cell.text && !is_figure(cell)) label = place;
    let end = place + 1;
    while (row[end] === cell) end += 1;
    const is_shared = label >= 0 && is_figure(cell) && new Set(names.slice(place, end).filter(Boolean)).size > 1;
    if (is_shared) shared[label] = [...(shared[label] ?? []), cell.text];
    return is_shared ? '' : cell.text;
  });
  // A sum of several columns belongs to none of them, but to the text before it.
  return texts.map((text, place) => {
    const sums = shared[place];
    return sums ? `${text}${ASKS.test(text) ? '' : ' :'} ${on_one_line(sums)}` : text;
  });
}
