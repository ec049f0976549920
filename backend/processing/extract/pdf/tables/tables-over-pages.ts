import type { Block } from '../../blocks.ts';
import type { GridTable, Line } from '../lines.ts';
import { is_value, join_figure } from './figures.ts';

type Table = { block: Block & { kind: 'table'; pages: { page: number; offset: number }[] }; length: number };

/** Returns the function that adds the rows of a table. Those of several pages are one table, unless other text stands between them. */
export function make_table_writer(blocks: Block[]): (rows: string[][], first: Line) => void {
  const tables = new Map<GridTable, Table>();
  return (rows, { page, grid }) => {
    const before = grid?.table.before && tables.get(grid.table.before);
    const begun = grid && (tables.get(grid.table) ?? (before?.block === blocks.at(-1) ? before : undefined));
    const table: Table = begun ?? { block: { kind: 'table', rows: [], pages: [] }, length: 0 };
    if (!begun) blocks.push(table.block);
    if (grid) tables.set(grid.table, table);
    // The names of the columns are repeated on each page. A row with values may be the same by chance.
    const end = rows.findIndex(
      (row, index) => String(row) !== String(begun?.block.rows[index]) || row.some((text) => is_value({ text })),
    );
    const added = rows.slice(end === -1 ? rows.length : end);
    const last = table.block.rows.at(-1);
    // The end of a page may cut a row.
    if (last && added[0]?.every((text, index) => !text || join_figure(last[index] ?? '', text))) {
      const rest = added.shift() ?? [];
      last.splice(0, last.length, ...last.map((text, index) => join_figure(text, rest[index] ?? '') ?? text));
      table.length += rest.join('').length;
    }
    table.block.pages.push({ page, offset: table.length });
    table.block.rows.push(...added);
    table.length += written_length(added) + (begun ? 0 : written_length([rows[0]?.map(() => '---') ?? []]));
  };
}

/** In Markdown each row is a line: "| Loyer | 900 € |". */
const written_length = (rows: string[][]) => rows.reduce((length, row) => length + row.join(' | ').length + 5, 0);
